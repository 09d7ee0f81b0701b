// Runs the cycle for the scheduler: shows what became of it, and reports what went wrong. Never throws for a cycle that
// failed.

import { analyticsService } from '../../../ground/analytics/analyticsService';
import { getAccountKey } from '../../../ground/environment/environments';
import { errorMessage, toError } from '../../../ground/logger/errorMessage';
import { logger } from '../../../ground/logger/logger';
import { type startTransaction, traceIdOf } from '../../../ground/reporting/tracing';
import { SyncCancelledError } from '../../../shared/calls/SyncCancelledError';
import { isAccountFrozen } from '../../accounts/records/frozenAccounts';
import {
  AccessTokenUnavailableError,
  Auth0ReauthRequiredError,
  Auth0TransientError,
  SlotIdentityMismatchError,
} from '../../auth/identity/identityErrors';
import { auth0ErrorLogTags } from '../../auth/provider/auth0ErrorLogTags';
import { apiEvents } from '../../http/apiEvents';
import { isSignInNeededError, pullRefusalOf } from '../../http/requestErrors';
import type { ConnectivityTracker } from '../connectivity/ConnectivityTracker';
import { lastPullRefusal } from '../cycle/pullRefusal';
import { runSyncCycle } from '../cycle/runSyncCycle';
import { lastPullPhase } from '../pull/lastPullPhase';
import { getLastPushFailures } from '../push/refusals/pushFailures';
import { syncParts } from '../syncParts';
import { flushKeptOtherIndividualsPresent } from './flushKeptOtherIndividualsPresent';
import type { SchedulerState } from './SchedulerState';
import type { LockHold } from './SyncLock';

const SPAN_ERROR = 2;
/**
 * Anchored at the start: "ndjson timeout @ " followed by anything matches, the same words later in
 * a message don't.
 */
const LOST_CONNECTION = /^ndjson (?:network error|timeout) @ /;

/**
 * What is fixed about one run before its cycle starts. The reports take their reason, duration and
 * trace from it.
 */
export interface SyncRunInfo {
  reason: string;
  /** Support gets a copy of the database when the sync fails. */
  sendsSupportCopy: boolean;
  queueDepth: number;
  /**
   * The run's claim on the lock, compared after a cancellation to learn whether the status is
   * still this run's to set.
   */
  hold: LockHold;
  startedAt: number;
  span: ReturnType<typeof startTransaction>;
}

const log = logger.child('SyncService');

/**
 * A cycle fails in two ways: it throws, or it returns and leaves the feed at 'pendingRetry' or
 * 'error'. Both end in reportFailure, which keeps the error in the state for those who look after
 * the run.
 */
export async function runReportedCycle(
  state: SchedulerState,
  connectivity: ConnectivityTracker,
  run: SyncRunInfo,
): Promise<void> {
  const { feed } = state;
  // Checked before the cycle starts, so a frozen account neither pulls nor pushes. The status goes
  // back to 'idle', and no event is sent.
  if (isAccountFrozen(getAccountKey())) {
    log.info('sync: push and pull skipped — the open account is frozen after its Vima-access revoke backup');
    feed.set('idle');
    return;
  }
  try {
    await runSyncCycle();
  } catch (error) {
    // Comes before the reporting, because a cancellation is no failure: lastError stays as it was,
    // and neither an event nor a support copy is sent.
    if (error instanceof SyncCancelledError) {
      log.info('sync cancelled');
      run.span.setAttribute('sync.cancelled_phase', feed.phase ?? 'unknown');
      run.span.setStatus({ code: SPAN_ERROR, message: 'cancelled' });
      // Given up for another account or another sync, it has no say in the status any more.
      if (state.lock.isHeldBy(run.hold)) feed.set(connectivity.getIsOnline() ? 'idle' : 'offline');
      return;
    }
    logCycleError(error);
    // An error that a sign-in would cure is reported like the others, but without a copy of the
    // database.
    reportFailure(state, run, error, !isSignInNeededError(error));
    return;
  }
  // The cycle's last phase is its verdict.
  if (feed.status !== 'error') void flushKeptOtherIndividualsPresent();
  if (feed.status === 'pendingRetry') {
    // Nothing was thrown, so an error is made whose name becomes the errorType of the event. No
    // copy goes to support, since the next cycle tries again.
    const error = namedError(
      'PushTransientOnly',
      'sync did not complete: pushes got no answer, retrying next cycle',
    );
    reportFailure(state, run, error, false);
  } else if (feed.status === 'error') {
    log.note('sync reported incomplete');
    // Here a copy may be sent, as changes or pulled data may be stuck on the device.
    const error = namedError('SyncIncompleteError', 'sync did not complete: unpushed changes or failed pull');
    reportFailure(state, run, error, true);
  } else if (run.reason === 'manual') {
    // Success is reported for manual runs alone, whereas failures are reported whatever the
    // reason.
    analyticsService.logEvent('sync_completed', {
      tags: { reason: run.reason },
      data: { ...runData(run), ...lastPullPhase.timings },
    });
  }
}

