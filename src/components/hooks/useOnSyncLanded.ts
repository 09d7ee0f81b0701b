import { useEffect } from 'react';
import { onSyncLanded } from '../../services/sync/onSyncLanded';
import { useEventCallback } from './useEventCallback';

/** Runs the latest `callback` after each sync that may have changed local data. */
export function useOnSyncLanded(callback: () => void, enabled = true): void {
  const onLanded = useEventCallback(callback);
  useEffect(() => (enabled ? onSyncLanded(onLanded) : undefined), [enabled, onLanded]);
}
