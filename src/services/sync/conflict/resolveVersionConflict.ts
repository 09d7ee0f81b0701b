// Decides what becomes of a queued change that the server refused because it holds another version of the row, or
// because the row's session is submitted. The ways are tried in order; the first that answers ends it.

import { DEFAULT_ETAG_VERSION } from '../../../config/constants';
import type { ServerRecord } from '../../../database/tables/serverRowWriter';
import { errorMessage } from '../../../ground/logger/errorMessage';
import { logger } from '../../../ground/logger/logger';
import { getRecordById, updateRecordVersion } from '../../../queries/records';
import { SyncCancelledError } from '../../../shared/calls/SyncCancelledError';
import { authFailureLogTags } from '../../http/requestErrors';
import { getColumnMap, getColumnTypes } from '../pull/writes/columnMaps';
import { dropPendingDescendants } from '../push/refusals/dropPendingDescendants';
import { handleServerLockedRecord, type LockedStatus } from '../push/refusals/handleServerLockedRecord';
import { holdSessionAsSubmitted } from '../push/refusals/holdSessionAsSubmitted';
import type { RefusedCopy } from '../push/refusals/serverCopies';
import { sessionStatusLabel } from '../push/refusals/sessionStatus';
import { settleSubmittedRefusal, settleSubmittedRetryRefusal } from '../push/refusals/settleSubmittedRefusal';
import { takeServerCopy } from '../push/refusals/takeServerCopy';
import type { RowAttempt } from '../push/rows/RowAttempt';
import { changedColumnsOf, dirtyColumnsOf } from '../push/rows/rowChanges';
import { wasRowDelivered } from '../push/rows/sentRows';
import { isSubmittedSessionRefusal } from '../push/rows/versionConflicts';
import { conflictOutcomeTelemetry } from '../status/conflictOutcomeTelemetry';
import { VersionConflictError } from '../status/VersionConflictError';
import { acceptServerRow } from './acceptServerRow';
import { localFormEquals } from './localFormEquals';
import type { VersionedRow } from './Merge';
import { mergeByPropertyGroups } from './mergeByPropertyGroups';
import { mergeReadMarkers } from './mergeReadMarkers';
import { removeQueueRow } from './removeQueueRow';
import type { ConflictResolution } from './sendAgain';
import { sendRowAgain } from './sendRowAgain';

const LOCKED_STATUSES: readonly (string | null)[] = ['Submitted', 'Inactive'] satisfies LockedStatus[];
/** A row that others keep changing is left to the next push. */
const MERGE_ROUNDS = 5;
const VERSION_DEMAND = /If-Match|If-None-Match|version/;

const log = logger.child('Sync');

/** A conflict that no merge has settled. */
interface OpenConflict {
  serverItem: ServerRecord | null;
  rawResult: string | null;
  /** A merged row was refused as well. */
  wasMerged: boolean;
}

/** `isOwnUpdate`: the change only repeats what a submit has done on the server already. */
export async function resolveVersionConflict(
  attempt: RowAttempt,
  conflict: VersionConflictError,
  isOwnUpdate: boolean,
): Promise<ConflictResolution> {
  const { tableName: table, recordId } = attempt.change;
  // Comes before the merges: a submitted session has its own way of being settled, and no merged
  // row is sent for it from here.
  if (isSubmittedSessionRefusal(conflict)) return settleSubmittedSession(attempt, conflict, isOwnUpdate);
  const { serverItem } = conflict;
  // The server can answer with an error object in place of the row. That leaves nothing to merge
  // with, so the change stays queued and one failed attempt is counted.
  if (serverItem && 'error' in serverItem) {
    log.warn(
      `[sync] version conflict: server returned error key for ${table}/${recordId}:`,
      serverItem.error,
    );
    return false;
  }
  // Null alone means that the read markers did not answer the conflict. False is an answer too and
  // ends the work here, so the result must not be tested for truthiness.
  const markers = await mergeReadMarkers(attempt, serverItem);
  if (markers !== null) return markers;

  const merged = await mergeWithServerRow(attempt, conflict);
  // A ConflictResolution is a boolean or a string, so an object can only be the OpenConflict that
  // still needs the plain resend.
  return typeof merged === 'object' ? resendWithServerVersion(attempt, merged) : merged;
}

