// Signing in, or up, with the identity provider. The store's loading state takes the screen away meanwhile; what follows
// the attempt runs all the same.
import { useRef, useState } from 'react';
import { Alert } from 'react-native';
import type { VerifyEmailTarget } from '../../../services/accounts/accountStores';
import { isVerifyEmailMessage, verifyEmailInstruction } from '../../../services/accounts/signIn/verifyEmail';
import { checkEmailTitle, verifyEmailTitle } from '../../../services/auth/identity/emailVerificationTexts';
import type { ProviderSignInOptions } from '../../../stores/auth/AuthState';
import { useAuthStore } from '../../../stores/auth/useAuthStore';

export interface ProviderSignIn {
  /** One attempt at a time. */
  readonly start: (options: ProviderSignInOptions) => Promise<void>;
  readonly isBusy: boolean;
  readonly wasAttempted: boolean;
}

/** `wantsBiometrics` says, as the user presses, whether a success should switch biometric sign-in on. */
export function useProviderSignIn(wantsBiometrics: boolean): ProviderSignIn {
  const isRunning = useRef(false);
  const [isBusy, setIsBusy] = useState(false);
  const [wasAttempted, setWasAttempted] = useState(false);

  const start = async (options: ProviderSignInOptions) => {
    if (isRunning.current) return;
    isRunning.current = true;
    setIsBusy(true);
    setWasAttempted(true);
    const { clearError, loginWithAuth0, enableBiometric } = useAuthStore.getState();
    clearError();
    let hasSucceeded = false;
    try {
      hasSucceeded = await loginWithAuth0(options);
    } finally {
      isRunning.current = false;
      setIsBusy(false);
    }
    alertSignInFailure(options.signUp === true);
    // Without it the user signs in as before.
    if (hasSucceeded && wantsBiometrics) await enableBiometric().catch(() => undefined);
  };
  return { start, isBusy, wasAttempted };
}

export function verifyEmailTitleFor({ justSignedUp }: VerifyEmailTarget): string {
  return justSignedUp ? checkEmailTitle : verifyEmailTitle;
}

function alertSignInFailure(wasSignUp: boolean): void {
  const { error, verifyEmailFor } = useAuthStore.getState();
  if (!error) return;
  if (verifyEmailFor && isVerifyEmailMessage(error, verifyEmailFor)) {
    Alert.alert(verifyEmailTitleFor(verifyEmailFor), verifyEmailInstruction(verifyEmailFor), [
      { text: 'OK' },
    ]);
  } else {
    Alert.alert(wasSignUp ? 'Sign Up Failed' : 'Sign In Failed', error, [{ text: 'OK' }]);
  }
}
