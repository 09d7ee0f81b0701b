import { useEffect } from 'react';
import { useSessionsStore } from '../../stores/sessions/useSessionsStore';
import { useEventCallback } from './useEventCallback';

/**
 * Calls back when sessions may stand otherwise than before: something was done with one, on whichever screen, or the server's
 * verdict on it came. For lists that are not the calendar's own.
 */
export function useOnSessionsChanged(callback: () => void): void {
  const call = useEventCallback(callback);
  useEffect(
    () =>
      useSessionsStore.subscribe((now, before) => {
        const isSame =
          now.sessions === before.sessions &&
          now.inProgressSession === before.inProgressSession &&
          now.unlistedSessions === before.unlistedSessions;
        if (!isSame) call();
      }),
    [call],
  );
}
