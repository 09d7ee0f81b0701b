// Tells data screens that a sync may have changed what they show: at most twice a second, and never less than once
// after the last change.

import { writtenRowCount } from './cycle/pullCounters';
import { ListenerList } from './scheduler/ListenerList';
import type { SyncStatus } from './scheduler/SyncStatus';
import { syncService } from './syncService';

const QUIET_PERIOD_MS = 500;
/** How a sync ends that brought only a part, and a download of history. */
const OTHER_ENDS: readonly SyncStatus[] = ['error', 'pendingRetry', 'idle'];

const writtenApart = new ListenerList<[]>();

/** For rows that follow what the server has decided apart from a sync: an automatic change of phase, or a refusal. */
export const tellOfWritesApart = (): void => writtenApart.call();

/** Gives the function that ends the subscription. */
export function onSyncLanded(callback: () => void): () => void {
  let previous = syncService.getStatus();
  let seenRows = writtenRowCount();
  let quietTimer: ReturnType<typeof setTimeout> | null = null;
  let isCallOwed = false;

  const call = () => {
    isCallOwed = false;
    quietTimer = setTimeout(() => {
      quietTimer = null;
      if (isCallOwed) call();
    }, QUIET_PERIOD_MS);
    // Where timers keep a process alive, this one must not.
    (quietTimer as { unref?: () => void }).unref?.();
    callback();
  };

  const land = () => {
    if (quietTimer === null) call();
    else isCallOwed = true;
  };

  const unfollowWrites = writtenApart.add(land);
  const unsubscribe = syncService.onStatusChange((status) => {
    const hasChanged = status !== previous;
    previous = status;
    const hasLanded =
      status === 'completed' || (OTHER_ENDS.includes(status) && writtenRowCount() !== seenRows);
    if (!hasChanged || !hasLanded) return;
    seenRows = writtenRowCount();
    land();
  });

  return () => {
    unsubscribe();
    unfollowWrites();
    if (quietTimer !== null) clearTimeout(quietTimer);
    isCallOwed = false;
  };
}
