// Busy holds bound to a component: an unattended update install waits while one is held.
import { useEffect } from 'react';
import { acquireBusyHold } from '../../database/base/busyHolds';

export function useBusyHold(active: boolean): void {
  useEffect(() => (active ? acquireBusyHold() : undefined), [active]);
}

/** The same for at most `durationMs`, for work that may never report its end. */
export function useTimedBusyHold(active: boolean, durationMs: number): void {
  useEffect(() => {
    if (!active) return undefined;
    const release = acquireBusyHold();
    const timer = setTimeout(release, durationMs);
    return () => {
      clearTimeout(timer);
      release();
    };
  }, [active, durationMs]);
}
