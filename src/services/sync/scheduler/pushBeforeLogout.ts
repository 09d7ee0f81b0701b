// The last push before an account closes. Fails while anything is left on the device, or when that can't be told.

import { isE2eSyncDisabled } from '../../../config/e2eMode';
import { toError } from '../../../ground/logger/errorMessage';
import { logger } from '../../../ground/logger/logger';
import { BREADCRUMB_ONLY } from '../../../ground/logger/logRecord';
import { SyncCancelledError } from '../../../shared/calls/SyncCancelledError';
import { settleWithin } from '../../../shared/time/waiting';
import { authFailureLogTags } from '../../http/requestErrors';
import { drainSyncConflictUploads } from '../conflictReports/syncConflictUploads';
import { countUnsyncedWork } from '../countUnsyncedWork';
import { loadSyncEngine } from '../loadSyncEngine';
import { retryHeldChangesNow } from '../push/order/pushLanes';
import { countOwedNoteVersions } from '../push/signatures/sessionNoteVersionQueue';
import { cancelInFlightSync } from '../status/cancellation';
import { syncParts } from '../syncParts';
import type { SchedulerState } from './SchedulerState';

const CANCEL_WAIT_MS = 5_000;
/**
 * Comes two seconds before the backstop, which gives an aborted push time to unwind.
 */
const PUSH_ABORT_MS = 8_000;
/** For a push that doesn't heed its abort. */
const PUSH_BACKSTOP_MS = 10_000;
const DRAIN_WAIT_MS = 8_000;

const log = logger.child('SyncService');

/** No sync and no push starts afterwards, whatever the outcome. */
export async function pushBeforeLogout(state: SchedulerState): Promise<void> {
  const { activeRun } = state.lock;
  if (activeRun) {
    log.info('cancelling in-flight sync before logout…');
    cancelInFlightSync();
    await settleWithin(activeRun, CANCEL_WAIT_MS);
  } else {
    // One that still prepares finds that its turn is over.
    state.lock.takeAway();
  }
  // Without syncing there is nothing to push or count, so the logout goes on and the scheduler
  // stays paused.
  if (isE2eSyncDisabled()) {
    state.isPaused = true;
    return;
  }
  state.isPaused = false;
  // Emptied so that the error thrown at the end stems from this push and not from an earlier sync.
  state.lastError = null;
  await pushWithinLimit(state);
  state.isPaused = true;

  // What is left decides, not how the push went. A failed push that left 0 changes passes; one
  // that ended well but left 3 throws, with lastError if that is an Error, otherwise with a
  // message naming the 3.
  const count = await countWhatIsLeft(state);
  if (count === 0) return;
  log.note(`pre-logout push left ${count} unsynced change(s) — surfacing failure`);
  throw state.lastError instanceof Error
    ? state.lastError
    : new Error(`Pre-logout push failed: ${count} change(s) could not be synced.`);
}

/**
 * Doesn't reject when the push fails: the failure is logged and kept in lastError for the caller,
 * who counts what is left first.
 */
async function pushWithinLimit(state: SchedulerState): Promise<void> {
  const controller = new AbortController();
  const timer = setTimeout(() => {
    log.note('pre-logout push exceeded 8s — aborting so it stops before DB teardown');
    controller.abort();
  }, PUSH_ABORT_MS);
  const push = pushEverything(controller.signal).catch((error: unknown) => {
    // An error already noted during this push stays, as the earlier one is nearer to the cause.
    state.lastError ??= error;
    const tags = error instanceof SyncCancelledError ? [BREADCRUMB_ONLY] : authFailureLogTags(error);
    log.warn('pre-logout push failed, continuing logout', error, ...tags);
  });
  await settleWithin(push, PUSH_BACKSTOP_MS);
  clearTimeout(timer);
  // Whatever still holds the signal finds it aborted, also when the push ended before the 8
  // seconds.
  controller.abort();
}

/** A push has the server keep a few signed notes at most, and what was changed in the others' sessions stays behind. */
async function pushEverything(signal: AbortSignal): Promise<void> {
  const { startPush } = await loadSyncEngine();
  let owed = await countOwedNoteVersions();
  for (;;) {
    retryHeldChangesNow();
    await startPush(signal);
    // Another round needs the count to have fallen. With 5 owed, then 3, then 3 again, the second
    // round is the last. With 0 owed at first, a single push is made and nothing is counted again.
    const left = owed && (await countOwedNoteVersions());
    if (left === 0 || left >= owed) return;
    owed = left;
  }
}

/**
 * Drains the uploads first and then counts. Any failure on the way throws, so an unknown count is
 * not taken for 0.
 */
async function countWhatIsLeft({ lastError }: SchedulerState): Promise<number> {
  try {
    const drains = Promise.all([syncParts.drainSignatureUploads(), drainSyncConflictUploads()]);
    let failure: unknown;
    await settleWithin(
      drains.catch((error: unknown) => {
        // Must be truthy, or a rejection without a reason would slip past the check below.
        failure = error ?? new Error('draining the uploads failed');
      }),
      DRAIN_WAIT_MS,
    );
    if (failure) throw failure;
    return await countUnsyncedWork();
  } catch (error) {
    log.warn('pre-logout: pending-change recount failed — failing closed', error);
    // The push's own error goes before that of the recount.
    if (lastError instanceof Error) throw lastError;
    throw error === undefined ? new Error('Pre-logout push verification failed.') : toError(error);
  }
}
