// Tells of a local change that the server will never take. Lost clinical data is an error, and the user hears of it.

import type { PendingChange } from '../../../../database/base/types';
import { dataTrace } from '../../../../ground/logger/dataTrace';
import { logger } from '../../../../ground/logger/logger';
import { groupByOrganization } from '../../../../ground/reporting/reportRouting';
import { getRecordById } from '../../../../queries/records';
import { markDroppedClinicalData } from '../../status/droppedClinicalData';
import { CLINICAL_DROP_TABLES } from '../order/pushTables';
import { dirtyColumnsOf } from '../rows/rowChanges';

/**
 * Decides how loudly a discarded local change is told. A table outside the clinical list gets one
 * warning and nothing more. For a clinical table the same call logs an error, sends a loss event,
 * marks the drop for the user unless the caller turns that off, and last captures the local row if
 * it is still found.
 */
export type DropReason = 'submitted_session' | 'refused_parent' | 'parent_not_on_server';

export type DroppedChange = Pick<PendingChange, 'id' | 'tableName' | 'recordId' | 'operation'> &
  Partial<Pick<PendingChange, 'dirtyFields'>>;

export const DROP_REASON_TEXTS: Readonly<Record<DropReason, string>> = {
  submitted_session: 'the session is already submitted',
  refused_parent: 'the parent it hangs off was refused',
  parent_not_on_server: 'the record it hangs off is not on the server and can never be',
};

const log = logger.child('Sync');

export async function reportDroppedChange(
  { tableName: table, recordId, operation, dirtyFields = null }: DroppedChange,
  reason: DropReason,
  raisesNotice = true,
): Promise<void> {
  const text = DROP_REASON_TEXTS[reason];
  if (!CLINICAL_DROP_TABLES.includes(table)) {
    log.warn(`[sync] discarding local ${operation} for ${table}/${recordId} — ${text}`);
    return;
  }
  const isUpdate = reason === 'submitted_session' && operation === 'update';
  // Columns are named just for an update dropped by a submitted session: dirty columns a and b
  // give 'a,b', and 'all' stands in when dirtyColumnsOf gives null. In the other cases the empty
  // string keeps both the log suffix and the event's columns key out.
  const columns = isUpdate ? [...(dirtyColumnsOf(dirtyFields) ?? ['all'])].join(',') : '';
  log.error(
    `[sync] dropped unsynced ${table} ${operation.toUpperCase()} for ${recordId} — ${text}; clinical change not sent to CRM${columns && `; columns: ${columns}`}`,
    isUpdate ? groupByOrganization('submitted_session_update_dropped') : {},
  );
  dataTrace.lossEvent(
    'clinical_data_dropped',
    { table, record_id: recordId, op: operation, reason, ...(columns && { columns }) },
    'error',
  );
  // Awaited after the log line and the loss event, so a failure here loses neither, though the row
  // is then not captured.
  if (raisesNotice) await markDroppedClinicalData(reason !== 'parent_not_on_server');
  const row = await getRecordById(table, recordId);
  if (row) dataTrace.captureRecord('dropped', { table, recordId, op: operation, fields: row });
}
