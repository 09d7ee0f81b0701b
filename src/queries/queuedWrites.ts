// Writes of synchronized rows, each with the queue entry that brings it to the server. `changeAndSend` writes the rows of
// one thing whole or not at all, and has them sent: nobody who uses it has to think of the push.
import type { DbValue } from '../../host/contract';
import { quoteIdentifier } from '../database/base/quoteIdentifier';
import type { SqlRow, SqlTransaction } from '../database/base/types';
import { databaseService } from '../database/databaseService';
import { type FieldsOf, type SentTableName, TABLES, type TableName } from '../database/tables/schema/TABLES';
import { PUSH_ORDERED_TABLES } from '../database/tables/syncedTables';
import { presentTime } from '../ground/platform/serverClock';
import { toSqlUtcDateTime } from '../shared/time/dates';
import { queryParts } from './queryParts';

/** A transaction; for a write that stands alone, the database service itself. */
export type QueuedWriter = SqlTransaction;
export type RowFields = Record<string, DbValue | undefined>;

/**
 * One transaction that gives what the work gives. What it queues waits for the next push: for a submit, which sends by
 * itself, and for what a sync settles.
 */
export async function inTransaction<T>(work: (tx: QueuedWriter) => Promise<T>): Promise<T> {
  const results: T[] = [];
  await databaseService.transaction(async (tx) => results.push(await work(tx)));
  return results[0] as T;
}

/** One transaction that gives what the work gives. What it queues is sent. */
export async function changeAndSend<T>(work: (tx: QueuedWriter) => Promise<T>): Promise<T> {
  let hasQueued = false;
  const result = await inTransaction((tx) =>
    work({
      ...tx,
      enqueueChange(...change) {
        hasQueued = true;
        return tx.enqueueChange(...change);
      },
    }),
  );
  if (hasQueued) queryParts.pushAfterMutation();
  return result;
}

export const sqlNow = (): string => toSqlUtcDateTime(presentTime());

/** An active row; a field that is left out becomes null. */
export async function insertRow<Name extends SentTableName>(
  db: QueuedWriter,
  table: Name,
  id: string,
  fields: FieldsOf<Name>,
  now: string = sqlNow(),
): Promise<void> {
  const row: RowFields = {
    id,
    ...fields,
    statecode: 'Active',
    Deleted: 0,
    CreatedAt: now,
    UpdatedAt: now,
  };
  const columns = Object.keys(row);
  await db.executeSql(
    `INSERT INTO ${quoteIdentifier(table)} (${columns.map(quoteIdentifier).join(', ')})
     VALUES (${columns.map(() => '?').join(', ')})`,
    Object.values(row).map(storedForm),
  );
  await db.enqueueChange(table, id, 'insert');
}

/** For an id that other devices derive alike: what has come from there already stays as it is. */
export async function insertMissingRow<Name extends SentTableName>(
  db: QueuedWriter,
  table: Name,
  id: string,
  fields: FieldsOf<Name>,
  now?: string,
): Promise<void> {
  const [known] = await db.executeSql(`SELECT 1 FROM ${quoteIdentifier(table)} WHERE id = ?`, [id]);
  if (!known) await insertRow(db, table, id, fields, now);
}

/** False, and nothing queued, when there is no such row. */
export function updateRow<Name extends SentTableName>(
  db: QueuedWriter,
  table: Name,
  id: string,
  fields: FieldsOf<Name>,
  now: string = sqlNow(),
): Promise<boolean> {
  return updateFields(db, table, id, { ...fields, UpdatedAt: now });
}

/** As `updateRow`, but only the given columns change. */
export async function updateFields<Name extends SentTableName>(
  db: QueuedWriter,
  table: Name,
  id: string,
  fields: FieldsOf<Name>,
): Promise<boolean> {
  const [before] = await db.executeSql<SqlRow>(`SELECT * FROM ${quoteIdentifier(table)} WHERE id = ?`, [id]);
  if (!before) return false;
  const columns = Object.keys(fields);
  await db.executeSql(
    `UPDATE ${quoteIdentifier(table)} SET ${columns.map((column) => `${quoteIdentifier(column)} = ?`).join(', ')}
     WHERE id = ?`,
    [...Object.values(fields).map(storedForm), id],
  );
  const base = PUSH_ORDERED_TABLES.has(table) ? JSON.stringify(before) : null;
  await db.enqueueChange(table, id, 'update', columns, base);
  return true;
}

export async function deleteRow(db: QueuedWriter, table: TableName, id: string): Promise<void> {
  // The queue still reads the row.
  await db.enqueueChange(table, id, 'delete');
  await db.executeSql(`DELETE FROM ${quoteIdentifier(table)} WHERE id = ?`, [id]);
}

/** The parts go first: a queued delete still finds its session through what it was a part of. */
export async function deleteWithParts(db: QueuedWriter, table: TableName, id: string): Promise<void> {
  for (const { name, partOf } of TABLES.toReversed()) {
    if (partOf?.table !== table) continue;
    const parts = await db.executeSql<{ id: string }>(
      `SELECT id FROM ${quoteIdentifier(name)} WHERE ${quoteIdentifier(partOf.column)} = ?`,
      [id],
    );
    for (const part of parts) await deleteWithParts(db, name, part.id);
  }
  await deleteRow(db, table, id);
}

const storedForm = (value: DbValue | undefined): DbValue =>
  typeof value === 'boolean' ? Number(value) : (value ?? null);
