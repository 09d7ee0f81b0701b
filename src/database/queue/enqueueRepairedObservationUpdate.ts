// Queues an observation that a repair at open has changed. It runs on the repair's connection and on whatever
// shape the queue table has by then; a change that waits already takes the repair along.

import { hasColumns, tableExists } from '../base/schemaProbes';
import type { ResultSetConnection } from '../base/types';
import { pendingChangeId } from '../tables/pendingChangesTable';

const QUEUE = '__pending_changes';
const OF_RECORD = `tableName = 'msemr_observation' AND recordId = ?`;

/** Of a change that names its columns; any other one sends the whole row. */
const WITH_TEXT = `CASE WHEN json_valid(dirtyFields) THEN (SELECT json_group_array(value) FROM
  (SELECT value FROM json_each(dirtyFields) UNION SELECT 'kvtemr_valuetext')) END`;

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
  const merged: string[] = [];
  if (await hasColumns(connection, QUEUE, ['revision'])) merged.push('revision = revision + 1');
  if (await hasColumns(connection, QUEUE, ['dirtyFields'])) {
    merged.push(`dirtyFields = ${named ? WITH_TEXT : 'NULL'}`);
  }
  if (merged.length > 0) {
    await connection.executeSql(`UPDATE ${QUEUE} SET ${merged.join(', ')} WHERE ${OF_RECORD}`, [recordId]);
  }
  await connection.executeSql(
    `INSERT INTO ${QUEUE} (${columns.join(', ')}) SELECT ${columns.map(() => '?').join(', ')}
     WHERE NOT EXISTS (SELECT 1 FROM ${QUEUE} WHERE ${OF_RECORD})`,
    [...values, recordId],
  );
}
