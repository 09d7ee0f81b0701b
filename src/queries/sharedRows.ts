// What two devices add for one thing before they have synced must be one row: its id follows from what it is. People change it
// afterwards, so that a device which adds it later must not write over what the server has of it.
import { quoteIdentifier } from '../database/base/quoteIdentifier';
import type { SqlRow } from '../database/base/types';
import { generateIdFromValue } from '../ground/ids/ids';
import type { QueuedWriter } from './queuedWrites';

/** The id of a row to be, the same on every device that makes it from this origin. Names and ids count in any letter case. */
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
