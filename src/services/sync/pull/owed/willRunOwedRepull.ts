import type { OwedRepull } from '../../../../database/base/owedRepulls';
import { isConfigRepairSwitchedOff } from '../../repair/strandedConfigRepair';
import { isRepullDue, owedRepulls } from './owedRepulls';
import { REQUIRED_SCOPE_REVISIONS } from './scopeRevisions';

/** By table. */
export function owedRepullMap(): Map<string, OwedRepull> {
  return new Map(owedRepulls().map((entry) => [entry.table, entry]));
}

/** Whether the table's rows will come by its own re-pull, so that the ordinary pull needn't wait for them. */
export function willRunOwedRepull(
  owed: ReadonlyMap<string, OwedRepull>,
  table: string,
  now: number,
): boolean {
  const entry = owed.get(table);
  if (!entry || isConfigRepairSwitchedOff(entry)) return false;
  return (entry.awaitedColumn === null && !(table in REQUIRED_SCOPE_REVISIONS)) || isRepullDue(table, now);
}
