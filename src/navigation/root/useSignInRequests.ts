// Requests that the server no longer accepts lead to the sign-in, which takes the place of all screens. Whoever is typing there
// saves first: without a connection the work would go on, too.
import { useEffect } from 'react';
import { confirmLeavePage } from '../../components/page/confirmLeavePage';
import { hasUnsavedWork } from '../../ground/platform/unsavedForms';
import { apiEvents } from '../../services/http/apiEvents';
import { useAuthStore } from '../../stores/auth/useAuthStore';
import { afterUnsavedWork } from './afterUnsavedWork';

const UNSAVED_TEXTS = {
  title: 'Sign in again?',
  message:
    'Your session needs to be renewed. Save your changes first: those that are not saved will be lost when you sign in.',
  stay: 'Not Now',
  discard: 'Sign In',
} as const;

export function useSignInRequests(): void {
  useEffect(() => {
    let endWait: (() => void) | null = null;
    const signIn = () => {
      endWait?.();
      endWait = null;
      useAuthStore.getState().requireReauthentication();
    };
    const onRefused = () => {
      // Every request that follows is refused, too.
      if (endWait || !useAuthStore.getState().isAuthenticated) return;
      if (!hasUnsavedWork()) {
        signIn();
        return;
      }
      endWait = afterUnsavedWork(signIn);
      confirmLeavePage(() => endWait && signIn(), UNSAVED_TEXTS);
    };
    apiEvents.on('unauthorized', onRefused);
    apiEvents.on('reauthRequired', onRefused);
    return () => {
      apiEvents.off('unauthorized', onRefused);
      apiEvents.off('reauthRequired', onRefused);
      endWait?.();
    };
  }, []);
}
