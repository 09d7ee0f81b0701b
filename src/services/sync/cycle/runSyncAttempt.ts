// One attempt: push, pull, save how far the pull came, push once more what was queued meanwhile, and give the verdict.

import { databaseService } from '../../../database/databaseService';
import { logger } from '../../../ground/logger/logger';
import { runChildSpan } from '../../../ground/reporting/tracing';
import { SyncCancelledError } from '../../../shared/calls/SyncCancelledError';
import { SlotIdentityMismatchError } from '../../auth/identity/identityErrors';
import { authFailureLogTags } from '../../http/requestErrors';
import { lastPullPhase } from '../pull/lastPullPhase';
import { readGlobalWatermark, saveGlobalWatermark } from '../pull/requests/globalWatermark';
import { runPullPhase } from '../pull/runPullPhase';
import type { PushOutcome } from '../push/pushTypes';
import { startPush } from '../push/startPush';
import { throwIfSyncCancelled } from '../status/cancellation';
import { syncParts } from '../syncParts';
import { noteCompletedPull } from './pullCounters';
import {
  claimOutageReport,
  forgetPushOutage,
  notePushOutage,
  TRANSIENT_PUSH_ESCALATION_MS,
} from './pushOutage';
import type { OwedPush } from './runOwedWork';
import type { SyncCycleContext } from './SyncCycleContext';
import { emitSyncPhase } from './syncPhases';

type Span = Parameters<typeof runChildSpan>[0];

const log = logger.child('Sync');

/** Rejects when the pull fails, on cancellation, and when the credentials turn out to be somebody else's. */
export async function runSyncAttempt(
  context: SyncCycleContext,
  earlierPush: OwedPush,
  span: Span,
): Promise<void> {
  // The order matters: the queue goes out before the server's rows come in, the watermark is saved
  // inside the pull step, and the queue is counted again only after the pulled session data has
  // been settled. A second push replaces the first one's outcome for the verdict; without one the
  // first outcome stands.
  const { signal } = context;
  const push = await pushQueue(context, earlierPush, span);
  throwIfSyncCancelled(signal);
  await pullChanges(signal, span);
  await syncParts.settlePulledSessionData();
  throwIfSyncCancelled(signal);
  const lastPush = (await hasNewChanges(push)) ? await pushNewChanges(signal) : push;
  giveVerdict(context, lastPush);
}

/** Null when the push failed. */
async function pushQueue(
  context: SyncCycleContext,
  earlierPush: OwedPush,
  span: Span,
): Promise<PushOutcome | null> {
  // An owed push that failed is not tried again in this attempt. The null lets the pull go ahead
  // and still makes the verdict an error.
  if (earlierPush === 'failed') return null;
  const { signal } = context;
  if (earlierPush === null) emitSyncPhase('pushing');
  try {
    const outcome =
      earlierPush ?? (await runChildSpan(span, 'sync.push', 'sync.push', () => startPush(signal)));
    // An aborted push may have stopped anywhere, so its outcome can't tell whether the server
    // failed to answer.
    context.pushLeftOutage = signal.aborted ? null : outcome.transientOnlySince !== undefined;
    return outcome;
  } catch (error) {
    // These two must end the attempt, since a pull would run for a cancelled cycle or with
    // somebody else's credentials. Any other push failure becomes null, and the pull still runs.
    if (error instanceof SyncCancelledError || error instanceof SlotIdentityMismatchError) throw error;
    log.warn('push failed, continuing with pull:', error, ...authFailureLogTags(error));
    return null;
  }
}

async function pullChanges(signal: AbortSignal, span: Span): Promise<void> {
  emitSyncPhase('pulling');
  // Without a stored watermark the pull fetches everything.
  const since = readGlobalWatermark();
  log.note(`[sync] pulling changes since: ${since ?? '(full pull)'}`);
  const watermark = await runChildSpan(span, 'sync.pull', 'sync.pull', async (pullSpan) => {
    const reached = await runPullPhase(since, signal, pullSpan);
    const { timings } = lastPullPhase;
    if (timings) {
      pullSpan?.setAttributes({
        'sync.tables_ms': timings.tablesMs,
        'sync.reconcile_ms': timings.reconcileMs,
        'sync.record_count': timings.recordCount,
      });
    }
    return reached;
  });
  // The flag was cleared before this attempt, so it speaks of this pull alone. The pull is counted
  // before the check for cancellation, because its rows have come in either way.
  if (!lastPullPhase.isIncomplete) noteCompletedPull();
  // The account may be another one by now, and the watermark is stored for the open one.
  throwIfSyncCancelled(signal);
  // With no new watermark the old one stays, and the next pull starts again from the same point.
  if (watermark === null) return;
  log.note(`[sync] saving delta token (client-clock watermark): ${watermark}`);
  await saveGlobalWatermark(watermark);
}

