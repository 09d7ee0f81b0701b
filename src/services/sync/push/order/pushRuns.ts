// The pushes that run or wait for their turn, and which rows each still owes. A push of chosen rows waits for a running
// one only while that owes one of its rows.

import { SYNC_HARD_TIMEOUT_MS } from '../../../../config/constants';
import { SyncCancelledError } from '../../../../shared/calls/SyncCancelledError';

export interface PushRun {
  startedAt: number;
  /**
   * Null before its turn; "everything" while it reads the queue; then gives the keys of the rows that it hasn't sent yet,
   * which a long push need not list for nobody.
   */
  owes: null | 'everything' | (() => ReadonlySet<string>);
}

const runs = new Set<PushRun>();
const waiters = new Set<() => void>();

/** Gives the function that forgets the run. */
export function trackPushRun(run: PushRun): () => void {
  runs.add(run);
  return () => {
    runs.delete(run);
    wakePushWaiters();
  };
}

/** To be called whenever a run changes. */
export function wakePushWaiters(): void {
  for (const wake of [...waiters]) wake();
}

/** Ends once no running push owes one of the rows; the keys are read when they first matter. */
export async function waitForOwingPushes(
  readKeys: () => Promise<ReadonlySet<string>>,
  signal: AbortSignal,
): Promise<void> {
  let keys: ReadonlySet<string> | null = null;
  for (;;) {
    if (signal.aborted) throw new SyncCancelledError();
    const owing = owingRuns();
    if (owing.length === 0) return;
    if (!owing.every(({ owes }) => owes === 'everything')) {
      if (!keys) {
        keys = await readKeys();
        continue;
      }
      const wanted = [...keys];
      const awaited = owing.filter(({ owes }) => {
        if (typeof owes !== 'function') return true;
        const owed = owes();
        return wanted.some((key) => owed.has(key));
      });
      if (awaited.length === 0) return;
      await nextChange(awaited, signal);
    } else {
      await nextChange(owing, signal);
    }
  }
}

const owingRuns = (): PushRun[] =>
  [...runs].filter(({ owes, startedAt }) => owes !== null && Date.now() - startedAt < SYNC_HARD_TIMEOUT_MS);

/** Ends when any run changes, when the oldest of these is given up, or on abort. */
function nextChange(awaited: readonly PushRun[], signal: AbortSignal): Promise<void> {
  const deadline = Math.min(...awaited.map(({ startedAt }) => startedAt)) + SYNC_HARD_TIMEOUT_MS;
  return new Promise((resolve) => {
    const end = () => {
      clearTimeout(timer);
      waiters.delete(end);
      signal.removeEventListener('abort', end);
      resolve();
    };
    const timer = setTimeout(end, Math.max(0, deadline - Date.now()));
    waiters.add(end);
    signal.addEventListener('abort', end, { once: true });
  });
}
