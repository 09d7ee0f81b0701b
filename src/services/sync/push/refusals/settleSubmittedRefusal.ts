// What becomes of a change that the server refused because its session is submitted, for instance from another device.

import { databaseService } from '../../../../database/databaseService';
import { recordCommentDeviceReceipts } from '../../../../database/queue/commentDeviceReceipts';
import type { ServerRecord } from '../../../../database/tables/serverRowWriter';
import { dataTrace } from '../../../../ground/logger/dataTrace';
import { logger } from '../../../../ground/logger/logger';
import { BREADCRUMB_ONLY } from '../../../../ground/logger/logRecord';
import { findValueTextKey } from '../../../../queries/observations/observationText';
import {
  parseSeenByMarkers,
  type SeenByMarkers,
  withSeenByMarkers,
} from '../../../../shared/observations/observationNotes';
import { fieldValue } from '../../conflict/rowFields';
import { conflictOutcomeTelemetry } from '../../status/conflictOutcomeTelemetry';
import type { VersionConflictError } from '../../status/VersionConflictError';
import { isPushHoldActive } from '../order/pushHolds';
import { CLINICAL_DROP_TABLES, GOAL_DELETE_CASCADE } from '../order/pushTables';
import type { PushMethod } from '../rows/cleanRecordForPush';
import type { RowAttempt } from '../rows/RowAttempt';
import { changedColumnsOf } from '../rows/rowChanges';
import { type CopyComparison, compareWithServerCopy, undoneExclusion } from './compareWithServerCopy';
import { handleServerLockedRecord } from './handleServerLockedRecord';
import { holdSessionAsSubmitted } from './holdSessionAsSubmitted';
import { findLocalRow } from './missingParents';
import { reportDroppedChange } from './reportDroppedChange';
import { rowOf } from './serverCopies';

export interface SubmittedRefusal extends CopyComparison {
  /** The change goes out again without the read markers that only this device has. */
  markersMoved?: boolean;
  /** The user will be told of the undone exclusion instead of lost data. */
  noticeHeld?: boolean;
}

const log = logger.child('Sync');

export async function settleSubmittedRefusal(
  attempt: RowAttempt,
  serverItem: ServerRecord | null,
  method: PushMethod,
): Promise<SubmittedRefusal> {
  const { change, context, content } = attempt;
  const { tableName: table, recordId, operation } = change;
  const comparison = await compareWithServerCopy(attempt, content, serverItem, method);
  // Another account may be open by now, and its user is told of nothing here.
  context.beforeWrite();
  if (comparison.held) {
    log.note(
      `[sync] settling ${table}/${recordId} — refused as submitted, but the server already holds what this device sent`,
    );
    dataTrace.lossEvent('refused_but_converged', { table, record_id: recordId, op: operation }, 'info');
    return comparison;
  }
  if (comparison.isUnread) return comparison;
  if (await moveDeviceOnlyMarkers(attempt, comparison, method)) {
    return { ...comparison, markersMoved: true };
  }
  const noticeHeld = undoneExclusion(content, comparison) !== null;
  const isMissed = operation !== 'delete' || !(await isOfRemovedTarget(table, rowOf(comparison.copy)));
  await reportDroppedChange(change, 'submitted_session', isMissed && !noticeHeld);
  return { ...comparison, noticeHeld };
}

/** What the server keeps of a target that is removed is lost to nobody. */
async function isOfRemovedTarget(table: string, row: ServerRecord | null): Promise<boolean> {
  const part = GOAL_DELETE_CASCADE.find((other) => other.table === table);
  if (!row || !part) return false;
  const owner = await findLocalRow(part.ownerTable, String(fieldValue(row, part.column)));
  return !owner || isOfRemovedTarget(part.ownerTable, owner);
}

/** For a change that was sent again after a conflict. The label names that retry in the log. */
export async function settleSubmittedRetryRefusal(
  attempt: RowAttempt,
  conflict: VersionConflictError,
  label: string,
): Promise<true | 'RETRY_TRANSIENT'> {
  const { change, context, content } = attempt;
  const { tableName: table, recordId, id } = change;
  const { serverItem } = conflict;
  let refusal: SubmittedRefusal | null = null;
  if (CLINICAL_DROP_TABLES.includes(table)) {
    refusal = await settleSubmittedRefusal(attempt, serverItem, 'PATCH');
    if (refusal.markersMoved || refusal.isUnread) return 'RETRY_TRANSIENT';
    await holdSessionAsSubmitted(change, context);
  } else {
    log.warn(
      `[sync] version conflict: server rejected ${table}/${recordId} as "Submitted Session" on ${label} — settling`,
    );
  }
  await handleServerLockedRecord(attempt, 'Submitted', refusal?.copy ?? serverItem, {
    version: serverItem?.version,
    isNoticeHeld: refusal?.noticeHeld,
  });
  if (!refusal?.held) {
    conflictOutcomeTelemetry.noteDroppedEdit(table, 'locked', changedColumnsOf(change, content), id);
  }
  return true;
}

/**
 * Who has read a comment is no lost data, nor a reason to lose an exclusion notice: markers that only this device has are kept
 * as its own receipts, and the change goes out again without them.
 */
async function moveDeviceOnlyMarkers(
  attempt: RowAttempt,
  { copy }: CopyComparison,
  method: PushMethod,
): Promise<boolean> {
  const { change, context, hold, content } = attempt;
  const { tableName: table, recordId } = change;
  const server = rowOf(copy);
  const localText = content?.kvtemr_valuetext;
  if (table !== 'msemr_observation' || !server || findValueTextKey(server) === undefined) return false;
  if (typeof localText !== 'string' || !localText.includes('[seen-by:')) return false;
  const deviceOnly = markersMissingIn(fieldValue(server, 'kvtemr_valuetext'), localText);
  if (deviceOnly.size === 0) return false;

  const markerLines = withSeenByMarkers('', deviceOnly).split('\n');
  const text = localText
    .split('\n')
    .filter((line) => !markerLines.includes(line))
    .join('\n');
  const withoutMarkers = { ...content, kvtemr_valuetext: text };
  const comparison = await compareWithServerCopy(attempt, withoutMarkers, server, method);
  if (!comparison.held && undoneExclusion(withoutMarkers, comparison) === null) return false;
  let isMoved = false;
  await databaseService.transaction(async (tx) => {
    context.beforeWrite();
    if (!isPushHoldActive(hold)) return;
    // Unless the user has changed the comment meanwhile.
    await tx.executeSql(
      'UPDATE msemr_observation SET kvtemr_valuetext = ? WHERE id = ? AND kvtemr_valuetext IS ?',
      [text, recordId, localText],
    );
    const [row] = await tx.executeSql<{ text: string | null }>(
      'SELECT kvtemr_valuetext AS text FROM msemr_observation WHERE id = ?',
      [recordId],
    );
    isMoved = row?.text === text;
    if (isMoved) await recordCommentDeviceReceipts(tx, recordId, deviceOnly, text);
  });
  if (isMoved) {
    log.info(
      `[sync] ${table}/${recordId}: device-only read markers moved off a refused ${comparison.held ? 'change' : 'exclusion'}`,
      BREADCRUMB_ONLY,
    );
  }
  return isMoved;
}

function markersMissingIn(serverText: unknown, localText: string): SeenByMarkers {
  const { seenBy } = parseSeenByMarkers(serverText);
  return new Map(
    [...parseSeenByMarkers(localText).seenBy].filter(
      ([user, session]) => !seenBy.has(user) || seenBy.get(user) !== session,
    ),
  );
}
