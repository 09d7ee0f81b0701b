// What the server sends as null is empty on this device too. A value stays only where the server may never have got it.

import { ASSIGNMENT_TRAVEL_COLUMNS, BREVAN_PUSH_ONLY_COLUMNS } from '../../../../database/tables/pushColumns';
import { brevanPushOrgIdIfEnabled } from '../../push/platform/brevanPushRoute';
import { repairsStrandedConfig, STRANDED_CONFIG_COLUMNS } from '../../repair/strandedConfigRepair';
import { owedRepulls } from './owedRepulls';

/** Names in lower case. */
export function columnsKeptOverNull(table: string): ReadonlySet<string> {
  const unsent = [BREVAN_PUSH_ONLY_COLUMNS, ASSIGNMENT_TRAVEL_COLUMNS].flatMap((columns) => [
    ...(columns[table] ?? []),
  ]);
  const kept = new Set(brevanPushOrgIdIfEnabled() === null ? unsent : []);
  const owed = owedRepulls().find((entry) => entry.table === table);
  if (!owed) return kept;
  if (owed.awaitedColumn !== null) kept.add(owed.awaitedColumn.toLowerCase());
  if (repairsStrandedConfig(owed))
    for (const column of STRANDED_CONFIG_COLUMNS[table] ?? []) kept.add(column);
  return kept;
}
