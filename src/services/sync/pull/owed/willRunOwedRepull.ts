import { isConfigRepairSwitchedOff } from '../../repair/strandedConfigRepair';
import { isRepullDue, owedRepulls } from './owedRepulls';
import { REQUIRED_SCOPE_REVISIONS } from './scopeRevisions';

/** The owed tables with the column that each awaits. */
export function owedRepullMap(): Map<string, string | null> {
  return new Map(owedRepulls().map(({ table, awaitedColumn }) => [table, awaitedColumn]));
}

/** Whether the table's rows will come by its own re-pull, so that the ordinary pull needn't wait for them. */
export function willRunOwedRepull(
  owed: ReadonlyMap<string, string | null>,
  table: string,
  now: number,
): boolean {
  const awaitedColumn = owed.get(table);
  if (awaitedColumn === undefined || isConfigRepairSwitchedOff(table)) return false;
  return (awaitedColumn === null && !(table in REQUIRED_SCOPE_REVISIONS)) || isRepullDue(table, now);
}
