// The server's copy of a row whose local change it refused, and how it replaces the local row.

import { quoteIdentifier } from '../../../../database/base/quoteIdentifier';
import type { PendingChange, SqlRunner } from '../../../../database/base/types';
import type { ColumnTypes } from '../../../../database/tables/columnCoercers';
import {
  buildServerRowUpsert,
  type ColumnMap,
  NOT_PENDING_GUARD_SQL,
  type ServerRecord,
} from '../../../../database/tables/serverRowWriter';
import { findValueTextKey } from '../../../../queries/observations/observationText';
import { noteWrittenRows } from '../../cycle/pullCounters';
import { isDeletedRow } from '../../pull/requests/fetchReferencedRows';
import { brevanPushOrgIdIfEnabled } from '../platform/brevanPushRoute';
import { readServerRow } from '../rows/serverRows';

/** The copy could not be read, or isn't for this user's eyes any more: it isn't asked for again. */
export const NO_SERVER_COPY = Symbol('no server copy');

/** The server has deleted the row, or never had it. */
export const GONE_ON_SERVER = Symbol('gone on the server');

/** Null when nobody has asked the server for it yet. */
export type RefusedCopy = ServerRecord | typeof NO_SERVER_COPY | typeof GONE_ON_SERVER | null;

export const rowOf = (copy: RefusedCopy): ServerRecord | null => (typeof copy === 'symbol' ? null : copy);

export async function readRefusedCopy(
  table: string,
  id: string,
  signal: AbortSignal,
): Promise<Exclude<RefusedCopy, null>> {
  const row = await readServerRow(table, id, signal);
  if (!row) return NO_SERVER_COPY;
  if (isDeletedRow(row)) return GONE_ON_SERVER;
  // The record API leaves an empty note text out.
  const lacksText = table === 'msemr_observation' && findValueTextKey(row) === undefined;
  return lacksText && brevanPushOrgIdIfEnabled() === null ? { ...row, kvtemr_valuetext: null } : row;
}

/** False when the copy holds nothing that is stored here. A row with a queued change is left alone. */
export async function writeServerCopy(
  db: SqlRunner,
  table: string,
  id: string,
  row: ServerRecord,
  columnMap: ColumnMap,
  columnTypes?: ColumnTypes,
): Promise<boolean> {
  const upsert = buildServerRowUpsert(table, row, columnMap, columnTypes, { table, id });
  if (!upsert) return false;
  await db.executeSql(upsert.sql, upsert.values);
  noteWrittenRows(1);
  // The upsert keeps a stored value where the server has none: here the server's nothing counts.
  const emptied = upsert.filteredKeys.filter(
    (column, index) => column.toLowerCase() !== 'id' && upsert.values[index] === null,
  );
  if (emptied.length > 0) {
    const assignments = emptied.map((column) => `${quoteIdentifier(column)} = NULL`).join(', ');
    await db.executeSql(
      `UPDATE ${quoteIdentifier(table)} SET ${assignments} WHERE id = ? AND ${NOT_PENDING_GUARD_SQL}`,
      [id, table, id],
    );
  }
  return true;
}

/** No later pull would bring the deletion again. A newer change of the row keeps it. */
export async function removeGoneRow(db: SqlRunner, table: string, id: string): Promise<void> {
  await db.executeSql(`DELETE FROM ${quoteIdentifier(table)} WHERE id = ? AND ${NOT_PENDING_GUARD_SQL}`, [
    id,
    table,
    id,
  ]);
  noteWrittenRows(1);
}

/** A refused change leaves the queue together with what takes its place. False when it was changed meanwhile. */
export async function removeUnchangedRow(
  tx: SqlRunner,
  { id, revision }: Pick<PendingChange, 'id' | 'revision'>,
): Promise<boolean> {
  await tx.executeSql(
    'DELETE FROM __pending_changes WHERE id = ? AND revision = COALESCE(?, inFlightRevision, revision)',
    [id, revision],
  );
  return (await tx.executeSql('SELECT 1 FROM __pending_changes WHERE id = ?', [id])).length === 0;
}
