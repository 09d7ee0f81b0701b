// Decides what becomes of a queued change that the server refused because it holds another version of the row, or
// because the row's session is submitted. The ways are tried in order; the first that answers ends it.

import { DEFAULT_ETAG_VERSION } from '../../../config/constants';
import type { SqlRow } from '../../../database/base/types';
import { databaseService } from '../../../database/databaseService';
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
import { mergeByPropertyGroups } from './mergeByPropertyGroups';
import { mergeReadMarkers } from './mergeReadMarkers';
import type { ConflictResolution } from './sendAgain';
import { sendRowAgain } from './sendRowAgain';

const LOCKED_STATUSES: readonly (string | null)[] = ['Submitted', 'Inactive'] satisfies LockedStatus[];
/** A row that others keep changing is left to the next push. */
const MERGE_ROUNDS = 5;
const VERSION_DEMAND = /If-Match|If-None-Match|version/;

const log = logger.child('Sync');

interface OpenConflict {
  serverItem: ServerRecord | null;
  rawResult: string | null;
  mergedValues: SqlRow;
  hasMergedRetryFailed: boolean;
}

/** `isOwnUpdate`: the change only repeats what a submit has done on the server already. */
export async function resolveVersionConflict(
  attempt: RowAttempt,
  conflict: VersionConflictError,
  isOwnUpdate = false,
): Promise<ConflictResolution> {
  const { tableName: table, recordId } = attempt.change;
  if (isSubmittedSessionRefusal(conflict)) return settleSubmittedSession(attempt, conflict, isOwnUpdate);
  const { serverItem } = conflict;
  if (serverItem && 'error' in serverItem) {
    log.warn(
      `[sync] version conflict: server returned error key for ${table}/${recordId}:`,
      serverItem.error,
    );
    return false;
  }
  const markers = await mergeReadMarkers(attempt, serverItem);
  if (markers !== null) return markers;

  const merged = await mergeWithServerRow(attempt, conflict);
  return typeof merged === 'object' ? resendWithServerVersion(attempt, merged) : merged;
}

/** What a merge with the server's row came to; the conflict as it then stands where no merge has settled it. */
async function mergeWithServerRow(
  attempt: RowAttempt,
  conflict: VersionConflictError,
): Promise<ConflictResolution | OpenConflict> {
  const { content } = attempt;
  let { serverItem, rawResult } = conflict;
  const mergedValues: SqlRow = {};
  let hasMergedRetryFailed = false;
  let mergedOnto: ServerRecord | undefined;
  for (let round = 1; typeof serverItem?.version === 'string'; round++) {
    const merged = await mergeByPropertyGroups(attempt, serverItem, {
      localValues: content ?? undefined,
      mergedValues,
      mergedOnto,
    });
    if (merged !== null && !(merged instanceof VersionConflictError)) return merged;
    if (!merged) break;
    hasMergedRetryFailed = true;
    rawResult = merged.rawResult;
    if (await settleLockedAfterMerge(attempt, merged)) return true;
    const next = merged.serverItem;
    const isNewer = typeof next?.version === 'string' && next.version !== serverItem.version;
    // Sending the merged row over a newer one would take back what somebody changed in between.
    if (isNewer && round === MERGE_ROUNDS) return 'RETRY_TRANSIENT';
    mergedOnto = serverItem;
    serverItem = next ?? serverItem;
    if (!isNewer) break;
  }
  return { serverItem, rawResult, mergedValues, hasMergedRetryFailed };
}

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
    const refusal = await settleSubmittedRefusal(attempt, content, serverItem, method);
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
    try {
      await updateRecordVersion(table, recordId, serverItem.version, beforeWrite);
    } catch (error) {
      if (error instanceof SyncCancelledError) throw error;
      log.debug('resolveVersionConflict', error);
    }
  }
  await takeServerCopy(attempt, copy ?? serverItem, isNoticeHeld);
  await databaseService.removePendingChange(id, { revision, beforeWrite });
  if (dropped.length > 0) conflictOutcomeTelemetry.noteDroppedEdit(table, 'submitted', dropped, id);
  return true;
}

