// An exclusion of a data point, or its restore, that this user may not make goes back to what the server holds.

import type { SqlRow } from '../../../../database/base/types';
import { databaseService } from '../../../../database/databaseService';
import { dataTrace } from '../../../../ground/logger/dataTrace';
import { missingExclusionEvents } from '../../../../shared/observations/mergeNoteTexts';
import { parseExclusionEvents } from '../../../../shared/observations/observationNotes';
import { fieldValue } from '../../conflict/rowFields';
import { markDroppedClinicalData } from '../../status/droppedClinicalData';
import type { RowPushResult } from '../pushTypes';
import type { RowAttempt } from '../rows/RowAttempt';
import { compareWithServerCopy, undoneExclusion } from './compareWithServerCopy';
import { rowOf } from './serverCopies';
import { takeServerCopy } from './takeServerCopy';

/** Null when the refused change holds anything else. */
export async function settleRefusedExclusion(attempt: RowAttempt): Promise<RowPushResult | null> {
  const { change, context, content } = attempt;
  const { id, tableName: table, recordId, operation, revision } = change;
  // Other tables, and changes without a local row to send, are left to the caller.
  if (table !== 'msemr_observation' || !content) return null;
  const method = operation === 'insert' ? 'POST' : 'PATCH';
  const comparison = await compareWithServerCopy(attempt, content, null, method);
  const copy = rowOf(comparison.copy);
  // All three must hold: the change is about the exclusion alone, the server has a real row to go
  // back to, and that row lacks something this device recorded.
  if (!comparison.exclusionOnly || !copy || !hasMissingEvents(content, copy)) return null;

  dataTrace.lossEvent('change_discarded', {
    table,
    record_id: recordId,
    op: operation,
    reason: 'not_permitted',
  });
  // `takeServerCopy` is called below without `isNoticeHeld` and then marks no dropped data itself.
  // So the loss is marked here when there is no undone exclusion to tell the user about.
  if (undoneExclusion(content, comparison) === null) await markDroppedClinicalData(false);
  await takeServerCopy(attempt, copy);
  // `takeServerCopy` logs most failures and returns, so this line is reached after those too; a
  // cancellation leaves before it. The revision names the entry as it was when refused.
  await databaseService.removePendingChange(id, { revision, beforeWrite: context.beforeWrite });
  return { pushed: true };
}

/**
 * The order of the arguments matters: this asks what the local text has and the server's lacks.
 * One local event against an empty server trail gives true; equal trails give false, as nothing
 * would be undone.
 */
function hasMissingEvents(content: SqlRow, copy: Readonly<Record<string, unknown>>): boolean {
  const eventsOf = (row: Readonly<Record<string, unknown>>) =>
    parseExclusionEvents(fieldValue(row, 'kvtemr_valuetext')).events;
  return missingExclusionEvents(eventsOf(content), eventsOf(copy)).length > 0;
}
