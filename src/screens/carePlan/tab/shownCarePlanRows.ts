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

/** A match brings its whole goal along. */
function searchRows(rows: readonly CarePlanTreeRow[], wanted: string): readonly CarePlanTreeRow[] {
  const goals = new Set<string>();
  const groups = new Set<string>();
  for (const row of rows) {
    if (row.type === 'groupHeader' || !containsText(row.label, wanted)) continue;
    goals.add(row.goalId);
    groups.add(row.groupId);
  }
  return rows.filter((row) => (row.type === 'groupHeader' ? groups.has(row.id) : goals.has(row.goalId)));
}