/** The merged row met a row that the server has locked meanwhile. */
async function settleLockedAfterMerge(attempt: RowAttempt, conflict: VersionConflictError): Promise<boolean> {
  const { change, content } = attempt;
  const { id, tableName: table, recordId } = change;
  const { serverItem } = conflict;
  const status = lockedStatusOf(serverItem);
  if (status) {
    log.warn(
      `[sync] version conflict: server ${table}/${recordId} is locked after pg retry (statuscode=${status}) — settling`,
    );
    await handleServerLockedRecord(attempt, status, serverItem, { version: serverItem?.version });
    conflictOutcomeTelemetry.noteDroppedEdit(table, 'locked', changedColumnsOf(change, content), id);
    return true;
  }
  if (!isSubmittedSessionRefusal(conflict)) return false;
  log.warn(
    `[sync] version conflict: server rejected ${table}/${recordId} as "Submitted Session" after pg retry — settling`,
  );
  await handleServerLockedRecord(attempt, 'Submitted', serverItem, { version: serverItem?.version });
  return true;
}

/** Sends the local row once more, over the server's version. */
async function resendWithServerVersion(
  attempt: RowAttempt,
  { serverItem, rawResult, mergedValues, hasMergedRetryFailed }: OpenConflict,
): Promise<ConflictResolution> {
  const { change, context } = attempt;
  const { id, tableName: table, recordId, revision } = change;
  const { beforeWrite } = context;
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
    await databaseService.removePendingChange(id, { revision, beforeWrite });
    return true;
  }
  if (local.version === version) {
    log.note(
      `[sync] version conflict: ${table}/${recordId} already at server version=${version} — business-rule rejection, accepting server state`,
    );
    return acceptServerRow(attempt, { serverItem, local, mergedValues, hasMergedRetryFailed });
  }
  try {
    await updateRecordVersion(table, recordId, version, beforeWrite);
  } catch (error) {
    if (error instanceof SyncCancelledError) throw error;
    log.warn(`[sync] version conflict: could not update local version for ${table}/${recordId}:`, error);
  }
  const row = { ...local, version };
  log.info(`[sync] version conflict: retrying PATCH for ${table}/${recordId} with version=${version}`);
  const outcome = await sendRowAgain(attempt, {
    row,
    version,
    async onDelivered() {
      log.info(`version conflict: retry succeeded for ${table}/${recordId}`);
      const comparableColumns = new Set((await getColumnMap(table)).keys());
      conflictOutcomeTelemetry.noteResend(table, row, serverItem, {
        equals: localFormEquals(table, getColumnTypes(table)),
        comparableColumns,
        editedColumns: dirtyColumnsOf(change.dirtyFields),
      });
    },
  });
  if (outcome.kind === 'resolved') return outcome.resolution;
  if (outcome.kind === 'conflict') return settleConflictAgain(attempt, row, outcome.conflict);
  log.warn(
    `[sync] version conflict: retry failed for ${table}/${recordId}:`,
    errorMessage(outcome.error),
    ...authFailureLogTags(outcome.error),
  );
  return outcome.resolution;
}

async function settleConflictAgain(
  attempt: RowAttempt,
  row: SqlRow,
  conflict: VersionConflictError,
): Promise<ConflictResolution> {
  const { change } = attempt;
  const { id, tableName: table, recordId } = change;
  const { serverItem } = conflict;
  const status = lockedStatusOf(serverItem);
  if (status) {
    log.warn(
      `[sync] version conflict: server ${table}/${recordId} is locked on generic retry (statuscode=${status}) — settling`,
    );
    await handleServerLockedRecord(attempt, status, serverItem, { version: serverItem?.version });
    conflictOutcomeTelemetry.noteDroppedEdit(table, 'locked', changedColumnsOf(change, row), id);
    return true;
  }
  if (isSubmittedSessionRefusal(conflict)) {
    return settleSubmittedRetryRefusal(attempt, row, conflict, 'generic retry');
  }
  log.note(`[sync] version conflict: retry still conflicted for ${table}/${recordId} — will retry next sync`);
  return false;
}

function retryVersionOf(serverItem: ServerRecord | null, rawResult: string | null): string | null {
  const version = serverItem?.version;
  if (typeof version === 'string' && version !== '') return version;
  return rawResult !== null && VERSION_DEMAND.test(rawResult) ? DEFAULT_ETAG_VERSION : null;
}

function lockedStatusOf(serverItem: ServerRecord | null): LockedStatus | null {
  const status = sessionStatusLabel(serverItem?.statuscode);
  return LOCKED_STATUSES.includes(status) ? (status as LockedStatus) : null;
}