/**
 * Merges and sends in rounds until there is a resolution, the merge gives up with null, or a
 * refusal brings no new version. Example: the row merged onto version 5 is refused with 6, so the
 * next round merges onto 6 and gets the row of version 5 as `mergedOnto`. Refused with 6 again,
 * the loop ends, and the conflict stays open with `wasMerged` true.
 */
async function mergeWithServerRow(
  attempt: RowAttempt,
  conflict: VersionConflictError,
): Promise<ConflictResolution | OpenConflict> {
  let { serverItem, rawResult } = conflict;
  let mergedOnto: ServerRecord | null = null;
  for (let round = 1; hasVersion(serverItem); round++) {
    const merged = await mergeByPropertyGroups(attempt, serverItem, mergedOnto);
    if (merged === null) break;
    if (!(merged instanceof VersionConflictError)) return merged;
    if (await settleIfLocked(attempt, merged, 'after pg retry')) return true;
    rawResult = merged.rawResult;
    const next = merged.serverItem;
    // Newer means no more than another version string; no order is compared. A refusal without a
    // row, or with the same version, gives a further round nothing new to merge.
    const isNewer = typeof next?.version === 'string' && next.version !== serverItem.version;
    // Sending the merged row over a newer one would take back what somebody changed in between.
    if (isNewer && round === MERGE_ROUNDS) return 'RETRY_TRANSIENT';
    mergedOnto = serverItem;
    serverItem = next ?? serverItem;
    if (!isNewer) break;
  }
  return { serverItem, rawResult, wasMerged: mergedOnto !== null };
}

/**
 * Three cases: the submit's own update and a row that was delivered already need nothing kept, and
 * only the rest goes through settleSubmittedRefusal. Unless that asks for a later try, each case
 * ends alike: the server's version and copy are taken over and the change leaves the queue.
 */
async function settleSubmittedSession(
  attempt: RowAttempt,
  { serverItem }: VersionConflictError,
  isOwnUpdate: boolean,
): Promise<ConflictResolution> {
  const { change, context, content } = attempt;
  const { id, tableName: table, recordId, operation, revision } = change;
  const { beforeWrite } = context;
  let copy: RefusedCopy = null;
  let isNoticeHeld = false;
  let dropped: string[] = [];
  if (isOwnUpdate) {
    log.note(
      `[sync] discarding the submit's own queued update for ${table}/${recordId} — the server already holds it Submitted`,
    );
  } else if (wasRowDelivered(table, recordId, { id, revision })) {
    log.note(`[sync] settling ${table}/${recordId} — refused after the submit's batch upload delivered it`);
  } else {
    const method = operation === 'insert' ? 'POST' : 'PATCH';
    const refusal = await settleSubmittedRefusal(attempt, serverItem, method);
    // Nothing below has run yet: the change stays queued, no attempt is counted, and its
    // descendants are not dropped.
    if (refusal.markersMoved || refusal.isUnread) return 'RETRY_TRANSIENT';
    copy = refusal.copy;
    isNoticeHeld = refusal.noticeHeld ?? false;
    if (!refusal.held) {
      dropped = changedColumnsOf(change, content);
      await dropPendingDescendants(change, context, 'refused_parent');
    }
    await holdSessionAsSubmitted(change, context);
  }
  if (typeof serverItem?.version === 'string' && serverItem.version !== '') {
    // A failed version write is no reason to keep the change queued, so it is only logged. A
    // cancelled sync must stop the work and is passed on.
    try {
      await updateRecordVersion(table, recordId, serverItem.version, beforeWrite);
    } catch (error) {
      if (error instanceof SyncCancelledError) throw error;
      log.debug('resolveVersionConflict', error);
    }
  }
  // `copy` is still null in the first two cases, and the row that came with the refusal serves
  // instead. The queue row goes only after this step: if taking the copy throws, the change is
  // still queued.
  await takeServerCopy(attempt, copy ?? serverItem, isNoticeHeld);
  await removeQueueRow(attempt);
  // Stands last, so that a settling that broke off halfway reports no lost edit.
  if (dropped.length > 0) conflictOutcomeTelemetry.noteDroppedEdit(table, 'submitted', dropped, id);
  return true;
}

/** For a row that was sent again and met one that the server has locked meanwhile. The log names that retry by `when`. */
async function settleIfLocked(
  attempt: RowAttempt,
  { serverItem }: VersionConflictError,
  when: string,
): Promise<boolean> {
  const { change, content } = attempt;
  const { id, tableName: table, recordId } = change;
  const status = lockedStatusOf(serverItem);
  if (!status) return false;
  log.warn(
    `[sync] version conflict: server ${table}/${recordId} is locked ${when} (statuscode=${status}) — settling`,
  );
  await handleServerLockedRecord(attempt, status, serverItem, { version: serverItem?.version });
  conflictOutcomeTelemetry.noteDroppedEdit(table, 'locked', changedColumnsOf(change, content), id);
  return true;
}

