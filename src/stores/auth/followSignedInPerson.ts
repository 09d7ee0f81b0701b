// What follows when another person, or another account, is signed in: error reporting, feature flags and the platform's
// address learn who it is, and the stores that show their data are read again.
import { setBrevanApiIdentity } from '../../ground/environment/brevanApi';
import { getAccountKey } from '../../ground/environment/environments';
import { notifyFeatureFlagsChanged } from '../../ground/flags/featureFlagChanges';
import { featureFlagService } from '../../ground/flags/featureFlagService';
import { logger } from '../../ground/logger/logger';
import { errorReporter } from '../../ground/reporting/errorReporter';
import type { AuthFields } from '../../services/accounts/accountStores';
import { supportSessionParties } from '../../services/accounts/records/supportSession';
import { type FollowingStores, followingStore } from '../../services/accounts/signIn/followingStores';
import { clearDeadSessionMode } from '../../services/auth/identity/deadSessionMode';
import { followSystemAppearance } from '../AppearanceSync';
import { useEnvPickerStore } from './useEnvPickerStore';

const log = logger.child('AuthStore');

/** Each account has flags of its own, also among those of one person. */
let followedAccount = getAccountKey();

/** To be called with every change of the authentication store. */
export function followSignedInPerson(
  state: AuthFields,
  previous: AuthFields,
  isAuthenticated: () => boolean,
): void {
  if (previous.isAuthenticated && !state.isAuthenticated) clearDeadSessionMode();
  const hasNewEmail = state.userEmail !== previous.userEmail;
  const hasNewUser = state.userId !== previous.userId;
  const hasNewAccount = getAccountKey() !== followedAccount;
  followedAccount = getAccountKey();
  if (hasNewEmail) {
    featureFlagService.setUserEmail(state.userEmail);
    if (!supportSessionParties()?.targetEmail) setBrevanApiIdentity(state.userEmail);
  }
  if (hasNewEmail || hasNewAccount) notifyFeatureFlagsChanged();
  // The choice goes with the last person on the device; others may have made it.
  const hasLeft = hasNewEmail && !state.userEmail && state.isSignInOwed;
  if (hasLeft && useEnvPickerStore.getState().discoveredEnvs.length === 0) followSystemAppearance();
  if (hasNewEmail || hasNewUser) errorReporter.setUser(state.userId, state.userEmail);

  const hasFastSwitchEnded = previous.isFastEnvSwitch && !state.isFastEnvSwitch;
  const hasChangedInPlace =
    hasNewUser && previous.isAuthenticated && state.isAuthenticated && !state.isFastEnvSwitch;
  if (hasFastSwitchEnded || hasChangedInPlace) {
    void reload('students', 'could not reload learners after a practitioner change', (store) =>
      store.refreshShownList(),
    );
    void reload('homeDashboard', 'could not reload Home after a practitioner change', async (store) => {
      if (isAuthenticated()) await store.load();
    });
  }

  const isSignedIn = (fields: AuthFields) => fields.isAuthenticated && Boolean(fields.userId);
  if (isSignedIn(state) && !isSignedIn(previous)) void readRunningSession();
}

async function readRunningSession(): Promise<void> {
  try {
    const sessions = followingStore('sessions');
    await sessions?.getState().loadInProgressSession();
    if (sessions?.getState().inProgressSession) await sessions.getState().loadSessions();
  } catch (error) {
    log.warn('could not read the running session after sign-in', error);
  }
}

async function reload<Name extends keyof FollowingStores>(
  name: Name,
  failure: string,
  read: (state: FollowingStores[Name]) => Promise<unknown>,
): Promise<void> {
  try {
    const store = followingStore(name);
    if (store) await read(store.getState());
  } catch (error) {
    log.warn(failure, error);
  }
}