/** Whether the queue has grown since a push that did all it could. */
async function hasNewChanges(push: PushOutcome | null): Promise<boolean> {
  // Changes that the first push left behind would make the count below look like new work. With 10
  // in total and 2 parked, 8 pushed passes and 7 does not. Parked changes are taken to be still in
  // the queue, so after that push a count of 3 means one new change.
  if (!push || push.pushed < push.total - push.parked) return false;
  try {
    return (await databaseService.getPendingChangeCount()) > push.parked;
  } catch (error) {
    // The pull is already saved by now, so a failed count doesn't spoil the attempt; the verdict
    // then rests on the first push.
    log.warn('pending-change count failed, assuming no new work:', error);
    return false;
  }
}

async function pushNewChanges(signal: AbortSignal): Promise<PushOutcome | null> {
  throwIfSyncCancelled(signal);
  emitSyncPhase('pushing');
  try {
    return await startPush(signal);
  } catch (error) {
    // As in `pushQueue`, except that the pull is over: null here only turns the verdict into an
    // error.
    if (error instanceof SyncCancelledError || error instanceof SlotIdentityMismatchError) throw error;
    log.warn('final push failed:', error, ...authFailureLogTags(error));
    return null;
  }
}

// --- Verdict ------------------------------------------------------------------------------------

function giveVerdict(context: SyncCycleContext, push: PushOutcome | null): void {
  const { isIncomplete } = lastPullPhase;
  // Of 10 changes with 2 parked and 5 pushed, 3 are stranded. A failed push has no numbers and
  // gives 0, which is why the verdict below also asks for `!push`.
  const stranded = push ? push.total - push.parked - push.pushed : 0;
  // The lenient ending needs a complete pull and stranded changes that merely got no answer. Every
  // other ending forgets the outage, so that a later one is timed and reported afresh.
  const unansweredSince = stranded > 0 && !isIncomplete ? push?.transientOnlySince : undefined;
  context.endedTransientOnly = unansweredSince !== undefined;
  if (unansweredSince === undefined) forgetPushOutage();
  const outageMs = unansweredSince === undefined ? null : notePushOutage(unansweredSince);

  // An outage of 3 h 59 min still ends as "pendingRetry"; from exactly 4 h on it falls through to
  // the error branch.
  if (outageMs !== null && outageMs < TRANSIENT_PUSH_ESCALATION_MS) {
    log.note(`[sync] ${stranded} change(s) still queued — their pushes got no answer; retrying next cycle`);
    emitSyncPhase('pendingRetry');
  } else if (stranded > 0 || !push || isIncomplete) {
    reportUnfinished(stranded, push === null, outageMs);
    emitSyncPhase('error');
  } else {
    emitSyncPhase('done');
  }
}

function reportUnfinished(stranded: number, hasPushFailed: boolean, outageMs: number | null): void {
  const { isIncomplete, wasCutBySuspension } = lastPullPhase;
  const message =
    `[sync] reporting sync error — ${stranded} change(s) could not be pushed` +
    (hasPushFailed ? ', push failed outright' : '') +
    (isIncomplete ? ', the pull cycle did not complete' : '');
  // A push that failed outright or a pull that broke off is a warning each time. A pull cut by
  // suspension, or changes that are merely stranded, get a note.
  if (hasPushFailed || (isIncomplete && !wasCutBySuspension)) {
    log.warn(message);
    return;
  }
  log.note(message);
  // A duration that gets this far has reached the limit, as `giveVerdict` deals with shorter ones
  // itself. The claim comes last in the condition because asking for it uses it up: later cycles
  // of the same outage only write the note above.
  if (outageMs !== null && claimOutageReport()) {
    log.warn('[sync] push outage outlasted TRANSIENT_PUSH_ESCALATION_MS — queued changes still unsent', {
      stranded,
      outageMinutes: Math.round(outageMs / 60_000),
    });
  }
}