/** Sends the local row once more, over the server's version. */
async function resendWithServerVersion(
  attempt: RowAttempt,
  { serverItem, rawResult, wasMerged }: OpenConflict,
): Promise<ConflictResolution> {
  const { change, context } = attempt;
  const { tableName: table, recordId } = change;
  const version = retryVersionOf(serverItem, rawResult);
  if (version === null) {
    log.warn(
      `[sync] version conflict: no resolution strategy for ${table}/${recordId} — will retry next sync`,
    );
    return false;
  }
  const local = await getRecordById(table, recordId);
  if (!local) {
    log.warn(
      `[sync] version conflict: ${table}/${recordId} no longer exists locally — removing pending change`,
    );
    await removeQueueRow(attempt);
    return true;
  }
  // With the same version on both sides, say 7 and 7, the version can't be the cause of the
  // refusal, and sending the row over 7 once more would only repeat it.
  if (local.version === version) {
    log.note(
      `[sync] version conflict: ${table}/${recordId} already at server version=${version} — business-rule rejection, accepting server state`,
    );
    return acceptServerRow(attempt, { serverItem, local, wasMerged });
  }
  // The resend doesn't depend on this write, because `row` below carries the version itself. That
  // is why a failure is only logged, while a cancellation ends the work.
  try {
    await updateRecordVersion(table, recordId, version, context.beforeWrite);
  } catch (error) {
    if (error instanceof SyncCancelledError) throw error;
    log.warn(`[sync] version conflict: could not update local version for ${table}/${recordId}:`, error);
  }
  const row = { ...local, version };
  log.info(`[sync] version conflict: retrying PATCH for ${table}/${recordId} with version=${version}`);
  // The callback runs after the change has left the queue. If it throws anything but a
  // cancellation, the outcome is RETRY_LOCAL and not a failed send.
  const outcome = await sendRowAgain(attempt, row, async () => {
    log.info(`version conflict: retry succeeded for ${table}/${recordId}`);
    const comparableColumns = new Set((await getColumnMap(table)).keys());
    conflictOutcomeTelemetry.noteResend(table, row, serverItem, {
      equals: localFormEquals(table, getColumnTypes(table)),
      comparableColumns,
      editedColumns: dirtyColumnsOf(change.dirtyFields),
    });
  });
  if (outcome.kind === 'resolved') return outcome.resolution;
  if (outcome.kind === 'conflict') {
    const { conflict } = outcome;
    // A second refusal gets no further send from here: a locked row is settled first, then a
    // submitted session, and what remains counts as a failed attempt.
    if (await settleIfLocked(attempt, conflict, 'on generic retry')) return true;
    if (isSubmittedSessionRefusal(conflict)) {
      return settleSubmittedRetryRefusal(attempt, conflict, 'generic retry');
    }
    log.note(
      `[sync] version conflict: retry still conflicted for ${table}/${recordId} — will retry next sync`,
    );
    return false;
  }
  log.warn(
    `[sync] version conflict: retry failed for ${table}/${recordId}:`,
    errorMessage(outcome.error),
    ...authFailureLogTags(outcome.error),
  );
  return outcome.resolution;
}

/**
 * Gives the version to send over: the server's own if it isn't empty. Otherwise
 * DEFAULT_ETAG_VERSION, but only if the raw answer mentions a version or a match header, for
 * example "If-Match", in just this letter case. A null answer or any other text gives null, and
 * the caller then sends nothing.
 */
function retryVersionOf(serverItem: ServerRecord | null, rawResult: string | null): string | null {
  const version = serverItem?.version;
  if (typeof version === 'string' && version !== '') return version;
  return rawResult !== null && VERSION_DEMAND.test(rawResult) ? DEFAULT_ETAG_VERSION : null;
}

const hasVersion = (row: ServerRecord | null): row is VersionedRow => typeof row?.version === 'string';

function lockedStatusOf(serverItem: ServerRecord | null): LockedStatus | null {
  const status = sessionStatusLabel(serverItem?.statuscode);
  return LOCKED_STATUSES.includes(status) ? (status as LockedStatus) : null;
}
