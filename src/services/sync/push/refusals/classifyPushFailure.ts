// Decides what becomes of a queued row whose push failed: passed on, resolved, dropped for a reason that will not change,
// left as it is because the trouble may pass, or kept with one more counted attempt.

import { isConnectionGenerationStale } from '../../../../database/base/connectionGeneration';
import { databaseService } from '../../../../database/databaseService';
import { dataTrace } from '../../../../ground/logger/dataTrace';
import { errorMessage } from '../../../../ground/logger/errorMessage';
import { isDiskFullError } from '../../../../ground/logger/failureShapes';
import { logger } from '../../../../ground/logger/logger';
import { BREADCRUMB_ONLY } from '../../../../ground/logger/logRecord';
import { describeResponseBody, safeStringify } from '../../../../ground/logger/logText';
import { SyncCancelledError } from '../../../../shared/calls/SyncCancelledError';
import { BrevanPushRowError } from '../../../http/brevanPushErrors';
import {
  httpStatusOf,
  isMissingRecordError,
  isTransientSyncError,
  missingRecordOf,
} from '../../../http/requestErrors';
import { resolveVersionConflict } from '../../conflict/resolveVersionConflict';
import { failureKindOf, isAuthUnavailable, isNotAuthenticated } from '../../status/failureKinds';
import { forgetPushRefusalReason, notePushRefusalReason } from '../../status/pushRefusalReasons';
import { SyncCancelledBeforeSendError } from '../../status/SyncCancelledBeforeSendError';
import { VersionConflictError } from '../../status/VersionConflictError';
import { isNotPermittedSettleable } from '../order/pushTables';
import { countFailedAttempt } from '../order/queueRows';
import { type RowPushResult, STAYS_QUEUED } from '../pushTypes';
import { LookupCheckUnavailable } from '../rows/LookupCheckUnavailable';
import type { RowAttempt } from '../rows/RowAttempt';
import { isSubmitsOwnUpdate } from '../rows/submitsOwnUpdate';
import { isSubmittedSessionRefusal } from '../rows/versionConflicts';
import { attestationOutcome } from '../signatures/attestationOutcome';
import { attestationRefusalFromOstrelError } from '../signatures/attestationRefusals';
import { checkMissingParent, dropOrphanedChange } from './missingParents';
import { recordPushFailure } from './pushFailures';
import { mayPass, pushVerdictOf } from './pushVerdict';
import { GONE_ON_SERVER } from './serverCopies';
import { settleNotPermitted } from './settleNotPermitted';
import { settleRefusedExclusion } from './settleRefusedExclusion';
import { takeServerCopy } from './takeServerCopy';

/**
 * Takes an error from one row's push and turns it into a `RowPushResult`, or throws when the
 * failure concerns the whole push. The order of the tests matters: ends of the push come first,
 * then failed lookups and version conflicts, then refusals known to stand, and whatever is left
 * stays queued. The flags on the `RowAttempt`, such as whether it was sent or answered, decide if
 * the server may hold the change already and if the fault lies on this device. A passing failure
 * costs no attempt; a lasting one is counted and recorded.
 */
const DEACTIVATION_REFUSED = 'Encounter services with observations collected in Vima cannot be deactivated.';
/**
 * Bounds the search in a large answer. The refusal text has 77 characters, so one that starts at
 * position 1,950 is cut off and not found.
 */
const MAX_SEARCHED_BODY = 2000;
const MAX_LOGGED_VALUE = 300;

const log = logger.child('Sync');

export async function classifyPushFailure(error: unknown, attempt: RowAttempt): Promise<RowPushResult> {
  // Has to run before any settling: the later steps write to the database, which must not happen
  // once the connection is stale.
  rethrowEndOfPush(error, attempt);
  if (error instanceof LookupCheckUnavailable) return deferForLookup(error, attempt);
  if (error instanceof VersionConflictError) return resolveConflict(error, attempt);
  return (await settleFinalRefusal(error, attempt)) ?? keepQueued(error, attempt);
}

/** What concerns the whole push, not this row. */
function rethrowEndOfPush(error: unknown, attempt: RowAttempt): void {
  if (error instanceof SyncCancelledError) {
    // A request that went out may have been carried out although its answer was never read, so the
    // row is marked before the push ends. A cancellation before sending leaves no such doubt.
    if (attempt.isSent && !(error instanceof SyncCancelledBeforeSendError)) attempt.recordUncertain();
    throw error;
  }
  // On a stale connection any error becomes a cancellation, whatever it was. The row is marked
  // uncertain only if it was sent and got no answer; a version conflict is itself an answer.
  if (isConnectionGenerationStale(attempt.context.generation)) {
    const mayHaveLanded = !(error instanceof VersionConflictError) && pushVerdictOf(error) === 'unanswered';
    if (attempt.isSent && mayHaveLanded) attempt.recordUncertain();
    throw new SyncCancelledError();
  }
  if (isNotAuthenticated(error)) throw error;
}

