// Requests that the server no longer accepts lead to the sign-in, which takes the place of all screens. Whoever is typing there
// saves first: without a connection the work would go on, too. So it does where no server answers, as nobody can sign in there.
import type { AxiosError } from 'axios';
import { useEffect } from 'react';
import { hasUnsavedWork } from '../../ground/platform/unsavedForms';
import { fetchBlockedVersions } from '../../services/desktopUpdate/AppVersionGate';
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
        if (!(await probeReachable()) || (await isGatewayRefusing())) return;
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

/** The list of blocked versions takes no credentials: who asks for some isn't the server, and the sign-in wouldn't help. */
async function isGatewayRefusing(): Promise<boolean> {
  try {
    await fetchBlockedVersions();
    return false;
  } catch (error) {
    const status = (error as AxiosError).response?.status;
    return status === 401 || status === 403;
  }
}
