import { useEffect, useRef } from 'react';
import { getAppDataWriteEpoch } from '../../database/base/appDataWriteEpoch';
import { useEventCallback } from './useEventCallback';
import { useInFront } from './useInFront';
import { useOnSyncLanded } from './useOnSyncLanded';

/**
 * Reads a screen's data again when they may have changed underneath it: after a sync, with a new day, and when the screen comes
 * back to the front and anything was written meanwhile, by another tab for instance. The first reading is the caller's.
 */
export function useFollowStoredData(read: () => void, enabled = true): void {
  const isInFront = useInFront();
  const lastSeen = useRef(getAppDataWriteEpoch());
  const readNow = useEventCallback(() => {
    lastSeen.current = getAppDataWriteEpoch();
    read();
  });
  useOnSyncLanded(readNow, enabled && isInFront);
  useEffect(() => {
    if (!isInFront) lastSeen.current = getAppDataWriteEpoch();
    else if (enabled && lastSeen.current !== getAppDataWriteEpoch()) readNow();
  }, [enabled, isInFront, readNow]);
}
