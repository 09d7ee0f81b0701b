// Up to three attempts to push the queue and then pull the server's changes. A push that fails doesn't keep the pull
// from running; a pull that can't succeed ends the cycle at once.

import { SYNC_MAX_RETRIES, SYNC_RETRY_DELAY_MS } from '../../../config/constants';
import { errorText, toLoggableError } from '../../../ground/logger/errorMessage';
import { logger } from '../../../ground/logger/logger';
import { runChildSpan } from '../../../ground/reporting/tracing';
import { SyncCancelledError } from '../../../shared/calls/SyncCancelledError';
import { abortableSleep } from '../../../shared/time/waiting';
import { SlotIdentityMismatchError } from '../../auth/identity/identityErrors';
import { pullRefusalOf } from '../../http/requestErrors';
import { clearPullPhaseFlags, lastPullPhase } from '../pull/lastPullPhase';
import { classifyPullRefusal } from '../pull/requests/classifyPullRefusal';
import { resetPushFailures } from '../push/refusals/pushFailures';
import { throwIfSyncCancelled } from '../status/cancellation';
import { isNotAuthenticated } from '../status/failureKinds';
import { recordPullRefusal } from './pullRefusal';
import { refuseForeignSlot } from './refuseForeignSlot';
import type { OwedPush } from './runOwedWork';
import { runSyncAttempt } from './runSyncAttempt';
import type { SyncCycleContext } from './SyncCycleContext';
import { emitSyncPhase } from './syncPhases';
import { getSyncTraceSpan } from './syncTraceSpan';

const log = logger.child('Sync');

export async function runSyncAttempts(context: SyncCycleContext, owedPush: OwedPush): Promise<void> {
  const { signal } = context;
  lastPullPhase.timings = null;
  // The loop has no condition of its own: it ends by the return after an attempt or by a throw.
  for (let attempt = 1; ; attempt++) {
    throwIfSyncCancelled(signal);
    // The verdict reads these flags, so what an earlier attempt left in them must not count
    // against this one.
    clearPullPhaseFlags();
    // What an owed push just did is the first attempt's push.
    const earlierPush = attempt === 1 ? owedPush : null;
    // The failures recorded by an owed push belong to the first attempt and are kept; an attempt
    // that pushes for itself starts with an empty list.
    if (earlierPush === null) resetPushFailures();
    try {
      await runChildSpan(getSyncTraceSpan(), `sync.attempt ${attempt}`, 'sync.attempt', (span) =>
        runSyncAttempt(context, earlierPush, span),
      );
      // An attempt that returns is final even if its verdict was "error" or "pendingRetry"; only
      // one that throws is repeated.
      return;
    } catch (thrown) {
      const error = toLoggableError(thrown);
      await endCycleOnFinalFailure(error, context);
      log.note(`[sync] attempt ${attempt}/${SYNC_MAX_RETRIES} failed: ${errorText(error)}`, error);
      // The constant counts attempts, not repeats after the first: with 3, the first two failures
      // wait and go round again, and the third is thrown.
      if (attempt >= SYNC_MAX_RETRIES) {
        emitSyncPhase('error');
        throw error;
      }
      emitSyncPhase('idle');
      // The wait takes the signal, so that a cancelled cycle need not sit out the delay.
      await abortableSleep(SYNC_RETRY_DELAY_MS, signal);
    }
  }
}

/** Throws unless another attempt makes sense. */
async function endCycleOnFinalFailure(error: Error, context: SyncCycleContext): Promise<void> {
  const { accountKey, signal, slot } = context;
  // Cancellation is checked first, and on the signal too, because an abort can surface as some
  // other error. It leaves without emitting a phase, so a closed account is not shown as a failed
  // sync.
  if (error instanceof SyncCancelledError) throw error;
  throwIfSyncCancelled(signal);
  if (error instanceof SlotIdentityMismatchError) {
    refuseForeignSlot(error, 'aborting');
    throw error;
  }
  if (isNotAuthenticated(error)) {
    log.note(`[sync] aborting — not authenticated: ${errorText(error)}`);
    emitSyncPhase('error');
    throw error;
  }
  const serverRefusal = pullRefusalOf(error);
  if (serverRefusal) {
    const { refusal, email, linkSent } = await classifyPullRefusal(serverRefusal, accountKey, signal, slot);
    // Classifying takes time, and the account may have closed meanwhile; its refusal must not be
    // recorded for the screens of the next one.
    throwIfSyncCancelled(signal);
    recordPullRefusal(refusal, email, linkSent);
    emitSyncPhase('error');
    throw error;
  }
}
