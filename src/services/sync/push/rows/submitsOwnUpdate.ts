// A submit changes its session here and on the server by itself: the update that it leaves in the queue has nothing new.

import type { PendingChange } from '../../../../database/base/types';
import { getRecordById } from '../../../../queries/records';
import { dirtyColumnsOf } from './rowChanges';

const SUBMIT_STATUS_COLUMNS: readonly string[] = ['statuscode', 'kvt_submittedon'];

export async function isSubmitsOwnUpdate({
  tableName,
  recordId,
  dirtyFields,
}: PendingChange): Promise<boolean> {
  const dirty = dirtyColumnsOf(dirtyFields);
  if (tableName !== 'kvt_encounterassignment' || !dirty?.size) return false;
  if (![...dirty].every((column) => SUBMIT_STATUS_COLUMNS.includes(column))) return false;
  const row = await getRecordById(tableName, recordId);
  return row?.statuscode === 'Submitted';
}
