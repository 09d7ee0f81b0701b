import { useEffect, useRef } from 'react';
import { onSyncLanded } from '../../services/sync/onSyncLanded';
import { useEventCallback } from './useEventCallback';
import { useInFront } from './useInFront';

/** Runs the latest `callback` after each sync that may have changed local data; for a hidden screen once it is back. */
export function useOnSyncLanded(callback: () => void, enabled = true): void {
  const isInFront = useInFront();
  const isOwed = useRef(false);
  const call = useEventCallback(() => {
    isOwed.current = !isInFront;
    if (isInFront) callback();
  });
  useEffect(() => (enabled ? onSyncLanded(call) : undefined), [enabled, call]);
  useEffect(() => {
    if (isInFront && enabled && isOwed.current) call();
  }, [isInFront, enabled, call]);
}
