// Requests that the server no longer accepts lead to the sign-in, which takes the place of all screens. Whoever is typing there
// saves first: without a connection the work would go on, too.
import { useEffect } from 'react';
import { ask } from '../../ground/platform/ask';
import { hasUnsavedWork } from '../../ground/platform/unsavedForms';
import { apiEvents } from '../../services/http/apiEvents';
import { steadyNow } from '../../shared/time/steadyClock';
import { useAuthStore } from '../../stores/auth/useAuthStore';
import { afterUnsavedWork } from './afterUnsavedWork';

/** The form may lie forgotten in another tab, and until the sign-in nothing reaches the server. */
const ASK_AGAIN_MS = 15 * 60_000;

export function useSignInRequests(): void {
  useEffect(() => {
    let endWait: (() => void) | null = null;
    let nextQuestionAt = 0;
    const signIn = () => {
      endWait?.();
      endWait = null;
      nextQuestionAt = 0;
      useAuthStore.getState().requireReauthentication();
    };
    const askOnce = async () => {
      if (steadyNow() < nextQuestionAt) return;
      nextQuestionAt = Number.POSITIVE_INFINITY;
      const isWanted = await askToSignIn();
      if (!endWait) return;
      nextQuestionAt = steadyNow() + ASK_AGAIN_MS;
      if (isWanted) signIn();
    };
    /** Every request that follows is refused, too. */
    const onRefused = () => {
      if (!useAuthStore.getState().isAuthenticated) return;
      if (!hasUnsavedWork()) {
        signIn();
        return;
      }
      endWait ??= afterUnsavedWork(signIn);
      void askOnce();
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

const askToSignIn = () =>
  ask(
    'Sign in again?',
    'Your session needs to be renewed. Save your changes first: those that are not saved will be lost when you sign in.',
    [
      { text: 'Not Now', style: 'cancel', answer: false },
      { text: 'Sign In', style: 'destructive', answer: true },
    ],
  );
