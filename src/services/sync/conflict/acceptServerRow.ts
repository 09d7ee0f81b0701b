// Gives up a change that the server refuses although both sides agree on the version: one of its rules forbids it. The
// device takes the server's row, except for what the user saved meanwhile.

import type { SqlRow } from '../../../database/base/types';
import type { ServerRecord } from '../../../database/tables/serverRowWriter';
import { dataTrace } from '../../../ground/logger/dataTrace';
import { logger } from '../../../ground/logger/logger';
import { SyncCancelledError } from '../../../shared/calls/SyncCancelledError';
import { rethrowIfCancelled } from '../../http/requestErrors';
import { getColumnMap } from '../pull/writes/columnMaps';
import { CLINICAL_DROP_TABLES } from '../push/order/pushTables';
import type { RowAttempt } from '../push/rows/RowAttempt';
import { rebaseFor } from '../push/rows/rebaseFor';
import { changedColumnsOf, dirtyColumnsOf, isPushedColumn } from '../push/rows/rowChanges';
import { readServerCopy } from '../push/rows/serverRows';
import { conflictOutcomeTelemetry } from '../status/conflictOutcomeTelemetry';
import { markDroppedClinicalData } from '../status/droppedClinicalData';
import { hasAllComparableColumns, hasComparableColumn } from './compareValues';
import { changedColumns, serverRowToLocal } from './localForm';
import { removeQueueRow } from './removeQueueRow';
import type { ConflictResolution } from './sendAgain';
import { type MergedWrite, writeMergedRow } from './writeMergedRow';

interface AcceptOptions {
  /**
   * Null when the refusal brought no row; completeServerRow then reads one from the server.
   */
  serverItem: ServerRecord | null;
  local: SqlRow;
  /** A merged row was refused as well. */
  wasMerged: boolean;
}

const log = logger.child('Sync');

/**
 * Resolves to true once nothing is left to send, to false when the change has to stay queued, and
 * passes 'ROW_TAKEN' on from the write. The order matters: the queue entry goes only after the
 * server's row is written, so a failure before that leaves the change in the queue.
 */
export async function acceptServerRow(
  attempt: RowAttempt,
  options: AcceptOptions,
): Promise<ConflictResolution> {
  const { change, context } = attempt;
  const { id, tableName: table, recordId, operation } = change;
  const content = attempt.content ?? options.local;
  let serverRow: SqlRow;
  let write: MergedWrite;
  try {
    serverRow = await serverRowToLocal(table, await completeServerRow(attempt, options));
    // The id is left out of the values to write; serverRow keeps it, and its version is needed
    // below.
    const { id: _id, ...values } = serverRow;
    write = await writeMergedRow(attempt, values, { readRowBefore: content, server: values });
  } catch (error) {
    // A cancelled sync has to reach the caller as such, or it would pass for a row that could not
    // be accepted.
    if (error instanceof SyncCancelledError) throw error;
    rethrowIfCancelled(error, context.signal);
    log.warn(
      `[sync] could not accept the server's row for ${table}/${recordId} — keeping the change queued`,
      error,
    );
    return false;
  }
  if (write.outcome === 'rowTaken') return 'ROW_TAKEN';
  if (write.outcome === 'notWritten') return false;
  // Returns before the telemetry, so that a change settled elsewhere isn't counted as dropped.
  if (write.outcome === 'settledMeanwhile') {
    log.info(`[sync] version conflict: ${table}/${recordId} was settled by a later push — nothing to accept`);
    return true;
  }
  const version = typeof serverRow.version === 'string' ? serverRow.version : null;
  // The server's values lie over the sent ones: content {a: 1, b: 2} and server row {a: 5} give
  // {a: 5, b: 2}.
  await removeQueueRow(attempt, rebaseFor(table, { ...content, ...serverRow }, version));
  conflictOutcomeTelemetry.noteDroppedEdit(
    table,
    'business_rule',
    changedColumnsOf(change, attempt.content),
    id,
  );
  dataTrace.lossEvent('change_discarded', {
    table,
    record_id: recordId,
    op: operation,
    reason: 'business_rule_rejection',
  });
  if (!CLINICAL_DROP_TABLES.includes(table)) return true;
  const replaced = changedColumns(content, { ...content, ...serverRow });
  // Only a column that the user changed and whose value the server's row replaced is a loss; where
  // both hold the same value, nothing is marked.
  const isLost = changedColumnsOf(change, content).some((column) => replaced.has(column.toLowerCase()));
  if (isLost) await markDroppedClinicalData(false);
  return true;
}

/** The refusal's own row when it holds every column that has to be replaced, else the row as the server has it now. */
async function completeServerRow(
  { change, context, content }: RowAttempt,
  { serverItem, local, wasMerged }: AcceptOptions,
): Promise<ServerRecord> {
  const { tableName: table, recordId, dirtyFields } = change;
  const columnMap = await getColumnMap(table);
  // Thrown errors end in the catch of acceptServerRow, which keeps the change queued.
  if (columnMap.size === 0) throw new Error(`the schema of ${table} could not be read`);
  const only = new Set(columnMap.keys());
  // Before a merge the changed columns are enough. After one, or when they aren't known, every
  // pushed column of the sent row must be there.
  const needed =
    (!wasMerged && dirtyColumnsOf(dirtyFields)) || Object.keys(content ?? local).filter(isPushedColumn);
  // With a and b needed, a refusal that holds only id, version and a is incomplete, and the row is
  // read anew. The first check also turns down a row of nothing but system columns when no column
  // is needed.
  const isComplete =
    serverItem && hasComparableColumn(serverItem, only) && hasAllComparableColumns(serverItem, needed, only);
  const row = isComplete ? serverItem : await readServerCopy(table, recordId, context.signal);
  if (!row) throw new Error('the refusal carried no server row, and none could be read');
  return row;
}