/**
 * Keeps the error, marks the span and sends the event in every case. The support copy comes last
 * and depends on mayBeCopied, the run's own setting and the kind of error.
 */
function reportFailure(state: SchedulerState, run: SyncRunInfo, error: unknown, mayBeCopied: boolean): void {
  state.lastError = error;
  const serverRefusal = pullRefusalOf(error);
  // The recorded refusal is used just when this error is itself a refusal. Otherwise one left from
  // an earlier pull would mislabel, say, a network failure.
  const refusal = serverRefusal && (lastPullRefusal() ?? serverRefusal);
  run.span.setStatus({ code: SPAN_ERROR, message: 'internal_error' });
  analyticsService.logEvent('sync_failed', {
    tags: { reason: run.reason, errorType: errorTypeOf(error, refusal) },
    data: runData(run),
  });
  // These two concern who is signed in, and a copy of the database wouldn't explain them.
  const isSignInMatter = refusal === 'emailUnverified' || error instanceof SlotIdentityMismatchError;
  if (!mayBeCopied || !run.sendsSupportCopy || isSignInMatter) return;
  syncParts
    .sendSupportCopy(toError(error), getLastPushFailures(), { reason: 'sync-failed' })
    .catch((failure) => log.warn('emailDatabase failed:', failure));
}

/**
 * The duration is measured at the call, so it runs up to the moment of reporting.
 */
const runData = ({ startedAt, queueDepth, span }: SyncRunInfo) => ({
  durationMs: Date.now() - startedAt,
  queueDepth,
  traceId: traceIdOf(span),
});

/**
 * The order matters: a mismatch or refusal goes before the error's own name. A refusal other than
 * the two named becomes 'PullAccessDenied', and a thrown value that is no Error, or has an empty
 * name, becomes 'unknown'.
 */
function errorTypeOf(error: unknown, refusal: string | null): string {
  if (error instanceof SlotIdentityMismatchError) return 'SlotIdentityMismatch';
  if (refusal === 'emailUnverified') return 'PullEmailUnverified';
  if (refusal === 'accessRevoked') return 'PullAccessRevoked';
  if (refusal) return 'PullAccessDenied';
  return error instanceof Error && error.name ? error.name : 'unknown';
}

const namedError = (name: string, message: string): Error => Object.assign(new Error(message), { name });

/**
 * Goes from known causes to the unknown one: those expected get a note, and what no branch
 * recognises is logged as an error. The broader sign-in test stands after the specific classes, so
 * that they keep their own wording.
 */
function logCycleError(error: unknown): void {
  if (LOST_CONNECTION.test(errorMessage(error, ''))) {
    log.note('sync failed — the pull lost its connection on every attempt');
  } else if (error instanceof SlotIdentityMismatchError) {
    log.note('sync refused — the credential slot holds another identity');
  } else if (error instanceof AccessTokenUnavailableError || error instanceof Auth0ReauthRequiredError) {
    log.note('sync aborted — sign-in required');
    // Tells the app's listeners that a sign-in is required; the other branches just log.
    apiEvents.emit('reauthRequired');
  } else if (error instanceof Auth0TransientError) {
    log.note('sync: token acquisition temporarily unavailable — will retry', error, auth0ErrorLogTags(error));
  } else if (isSignInNeededError(error)) {
    log.note('sync stopped — a sign-in is needed');
  } else if (pullRefusalOf(error)) {
    log.note('sync refused by the pull gate', { refusal: pullRefusalOf(error) });
  } else {
    log.error('sync error:', error);
  }
}