function deferForLookup(
  { table: referencedTable, keepsFailing, local }: LookupCheckUnavailable,
  { change }: RowAttempt,
): RowPushResult {
  log.note(
    '[sync] leaving a change queued: could not check whether the organization holds a row the change refers to',
    { table: change.tableName, referencedTable },
  );
  // Only an update that keeps failing lets other tables go ahead; any other operation still holds
  // them back, as later rows may depend on it.
  return {
    pushed: false,
    transient: true,
    lookupDeferred: true,
    holdsNothingBack: keepsFailing && change.operation === 'update',
    localFault: local,
  };
}

async function resolveConflict(conflict: VersionConflictError, attempt: RowAttempt): Promise<RowPushResult> {
  const { change, context } = attempt;
  const { tableName: table, recordId } = change;
  // The second question is asked only for a refusal about a submitted session; other conflicts
  // skip it.
  const isOwnUpdate = isSubmittedSessionRefusal(conflict) && (await isSubmitsOwnUpdate(change));
  let resolution: Awaited<ReturnType<typeof resolveVersionConflict>>;
  try {
    resolution = await resolveVersionConflict(attempt, conflict, isOwnUpdate);
  } catch (error) {
    if (error instanceof LookupCheckUnavailable) return deferForLookup(error, attempt);
    throw error;
  }
  // These named results are truthy strings and must be dealt with before the plain test of
  // `resolution` below, which would report them as pushed.
  if (resolution === 'ROW_TAKEN') return attempt.rowTaken();
  if (resolution === 'RETRY_TRANSIENT') return STAYS_QUEUED;
  if (resolution === 'RETRY_LOCAL') return { ...STAYS_QUEUED, localFault: true };
  if (!isOwnUpdate) {
    dataTrace.captureConflict({
      table,
      recordId,
      resolution: resolution ? 'resolved' : 'deferred',
      httpStatus: 412,
    });
  }
  // Resolving may have taken long, so the connection is checked again before the row is reported
  // as settled or its attempt is counted.
  context.beforeWrite();
  if (resolution) return { pushed: true, postPushCallbacks: attempt.callbacks };
  // An unresolved conflict isn't transient: it costs an attempt, so a row can't go round forever
  // uncounted.
  await countFailedAttempt(change, conflict, context);
  return { pushed: false };
}

/** Null when the refusal isn't one that is known to stand. */
async function settleFinalRefusal(error: unknown, attempt: RowAttempt): Promise<RowPushResult | null> {
  const { change, context } = attempt;
  const { tableName: table, recordId, operation } = change;
  // The table is checked first, so the same kind of error on another table goes through the
  // general tests below.
  const attestationRefusal = table === 'kvt_attestation' ? attestationRefusalFromOstrelError(error) : null;
  if (attestationRefusal) return attestationOutcome(attempt, attestationRefusal, 'Ostrel');

  if (isForbiddenRow(error)) {
    const settled = isNotPermittedSettleable(change)
      ? await settleNotPermitted(attempt)
      : await settleRefusedExclusion(attempt);
    // When neither way settles the row, the tests below still get their turn, and it may end up
    // queued with a counted attempt.
    if (settled) return settled;
  }
  if (answerText(error).slice(0, MAX_SEARCHED_BODY).includes(DEACTIVATION_REFUSED)) {
    log.warn(
      `[sync] deactivation rejected (encounter service has observations) for ${table}/${recordId} — discarding pending change`,
    );
    // The local record is put right before the queued change goes. If this step throws, the change
    // is still in the queue.
    await takeServerCopy(attempt, null);
    await discard(attempt, 'deactivation_rejected');
    return { pushed: true };
  }
  // Matches only when the missing record is this very row; a missing row that it refers to is
  // handled further down.
  if (isMissingRecordError(error, table, recordId)) {
    log.warn(`[sync] ${table}/${recordId} no longer exists on the server — discarding queued ${operation}`);
    await takeServerCopy(attempt, GONE_ON_SERVER);
    await discard(attempt, 'record_not_on_server');
    return { pushed: true };
  }
  const parent = missingRecordOf(error);
  // The error alone isn't enough to drop the change: the missing parent is checked first. If that
  // check fails, null sends the row on to `keepQueued`, which passes the parent's table along in
  // its result.
  return parent && (await checkMissingParent(parent, change, context))
    ? dropOrphanedChange(attempt, parent)
    : null;
}

