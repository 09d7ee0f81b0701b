import { useEffect } from 'react';
import { useAuthStore } from '../../stores/auth/useAuthStore';
import { useEventCallback } from './useEventCallback';

/** Calls `callback` as the signed-in person goes, whichever way: the next one may stand at the window already. */
export function useOnSignedOut(callback: () => void): void {
  const onSignedOut = useEventCallback(callback);
  useEffect(
    () =>
      useAuthStore.subscribe((state, previous) => {
        if (previous.isAuthenticated && !state.isAuthenticated) onSignedOut();
      }),
    [onSignedOut],
  );
}
