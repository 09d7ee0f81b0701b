// What the steps of a sign-in with the identity provider share: who signed in, and how the person is admitted or refused.

import type { DiscoveredEnv } from '../../../config/environmentKeys';
import type { SessionCredentials } from '../../../services/auth/credentials/SessionCredentials';
import type { AuthState, AuthStore } from '../AuthState';

export interface ProviderSignIn {
  store: AuthStore;
  credentials: SessionCredentials;
  signUp: boolean;
}

/** The person may go on. */
export interface Admission {
  /** Only after the device was handed to somebody else: the new person's environments. */
  prefetchedEnvs?: readonly DiscoveredEnv[];
  /** For a sign-in that then leads nowhere. */
  undo?(why: string): Promise<void>;
}

/** Ends the sign-in on the sign-in screen. */
export function endSignIn(store: AuthStore, patch: Partial<AuthState>): void {
  store.setState({ isLoading: false, authenticating: false, discoveringEnvs: false, ...patch });
}
