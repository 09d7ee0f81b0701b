import type { SqlRow } from '../../../../database/base/types';
import type { SettleOptions } from '../../../../database/queue/settlePendingChange';
import { PUSH_ORDERED_TABLES } from '../../../../database/tables/syncedTables';

/** What a change that was made meanwhile is based on from now on; kept for tables that are merged by their base. */
export const rebaseFor = (
  table: string,
  record: SqlRow,
  version: string | null,
): Pick<SettleOptions, 'rebase'> =>
  PUSH_ORDERED_TABLES.has(table) ? { rebase: { table, record, version } } : {};