/**
 * The loss is traced with its reason before the removal, as the queue row can't be looked up
 * afterwards.
 */
async function discard({ change, context }: RowAttempt, reason: string): Promise<void> {
  const { id, tableName: table, recordId, operation, revision } = change;
  dataTrace.lossEvent('change_discarded', { table, record_id: recordId, op: operation, reason });
  await databaseService.removePendingChange(id, { revision, beforeWrite: context.beforeWrite });
}

/**
 * The verdict splits the work: a transient failure is only logged, while any other is counted and
 * added to the failure records. The result goes back to the caller in both cases.
 */
async function keepQueued(error: unknown, attempt: RowAttempt): Promise<RowPushResult> {
  const { change, context } = attempt;
  const { id, tableName: table, recordId, operation } = change;
  const verdict = pushVerdictOf(error);
  const transient = mayPass(verdict);
  // What was never sent can't land.
  if (verdict === 'unanswered' && attempt.isSent) attempt.recordUncertain();
  const hasNoAnswer = (error as { response?: unknown } | null)?.response === undefined;
  // Asks about a full disk only when the error carries no response; with one, the trouble was
  // reported by the server and not by this device.
  const isStorageFull = hasNoAnswer && isDiskFullError(error);
  const hasReachedOut = attempt.isSent || attempt.isAskedAbout;
  // Without a response, the fault is local if storage is full, if nothing was sent or asked, or if
  // the server had already answered, so that a later step failed. A row that was sent and never
  // answered counts as a connection problem instead.
  const localFault = transient && hasNoAnswer && (isStorageFull || !hasReachedOut || attempt.isAnswered);

  if (!transient) {
    await countFailedAttempt(change, error, context);
    recordPushFailure({
      tableName: table,
      error: answerText(error) || errorMessage(error),
      item: attempt.body ? JSON.stringify(attempt.body) : `${operation} ${table}/${recordId}`,
    });
  }
  // The branches differ only in what they log; the result below is the same for each.
  if (verdict === 'gated') {
    log.note(`[sync] ${table}/${recordId} not pushed: refused by Brevan's write gate (HTTP 403)`);
  } else if (isStorageFull) {
    log.note(`[sync] ${table}/${recordId} not settled: device storage is full — ${errorMessage(error)}`);
  } else {
    reportFailure(error, attempt, transient, localFault);
  }

  const result: RowPushResult = {
    pushed: false,
    transient,
    localFault,
    missingParentTable: missingRecordOf(error)?.table,
  };
  // Leaves before the stored refusal reason is touched, so a passing failure doesn't erase what an
  // earlier refusal said.
  if (transient) return result;
  // Clears the old reason first, so that the stored one belongs to the latest counted failure. It
  // is set again only for a forbidden row.
  forgetPushRefusalReason(id);
  if (!isForbiddenRow(error)) return result;
  notePushRefusalReason(id, 'not_permitted', context.generation);
  // A row that may be settled as not permitted gets its reason noted but isn't flagged in the
  // result.
  return { ...result, notPermitted: !isNotPermittedSettleable(change) };
}

function reportFailure(
  error: unknown,
  { change }: RowAttempt,
  transient: boolean,
  localFault: boolean,
): void {
  const { tableName: table, recordId, attempts } = change;
  log.note(`push error body: ${describeResponseBody(answerOf(error))}`);
  // Passing trouble outside the device is expected and leaves just a breadcrumb; a local fault
  // gets the full warning even though it is transient.
  const isExpected = transient && !localFault && (isTransientSyncError(error) || isAuthUnavailable(error));
  const status = httpStatusOf(error) ?? failureKindOf(error);
  const message = errorMessage(error, '') || safeStringify(error, MAX_LOGGED_VALUE);
  // With `attempts` at 2, a transient failure is logged as attempt 3. As it isn't counted, the
  // next try may be logged as 3 again.
  log.warn(
    `[sync] push FAILED for ${table}/${recordId} (attempt ${attempts + 1}${transient ? ', transient' : ''}): status=${status} — ${message}`,
    isExpected ? BREADCRUMB_ONLY : {},
  );
}

/**
 * Goes by the row's own error, not by the HTTP status, so a 403 for a whole request isn't taken
 * for a refusal of this row.
 */
const isForbiddenRow = (error: unknown): boolean => error instanceof BrevanPushRowError && error.forbidden;

const answerOf = (error: unknown): unknown =>
  (error as { response?: { data?: unknown } } | null | undefined)?.response?.data;

function answerText(error: unknown): string {
  const answer = answerOf(error);
  // `JSON.stringify` returns undefined for a value that it can't express, such as a function,
  // hence the second fallback.
  return answer === undefined ? '' : (JSON.stringify(answer) ?? '');
}
