// The writes of collected data that are still on their way to the database. Loads, the end of a session, a lock and a
// closing window wait for them; closing the account does so through the command gate.
import { guardCurrentConnectionGeneration } from '../../../database/base/connectionGeneration';
import { isDatabaseGoneError } from '../../../database/base/openFailures';
import { databaseService } from '../../../database/databaseService';
import { getAccountKey } from '../../../ground/environment/environments';
import { isCommandAdmissionClosed, trackCommand } from '../../../ground/platform/commandGate';
import { createSerialQueue } from '../../../shared/calls/createSerialQueue';
import { sleep } from '../../../shared/time/waiting';

export const DATA_COLLECTION_WRITE_WAIT_MS = 5_000;
const REOPEN_TIMEOUT_MS = 60_000;
const RETRY_PAUSE_MS = 100;

const inFlight = new Set<Promise<unknown>>();
const inOrder = createSerialQueue();
let startedWrites = 0;

/** Gives the same write: its failure reaches the caller. */
export function trackDataCollectionWrite<T>(write: Promise<T>): Promise<T> {
  startedWrites += 1;
  inFlight.add(write);
  trackCommand(write);
  const forget = () => inFlight.delete(write);
  write.then(forget, forget);
  return write;
}

/**
 * Starts the write after all that were enqueued before it: what undoes a data point must find it stored. One that still
 * waits when its account closes fails: it must not land in the next account.
 */
export function enqueueDataCollectionWrite<T>(write: () => Promise<T>): Promise<T> {
  const assertSameConnection = guardCurrentConnectionGeneration();
  return trackDataCollectionWrite(
    inOrder(() => {
      assertSameConnection();
      return write();
    }),
  );
}

/**
 * When the database goes away under the work, it runs again once the same account is open again. For a read, or for a write
 * that may run twice.
 */
export async function againOnceReopened<T>(accountKey: string, work: () => Promise<T>): Promise<T> {
  const deadline = Date.now() + REOPEN_TIMEOUT_MS;
  for (;;) {
    try {
      return await work();
    } catch (error) {
      if (!isDatabaseGoneError(error) || !(await isOpenAgain(accountKey, deadline))) throw error;
    }
  }
}

async function isOpenAgain(accountKey: string, deadline: number): Promise<boolean> {
  // The lost connection may pass for an open one for a moment.
  do await sleep(RETRY_PAUSE_MS);
  while (isWorthWaiting(accountKey, deadline) && !databaseService.isReady());
  return isWorthWaiting(accountKey, deadline);
}

const isWorthWaiting = (accountKey: string, deadline: number): boolean =>
  Date.now() < deadline && getAccountKey() === accountKey && !isCommandAdmissionClosed();

/** Waits in rounds, as new writes may start meanwhile; no new round starts after a time. Never rejects. */
export async function awaitDataCollectionWrites(): Promise<void> {
  const lastRoundBefore = Date.now() + DATA_COLLECTION_WRITE_WAIT_MS;
  while (inFlight.size > 0 && Date.now() < lastRoundBefore) await Promise.allSettled(inFlight);
}

/** Rises with every write: a read during which it rose may have missed one. */
export function startedDataCollectionWrites(): number {
  return startedWrites;
}
