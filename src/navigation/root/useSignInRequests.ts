// Requests that the server no longer accepts lead to the sign-in, which takes the place of all screens. Whoever is typing there
// saves first: without a connection the work would go on, too.
import { useEffect } from 'react';
import { apiEvents } from '../../services/http/apiEvents';
import { useAuthStore } from '../../stores/auth/useAuthStore';
import { afterUnsavedWork } from './afterUnsavedWork';

export function useSignInRequests(): void {
  useEffect(() => {
    let endWait = () => {};
    /** Every request that follows is refused, too. */
    const onRefused = () => {
      endWait();
      endWait = afterUnsavedWork(() => useAuthStore.getState().requireReauthentication());
    };
    apiEvents.on('unauthorized', onRefused);
    apiEvents.on('reauthRequired', onRefused);
    return () => {
      apiEvents.off('unauthorized', onRefused);
      apiEvents.off('reauthRequired', onRefused);
      endWait();
    };
  }, []);
}
