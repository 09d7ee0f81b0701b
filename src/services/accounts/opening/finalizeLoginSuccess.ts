// The last step of every successful sign-in: who is signed in, and what follows from it. A wipe of the account that lands
// meanwhile stops it before anything is written.

import { STORAGE_KEYS } from '../../../config/storageKeys';
import { clearDbOpenTimeoutStreak } from '../../../database/base/dbOpenTimeoutStreak';
import { analyticsService } from '../../../ground/analytics/analyticsService';
import { refreshServerFeatureFlags } from '../../../ground/flags/serverFeatureFlagService';
import { flowTracker } from '../../../ground/reporting/flowTracker';
import { preferencesStorage } from '../../../ground/storage/preferencesStorage';
import type { AuthFields } from '../accountStores';
import { triggerDeviceJobsPoll } from '../deviceJobs/deviceJobsService';
import { rememberSignedInIdentity } from '../records/removedAccessNotices';
import { seedTimezonePreferenceIfNeeded } from '../seedTimezonePreferenceIfNeeded';
import { launchHadNoEnvironmentChosen } from '../signIn/launchEnvironment';
import { loadDbBackedProfile } from '../signIn/loadDbBackedProfile';
import { refreshDiscovery } from '../signIn/refreshDiscovery';
import { routeToEnvManager } from '../signIn/routeToEnvManager';
import { showAccount } from './showAccount';

export interface LoginSuccess {
  /** Practitioner id. */
  userId: string | null;
  userEmail: string;
  /** The account's database is open. */
  dbReady: boolean;
  method: 'pin' | 'biometric' | 'auth0';
  /** Throws when a remote wipe removed the account after the sign-in began. */
  assertNotWipedSince?: () => void;
  /** Whether the identity provider's session was refreshed meanwhile. */
  sessionState?: 'renewed' | 'cached';
  /** An analytics event to record. */
  trackEvent?: string;
  /** Shows the account list when the app started without an environment. */
  divertToEnvManagerIfNoneChosen?: boolean;
  extraState?: Partial<AuthFields>;
}

export async function finalizeLoginSuccess(
  setState: (patch: Partial<AuthFields>) => void,
  login: LoginSuccess,
): Promise<void> {
  const { userId, userEmail, dbReady, method, extraState } = login;
  const set = (patch: Partial<AuthFields>) => {
    login.assertNotWipedSince?.();
    setState(patch);
  };
  login.assertNotWipedSince?.();
  if (dbReady) clearDbOpenTimeoutStreak();
  if (login.divertToEnvManagerIfNoneChosen && launchHadNoEnvironmentChosen()) {
    const reason = `${method} unlock with no environment chosen`;
    if (await routeToEnvManager(set, reason, extraState)) {
      await announceLogin(login);
      return;
    }
  }
  const profile = dbReady ? await loadDbBackedProfile(userEmail, userId) : null;
  const fields = {
    needsInitialSync: !dbReady,
    userId,
    userEmail,
    userFirstName: profile?.userFirstName ?? null,
    userLastName: profile?.userLastName ?? null,
    weekStartsOn: profile?.weekStartsOn ?? 1,
    isLoading: false,
    error: null,
    verifyEmailFor: null,
    pendingAccountSelection: false,
    ...extraState,
  };
  showAccount(userEmail, fields, set);
  await announceLogin(login);
  void refreshDiscovery('unlock');
}

/** Waits for nothing that needs the account lifecycle or the network: the sign-in holds a step of it. */
async function announceLogin({
  userId,
  userEmail,
  dbReady,
  method,
  sessionState,
  trackEvent,
}: LoginSuccess): Promise<void> {
  preferencesStorage.setString(STORAGE_KEYS.USER_EMAIL, userEmail);
  await rememberSignedInIdentity(userEmail);
  analyticsService.setUserId(userId, userEmail);
  if (trackEvent) analyticsService.track(trackEvent);
  analyticsService.logEvent('login_success', {
    tags: {
      method,
      ...(sessionState && { session_state: sessionState }),
      ...(!dbReady && { organization: 'unknown' }),
    },
  });
  if (method === 'auth0') triggerDeviceJobsPoll('full-login');
  void seedTimezonePreferenceIfNeeded();
  void refreshServerFeatureFlags();
  flowTracker.end('login');
}
