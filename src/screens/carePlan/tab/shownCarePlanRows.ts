import type { CarePlanTreeRow } from '../../../queries/carePlan/carePlanTree';
import { containsText } from '../../../shared/text/displayText';

/** A row and its place among its neighbours, which decides about corners and separators. */
export interface ShownCarePlanRow {
  readonly row: CarePlanTreeRow;
  /** A goal that is followed by a target. */
  readonly hasTargets: boolean;
  /** The last target of its goal. */
  readonly isLast: boolean;
}

/** The rows that a search leaves; without one, those of the groups that aren't folded. */
export function shownCarePlanRows(
  rows: readonly CarePlanTreeRow[],
  query: string,
  collapsedGroups: ReadonlySet<string>,
): ShownCarePlanRow[] {
  const wanted = query.trim();
  const shown = wanted
    ? searchRows(rows, wanted)
    : rows.filter((row) => row.type === 'groupHeader' || !collapsedGroups.has(row.groupId));
  return shown.map((row, index) => {
    const isBeforeTarget = shown[index + 1]?.type === 'target';
    return {
      row,
      hasTargets: row.type === 'goalHeader' && isBeforeTarget,
      isLast: row.type === 'target' && !isBeforeTarget,
    };
  });
}

/** A goal that matches brings its targets along, a target only its headers: it would be lost among hundreds of others. */
function searchRows(rows: readonly CarePlanTreeRow[], wanted: string): readonly CarePlanTreeRow[] {
  const found = rows
    .filter((row) => row.type !== 'groupHeader')
    .filter(({ label }) => containsText(label, wanted));
  const wholeGoals = new Set(found.filter(({ type }) => type === 'goalHeader').map(({ goalId }) => goalId));
  const headers = new Set(found.flatMap(({ goalId, groupId }) => [goalId, groupId]));
  return rows.filter((row) => {
    if (row.type === 'target') return wholeGoals.has(row.goalId) || containsText(row.label, wanted);
    return headers.has(row.type === 'groupHeader' ? row.id : row.goalId);
  });
}
