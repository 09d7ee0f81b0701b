import { useEffect, useId } from 'react';
import { useDesktopEditLockStore } from '../../ground/platform/useDesktopEditLockStore';
import { useInFront } from './useInFront';

/**
 * Holds the desktop edit lock while `active`: the user is editing and should not be taken away from it. A hidden screen
 * holds nothing: nobody could get back to it to end the edit.
 */
export function useDesktopEditLock(active: boolean): void {
  const holder = useId();
  const isHeld = useInFront() && active;
  useEffect(() => {
    if (!isHeld) return undefined;
    const { lock, unlock } = useDesktopEditLockStore.getState();
    lock(holder);
    return () => unlock(holder);
  }, [isHeld, holder]);
}
