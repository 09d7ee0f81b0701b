// Tells data screens that a sync may have changed what they show: at most twice a second, and never less than once
// after the last change.

import { syncService } from './syncService';

const QUIET_PERIOD_MS = 500;

/** Gives the function that ends the subscription. */
export function onSyncLanded(callback: () => void): () => void {
  let previous = syncService.getStatus();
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

  const unsubscribe = syncService.onStatusChange((status) => {
    const hasChanged = status !== previous;
    previous = status;
    const isUnfinished = status === 'error' || status === 'pendingRetry';
    const hasLanded = status === 'completed' || (isUnfinished && syncService.getLastPullRecordCount() > 0);
    if (!hasChanged || !hasLanded) return;
    if (quietTimer === null) call();
    else isCallOwed = true;
  });

  return () => {
    unsubscribe();
    if (quietTimer !== null) clearTimeout(quietTimer);
    isCallOwed = false;
  };
}
