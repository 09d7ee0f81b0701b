import { useEffect, useRef } from 'react';
import { getWriteCount } from '../../database/base/appDataWriteEpoch';
import { onSyncLanded } from '../../services/sync/onSyncLanded';
import { useEventCallback } from './useEventCallback';
import { useInFront } from './useInFront';
import { useOnNewDay } from './useToday';

const NOTHING_SEEN = -1;

/**
 * Reads again with the latest `read` after a sync when anything was written to the database since the last time, or when what
 * was read then is no answer; also when another day has begun, as care teams, authorizations and sessions have their days. For
 * a hidden screen once it is back. The first reading is the caller's.
 */
export function useOnSyncLanded(read: () => void, enabled = true, hasFailed = false): void {
  const isInFront = useInFront();
  const isOwed = useRef(false);
  const lastSeen = useRef(getWriteCount());
  const call = useEventCallback(() => {
    const written = getWriteCount();
    if (written === lastSeen.current && !hasFailed) return;
    isOwed.current = !isInFront || !enabled;
    if (isOwed.current) return;
    lastSeen.current = written;
    read();
  });
  useEffect(() => (enabled ? onSyncLanded(call) : undefined), [enabled, call]);
  useOnNewDay(() => {
    lastSeen.current = NOTHING_SEEN;
    call();
  });
  useEffect(() => {
    if (isInFront && enabled && isOwed.current) call();
  }, [isInFront, enabled, call]);
}
