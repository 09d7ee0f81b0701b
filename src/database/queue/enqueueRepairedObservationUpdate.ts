// Queues an observation that a repair at open has changed. It runs on the repair's connection and on whatever
// shape the queue table has by then; a change that waits already only rises in revision.

import { hasColumns, indexExists, tableExists } from '../base/schemaProbes';
import type { ResultSetConnection } from '../base/types';
import { pendingChangeId } from '../tables/pendingChangesTable';

const QUEUE = '__pending_changes';

export async function enqueueRepairedObservationUpdate(
  connection: ResultSetConnection,
  recordId: string,
  repairTag: string,
  /** The note text that the repair read: only that column changed. */
  base?: { readText: string | null },
): Promise<void> {
  if (!(await tableExists(connection, QUEUE))) return;
  const named = base !== undefined && (await hasColumns(connection, QUEUE, ['dirtyFields', 'baseValues']));
  const columns = ['id', 'tableName', 'recordId', 'operation', 'createdAt', 'attempts'];
  const values: (string | number)[] = [
    pendingChangeId(`${repairTag}-${recordId}`),
    'msemr_observation',
    recordId,
    'update',
    new Date().toISOString(),
    0,
  ];
  if (named) {
    columns.push('dirtyFields', 'baseValues');
    values.push(JSON.stringify(['kvtemr_valuetext']), JSON.stringify({ kvtemr_valuetext: base.readText }));
  }
  const insert = `INSERT INTO ${QUEUE} (${columns.join(', ')})`;
  const placeholders = columns.map(() => '?').join(', ');
  const hasRevision = await hasColumns(connection, QUEUE, ['revision']);
  if (hasRevision && (await indexExists(connection, 'idx_pending_unique'))) {
    await connection.executeSql(
      `${insert} VALUES (${placeholders})
       ON CONFLICT(tableName, recordId) DO UPDATE SET revision = revision + 1`,
      values,
    );
    return;
  }
  const ofRecord = `tableName = 'msemr_observation' AND recordId = ?`;
  await connection.executeSql(
    `${insert} SELECT ${placeholders} WHERE NOT EXISTS (SELECT 1 FROM ${QUEUE} WHERE ${ofRecord})`,
    [...values, recordId],
  );
  if (hasRevision) {
    await connection.executeSql(`UPDATE ${QUEUE} SET revision = revision + 1 WHERE ${ofRecord}`, [recordId]);
  }
}
