// The server sent rows of a table that this device has no columns for.

import { tablesWhere } from '../../../database/tables/schema/TABLES';
import { SYNCED_TABLES } from '../../../database/tables/syncedTables';
import type { Logger } from '../../../ground/logger/logger';

/** Tables that a server may still send and that are not kept any more. */
const RETIRED_TABLES: ReadonlySet<string> = new Set(tablesWhere(({ pull, push }) => !pull && !push));

const warnedTables = new Set<string>();

/** `what` says what becomes of the rows. */
export function warnUnmappedTable(log: Logger, table: string, what: string): void {
  if (RETIRED_TABLES.has(table)) {
    log.debug(`retired table ${table} — ${what}`);
    return;
  }
  const text = `no local column map for ${table} — ${what}`;
  if (SYNCED_TABLES.includes(table)) {
    log.warn(text);
  } else if (warnedTables.has(table)) {
    log.debug(text);
  } else {
    warnedTables.add(table);
    log.note(text);
  }
}
