// What two devices add for one thing before they have synced must be one row: its id follows from what it is. People change it
// afterwards, so that a device which adds it later must not write over what the server has of it.
import { quoteIdentifier } from '../database/base/quoteIdentifier';
import type { SqlRow, SqlRunner } from '../database/base/types';
import type { TableName } from '../database/tables/schema/TABLES';
import { generateId, generateIdFromValue } from '../ground/ids/ids';
import type { QueuedWriter } from './queuedWrites';

/**
 * The id of a row to be, the same on every device that makes it from this origin. A new one where a row has it already: that
 * one has become something else since, or was meant to stand beside it.
 */
export async function sharedRowId(
  db: SqlRunner,
  table: TableName,
  origin: readonly string[],
  generateIdFn: () => string = generateId,
): Promise<string> {
  const id = originId(origin);
  const [taken] = await db.executeSql(`SELECT 1 FROM ${quoteIdentifier(table)} WHERE id = ?`, [id]);
  return taken ? generateIdFn() : id;
}

/** Names and ids count in any letter case. */
export const originId = (origin: readonly string[]): string =>
  generateIdFromValue(origin.join(':').toLowerCase());

/** Rows that are inserted through it are asked for before they are sent, and then only what was changed here since is. */
export const sharedRows = (db: QueuedWriter): QueuedWriter => ({
  ...db,
  async enqueueChange(table, id, operation, dirtyFields, baseValues) {
    const [made] =
      operation === 'insert'
        ? await db.executeSql<SqlRow>(`SELECT * FROM ${quoteIdentifier(table)} WHERE id = ?`, [id])
        : [];
    await db.enqueueChange(table, id, operation, dirtyFields, made ? JSON.stringify(made) : baseValues);
  },
});
