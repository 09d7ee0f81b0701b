// What the steps of a sign-in with the identity provider share: who signed in, and how the sign-in is refused.

import { logger } from '../../../ground/logger/logger';
import type { SessionCredentials } from '../../../services/auth/credentials/SessionCredentials';
import { auth0Service } from '../../../services/auth/provider/auth0Service';
import type { AuthState, AuthStore } from '../AuthState';

export interface ProviderSignIn {
  store: AuthStore;
  credentials: SessionCredentials;
  signUp: boolean;
}

const log = logger.child('AuthStore');

/** A refused session must not stay: the next start would sign this person in. Never rejects. */
export async function clearSlot(why: string): Promise<void> {
  try {
    await auth0Service.clearCredentials();
  } catch (error) {
    log.warn(`loginWithAuth0: clearCredentials after ${why} failed`, error);
  }
}

/** Ends the sign-in on the sign-in screen. */
export function endSignIn(store: AuthStore, patch: Partial<AuthState>): void {
  store.setState({ isLoading: false, authenticating: false, discoveringEnvs: false, ...patch });
}
