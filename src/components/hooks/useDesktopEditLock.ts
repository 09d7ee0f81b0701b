import { useEffect, useId } from 'react';
import { useDesktopEditLockStore } from '../../ground/platform/useDesktopEditLockStore';

/** Holds the desktop edit lock while `active`: the user is editing and should not be taken away from it. */
export function useDesktopEditLock(active: boolean): void {
  const holder = useId();
  useEffect(() => {
    if (!active) return undefined;
    const { lock, unlock } = useDesktopEditLockStore.getState();
    lock(holder);
    return () => unlock(holder);
  }, [active, holder]);
}
