// What is queued for the records of a pulled batch.

import { IN_ID_LIST, idList } from '../../../../database/base/idList';
import type { PendingOperation, SqlRow, SqlRunner } from '../../../../database/base/types';
import { isNoSuchTableError } from '../../../../database/connection/runSchemaMigrations';
import { parseJsonFields } from '../../../../shared/text/parseJson';

/** By the record id as queued; null while the database has no queue. */
export async function readPendingOperations(
  table: string,
  ids: readonly string[],
  run: SqlRunner,
): Promise<Map<string, PendingOperation> | null> {
  if (ids.length === 0) return new Map();
  try {
    const rows = await run.executeSql<{ recordId: string; operation: PendingOperation }>(
      `SELECT recordId, operation FROM __pending_changes WHERE tableName = ? AND recordId ${IN_ID_LIST}`,
      [table, idList(ids)],
    );
    return new Map(rows.map(({ recordId, operation }) => [recordId, operation]));
  } catch (error) {
    if (isNoSuchTableError(error)) return null;
    throw error;
  }
}

/** The rows as they were before their first queued change; records without a readable one are absent. */
export async function readPendingBaseValues(
  run: SqlRunner,
  table: string,
  ids: readonly string[],
): Promise<Map<string, SqlRow>> {
  if (ids.length === 0) return new Map();
  const rows = await run.executeSql<{ recordId: string; baseValues: string | null }>(
    `SELECT recordId, baseValues FROM __pending_changes
     WHERE tableName = ? AND baseValues IS NOT NULL AND recordId ${IN_ID_LIST}`,
    [table, idList(ids)],
  );
  const bases = new Map<string, SqlRow>();
  for (const { recordId, baseValues } of rows) {
    const base = parseJsonFields(baseValues) as SqlRow | null;
    if (base) bases.set(recordId, base);
  }
  return bases;
}
