// What is queued for the records of a pulled batch.

import { IN_ID_LIST, idList } from '../../../../database/base/idList';
import type { PendingChange, PendingOperation, SqlRow, SqlRunner } from '../../../../database/base/types';
import { isNoSuchTableError } from '../../../../database/connection/runSchemaMigrations';
import { parseSentValues } from '../../../../database/queue/settlePendingChange';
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

export interface QueuedState {
  /** The row as it was before its first queued change; null when that isn't known. */
  base: SqlRow | null;
  /** What went out of the change without an answer. */
  sent: readonly SqlRow[];
}

export async function readQueuedStates(
  run: SqlRunner,
  table: string,
  ids: readonly string[],
): Promise<Map<string, QueuedState>> {
  if (ids.length === 0) return new Map();
  const rows = await run.executeSql<Pick<PendingChange, 'recordId' | 'baseValues' | 'sentValues'>>(
    `SELECT recordId, baseValues, sentValues FROM __pending_changes
     WHERE tableName = ? AND recordId ${IN_ID_LIST}`,
    [table, idList(ids)],
  );
  return new Map(
    rows.map(({ recordId, baseValues, sentValues }) => {
      const base = parseJsonFields(baseValues) as SqlRow | null;
      return [recordId, { base, sent: parseSentValues(sentValues) }];
    }),
  );
}
