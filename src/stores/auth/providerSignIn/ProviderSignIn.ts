// What the steps of a sign-in with the identity provider share: who signed in, and how the person is admitted or refused.

import type { DiscoveredEnv } from '../../../config/environmentKeys';
import { logger } from '../../../ground/logger/logger';
import type { SessionCredentials } from '../../../services/auth/credentials/SessionCredentials';
import { auth0Service } from '../../../services/auth/provider/auth0Service';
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

const log = logger.child('AuthStore');

/** A refused session must not stay: the next start would sign this person in. Never rejects. */
export async function clearSlot(why: string): Promise<void> {
  try {
    await auth0Service.clearCredentials();
  } catch (error) {
    log.warn(`loginWithAuth0: clearCredentials after ${why} failed`, error);
  }
}

/** As `clearSlot`, where the device stays with whoever was signed in before: their session goes on. */
export async function giveSlotBack(why: string): Promise<void> {
  const isBack = await auth0Service
    .putReplacedSessionBack(() => true)
    .catch((error: unknown) => {
      log.warn(`loginWithAuth0: giving the slot back after ${why} failed`, error);
      return false;
    });
  if (!isBack) await clearSlot(why);
}

/** Ends the sign-in on the sign-in screen. */
export function endSignIn(store: AuthStore, patch: Partial<AuthState>): void {
  store.setState({ isLoading: false, authenticating: false, discoveringEnvs: false, ...patch });
}
