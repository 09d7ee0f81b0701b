import type { CarePlanTreeRow } from '../../../queries/carePlan/carePlanTree';
import { containsText } from '../../../shared/text/displayText';

/**
 * The rows that the pane shows. A search looks into folded groups too; it keeps the targets that match, the goals that
 * match or lead to such a target, and the groups in which something is left.
 */
export function filterPaneRows(
  rows: readonly CarePlanTreeRow[],
  search: string,
  collapsedGroups: ReadonlySet<string>,
): readonly CarePlanTreeRow[] {
  const wanted = search.trim();
  if (!wanted) return rows.filter((row) => row.type === 'groupHeader' || !collapsedGroups.has(row.groupId));

  const matches = (row: CarePlanTreeRow) => containsText(row.label, wanted);
  const kept: CarePlanTreeRow[] = [];
  // From the end: whether a header stays depends on what is left below it.
  for (const row of rows.toReversed()) {
    const below = kept.at(-1);
    const leadsOn = row.type === 'groupHeader' && below !== undefined && below.type !== 'groupHeader';
    const hasTarget = row.type === 'goalHeader' && below?.type === 'target' && below.goalId === row.goalId;
    if (leadsOn || hasTarget || (row.type !== 'groupHeader' && matches(row))) kept.push(row);
  }
  return kept.reverse();
}
