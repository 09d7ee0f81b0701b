import type { SettleOptions } from '../../../database/settlePendingChange';
import { PUSH_ORDERED_TABLES } from '../../../database/syncedTables';
import type { SqlRow } from '../../../database/types';

/** What a change that was made meanwhile is based on from now on; kept for tables that are merged by their base. */
export const rebaseFor = (
  table: string,
  record: SqlRow,
  version: string | null,
): Pick<SettleOptions, 'rebase'> =>
  PUSH_ORDERED_TABLES.has(table) ? { rebase: { table, record, version } } : {};
