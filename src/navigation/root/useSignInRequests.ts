// Requests that the server no longer accepts lead to the sign-in, which takes the place of all screens. Whoever is typing there
// saves first: without a connection the work would go on, too. So it does where no server answers, as nobody can sign in there.
import { useEffect } from 'react';
import { hasUnsavedWork } from '../../ground/platform/unsavedForms';
import { apiEvents } from '../../services/http/apiEvents';
import { probeReachable } from '../../services/http/probeReachable';
import { useAuthStore } from '../../stores/auth/useAuthStore';
import { afterUnsavedWork } from './afterUnsavedWork';

export function useSignInRequests(): void {
  useEffect(() => {
    let endWait = () => {};
    /** Every request that follows is refused, too. */
    const onRefused = () => {
      endWait();
      endWait = afterUnsavedWork(async () => {
        if (!(await probeReachable())) return;
        if (hasUnsavedWork()) onRefused();
        else useAuthStore.getState().requireReauthentication();
      });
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
