// Writes one server row that was fetched by its id. Where the upsert fails, a plain update of the row is tried; what
// can't be written is left to a later sync.

import { isDatabaseClosedError } from '../../../../database/base/openFailures';
import { quoteIdentifier } from '../../../../database/base/quoteIdentifier';
import type { SqlRunner } from '../../../../database/base/types';
import { databaseService } from '../../../../database/databaseService';
import {
  buildServerRowUpsert,
  type ColumnMap,
  mapServerRowColumns,
  NOT_PENDING_GUARD_SQL,
  type PendingGuard,
  type ServerRecord,
} from '../../../../database/tables/serverRowWriter';
import { errorText } from '../../../../ground/logger/errorMessage';
import { logger } from '../../../../ground/logger/logger';
import { rethrowIfSyncEnded } from '../../status/cancellation';
import { columnsKeptOverNull } from '../owed/columnsKeptOverNull';
import { getColumnTypes } from './columnMaps';

const log = logger.child('Sync');

/** True when the row is in place or held nothing to write; false when a later sync has to bring it. */
export async function upsertServerRowWithFallback(
  table: string,
  row: ServerRecord,
  columnMap: ColumnMap,
  guard: PendingGuard,
  runner: SqlRunner = databaseService,
): Promise<boolean> {
  const upsert = buildServerRowUpsert(
    table,
    row,
    columnMap,
    getColumnTypes(table),
    guard,
    columnsKeptOverNull(table),
  );
  // A record that gives no statement has nothing to bring, so it counts as in place and no later
  // sync is asked for it.
  if (!upsert) return true;
  try {
    await runner.executeSql(upsert.sql, upsert.values);
    return true;
  } catch (error) {
    rethrowIfSyncEnded(error);
    // The fallback would go through the same runner, so a closed database goes up to the caller
    // instead of counting as a failure of this row.
    if (isDatabaseClosedError(error)) throw error;
    const reason = errorText(error);
    // A timeout skips the UPDATE and leaves the row to a later sync. The match is case-sensitive:
    // "timed out after 5ms" fits, "Timeout" doesn't.
    if (/timed out|timeout/.test(reason)) {
      log.warn(`[sync] upsert timed out for ${table}/${row.id} — deferring to next sync`);
      return false;
    }
    log.warn(`[sync] upsert failed for ${table}/${row.id}:`, reason);
  }
  return updateRow(table, row, columnMap, guard, runner);
}

async function updateRow(
  table: string,
  row: ServerRecord,
  columnMap: ColumnMap,
  guard: PendingGuard,
  runner: SqlRunner,
): Promise<boolean> {
  // A record that maps to nothing becomes two empty lists and so ends in the branch without an id,
  // as false.
  const { filteredKeys = [], values = [] } =
    mapServerRowColumns(table, row, columnMap, getColumnTypes(table)) ?? {};
  const idIndex = filteredKeys.findIndex((column) => column.toLowerCase() === 'id');
  if (idIndex < 0) {
    log.warn(`[sync] upsert fallback skipped for ${table}/${row.id}: no id column`);
    return false;
  }
  // With the id alone there is nothing to set, and an UPDATE with an empty SET list would be a
  // syntax error.
  if (filteredKeys.length === 1) return true;
  // The same test drops the id from the columns and from the values, which keeps both aligned.
  // Keys [id, a, b] give "a = ?, b = ?" with the values [a, b, id, guard.table, guard.id].
  const isOther = (_: unknown, index: number) => index !== idIndex;
  const keptOverNull = columnsKeptOverNull(table);
  const assignments = filteredKeys.filter(isOther).map((column) => {
    const name = quoteIdentifier(column);
    // A null from the server leaves the local value in these columns, as COALESCE then falls back
    // to the column itself.
    return keptOverNull.has(column.toLowerCase()) ? `${name} = COALESCE(?, ${name})` : `${name} = ?`;
  });
  try {
    await runner.executeSql(
      `UPDATE ${quoteIdentifier(table)} SET ${assignments.join(', ')} WHERE "id" = ? AND ${NOT_PENDING_GUARD_SQL}`,
      [...values.filter(isOther), values[idIndex], guard.table, guard.id],
    );
    // changes() tells of the latest finished write on the connection, so it has to be read right
    // after the UPDATE, before another write.
    const [result] = await runner.executeSql<{ changes: number }>('SELECT changes() AS changes');
    // An UPDATE that matches nothing raises no error. Zero means that no row has this id or that
    // the guard held it back, and neither may pass for written.
    if (!result?.changes) {
      log.warn(
        `[sync] upsert fallback (UPDATE) matched 0 rows for ${table}/${row.id} — deferring to next sync`,
      );
      return false;
    }
    log.info(`[sync] upsert fallback (UPDATE) succeeded for ${table}/${row.id}`);
    return true;
  } catch (error) {
    rethrowIfSyncEnded(error);
    log.warn(`[sync] upsert fallback also failed for ${table}/${row.id}:`, errorText(error));
    return false;
  }
}
