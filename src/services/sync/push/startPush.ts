// Starts a push of the whole queue. Pushes of one database connection run one after another; one that hangs stops
// holding up the next after the hard limit of a run.

import { SYNC_HARD_TIMEOUT_MS, WATCHDOG_LATE_GRACE_MS } from '../../../config/constants';
import { databaseService } from '../../../database/databaseService';
import { logger } from '../../../ground/logger/logger';
import { BREADCRUMB_ONLY } from '../../../ground/logger/logRecord';
import { SyncCancelledError } from '../../../shared/calls/SyncCancelledError';
import { settleWithin } from '../../../shared/time/waiting';
import { type PushRun, trackPushRun, wakePushWaiters } from './order/pushRuns';
import { pushLocalChanges } from './pushLocalChanges';
import type { PushOutcome } from './pushTypes';
import { beginSyncActivity } from './syncActivity';

/**
 * Each call queues a turn on a module-wide promise chain, waits for the turn before it, and only
 * then lets `pushLocalChanges` work. A turn ends in a `finally`, so a failed or cancelled push
 * still frees the next. A changed connection generation starts a fresh chain that doesn't wait for
 * the old one.
 */
const log = logger.child('Sync');
const everythingPushedListeners = new Set<() => void>();
let chain: { generation: number | null; tail: Promise<void> } = { generation: null, tail: Promise.resolve() };

/** Rejects on cancellation, when the credential slot holds another identity, and when sign-in is needed. */
export async function startPush(signal: AbortSignal): Promise<PushOutcome> {
  const endActivity = beginSyncActivity();
  const run: PushRun = { startedAt: Date.now(), owes: null };
  const forgetRun = trackPushRun(run);
  try {
    const outcome = await runSerialisedPush(signal, run);
    const { total, parked, pushed } = outcome;
    // With 5 changes, 2 parked and 3 pushed, nothing is left and the listeners run; with 2 pushed,
    // 1 is left and they don't. An empty queue counts as everything pushed.
    if (total - parked - pushed <= 0) for (const listener of everythingPushedListeners) listener();
    return outcome;
  } finally {
    endActivity();
    forgetRun();
  }
}

/** Called after each push that left nothing behind but parked changes. Gives the function that ends it. */
export function onEverythingPushed(listener: () => void): () => void {
  everythingPushedListeners.add(listener);
  return () => {
    everythingPushedListeners.delete(listener);
  };
}

async function runSerialisedPush(signal: AbortSignal, run: PushRun): Promise<PushOutcome> {
  const generation = databaseService.connectionGeneration;
  if (chain.generation !== generation) chain = { generation, tail: Promise.resolve() };
  const previous = chain.tail;
  let finish: () => void = () => undefined;
  const finished = new Promise<void>((resolve) => {
    finish = resolve;
  });
  // Set before the first await, so that a call made meanwhile queues behind this one. A push
  // cancelled while waiting finishes at once, but its tail still waits for `previous`, so the next
  // can't overtake a running push.
  chain.tail = previous.then(() => endOfTurn(finished));
  try {
    await waitUnlessAborted(previous, signal);
    // Restarts the clock, so that time spent waiting for the turn doesn't count as part of the
    // run.
    run.startedAt = Date.now();
    run.owes = 'everything';
    wakePushWaiters();
    return await pushLocalChanges(signal, run.startedAt, generation, run);
  } finally {
    finish();
  }
}

async function endOfTurn(finished: Promise<void>): Promise<void> {
  const startedAt = Date.now();
  let isFinished = false;
  void finished.then(() => {
    isFinished = true;
  });
  await settleWithin(finished, SYNC_HARD_TIMEOUT_MS);
  if (isFinished) return;
  const elapsedMs = Date.now() - startedAt;
  // A timer can't fire while the app is suspended. If the limit were 100 s and the grace 10 s,
  // waking after 400 s gives an excess of 300 s, which is logged as suspension.
  const excessMs = elapsedMs - SYNC_HARD_TIMEOUT_MS;
  const wasSuspended = excessMs > WATCHDOG_LATE_GRACE_MS;
  const suspension = wasSuspended ? ` (incl. ~${seconds(excessMs)}s of app suspension)` : '';
  log.warn(
    `[sync] a push has not settled after ${seconds(elapsedMs)}s — later pushes start without waiting for it${suspension}`,
    wasSuspended ? BREADCRUMB_ONLY : {},
  );
}

const seconds = (ms: number): number => Math.round(ms / 1000);

/**
 * Aborting ends only this wait, not `promise`, which must not reject: a rejection wouldn't reach
 * the caller.
 */
function waitUnlessAborted(promise: Promise<void>, signal: AbortSignal): Promise<void> {
  return new Promise((resolve, reject) => {
    const cancel = () => reject(new SyncCancelledError());
    if (signal.aborted) {
      cancel();
      return;
    }
    signal.addEventListener('abort', cancel, { once: true });
    void promise.then(() => {
      signal.removeEventListener('abort', cancel);
      resolve();
    });
  });
}
