// One record of any mirrored table, by its id.
import { databaseService } from '../database/databaseService';
import { quoteIdentifier } from '../database/quoteIdentifier';
import type { SqlRow, SqlRunner } from '../database/types';

/** The row with every column. A failed read rejects: callers take null as "no longer there". */
export async function getRecordById(tableName: string, recordId: string): Promise<SqlRow | null> {
  const [row] = await databaseService.executeSql<SqlRow>(
    `SELECT * FROM ${quoteIdentifier(tableName)} WHERE id = ?`,
    [recordId],
  );
  return row ?? null;
}

/** Takes over the version that the server gave; nothing is queued. */
export async function updateRecordVersion(
  tableName: string,
  recordId: string,
  version: string | null,
  guard?: () => void,
): Promise<void> {
  const write = (db: SqlRunner) =>
    db.executeSql(`UPDATE ${quoteIdentifier(tableName)} SET version = ? WHERE id = ?`, [version, recordId]);
  if (!guard) {
    await write(databaseService);
    return;
  }
  await databaseService.transaction(async (tx) => {
    guard();
    await write(tx);
  });
}
