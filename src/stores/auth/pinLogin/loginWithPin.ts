// Signs the user back in to the account that the device had open last, with the PIN. Never rejects: every outcome stands
// in the store. Only a PIN that was proved wrong counts; what can't be read never does.

import { analyticsService } from '../../../ground/analytics/analyticsService';
import { errorMessage } from '../../../ground/logger/errorMessage';
import { logger } from '../../../ground/logger/logger';
import { flowTracker } from '../../../ground/reporting/flowTracker';
import { withAccountLifecycle } from '../../../services/accounts/accountLifecycle';
import { settleOwedWipeLocked } from '../../../services/accounts/deviceJobs/settleOwedWipe';
import { finalizeLoginSuccess } from '../../../services/accounts/opening/finalizeLoginSuccess';
import { tryOpenDb } from '../../../services/accounts/opening/tryOpenDb';
import { beginProof } from '../../../services/accounts/records/whoIsHere';
import { openAccountAtCall } from '../../../services/accounts/signIn/openAccountAtCall';
import { renewAgingSessionWhenOnline } from '../../../services/accounts/signIn/renewAgingSessionWhenOnline';
import { clearDeadSessionSignInSource } from '../../../services/auth/identity/deadSessionSignIn';
import { databaseKeyService } from '../../../services/auth/keys/databaseKeyService';
import { initialSyncService } from '../../../services/sync/initial/initialSyncService';
import type { AuthStore } from '../AuthState';
import { openForPin } from './openForPin';
import { PinLogin } from './PinLogin';
import { provePin } from './provePin';
import { proveWithServerKey } from './proveWithServerKey';
import { restoreIdentity } from './restoreIdentity';

/**
 * Runs a PIN sign-in as one sequence under the account lifecycle: settle an owed wipe, judge the
 * PIN, open the database, restore the identity, let the server's key decide where the device could
 * not, then finalize. A single PinLogin carries the findings from step to step in flags such as
 * opened and recoverFromServerKey. A step that answers false has already put its outcome in the
 * store, so signIn just returns. Whatever throws ends in the one catch of loginWithPin.
 */
const log = logger.child('AuthStore');

export function loginWithPin(store: AuthStore, pin: string): Promise<void> {
  // Taken at the call, outside the lifecycle callback, so that nothing that happens before the
  // callback runs can change which account this attempt is for.
  const account = openAccountAtCall();
  const proof = beginProof();
  return withAccountLifecycle(async () => {
    store.setState({ isLoading: true, error: null });
    flowTracker.start('login');
    const login = new PinLogin(store, pin, account, proof);
    try {
      await signIn(login);
    } catch (error) {
      log.error('loginWithPin failed', error);
      // A step may have handed the PIN to the key service before it threw; a failed attempt must
      // not leave it there.
      databaseKeyService.clearMemory();
      analyticsService.track('login_failure', {
        method: 'pin',
        reason: error instanceof Error ? error.name : 'unknown',
      });
      login.stop({ error: errorMessage(error, 'PIN sign in failed. Please try again.') });
    }
  });
}

async function signIn(login: PinLogin): Promise<void> {
  const { store, account, pin } = login;
  const assertNotWipedSince = await settleOwedWipeLocked(account.accountKey, account.wipeGeneration);
  // A failed migration is only logged, while a rejection of hasCompletedInitialSync goes to the
  // catch in loginWithPin. Both settle before provePin looks at the key state.
  const [completed] = await Promise.all([
    initialSyncService.hasCompletedInitialSync(),
    databaseKeyService.migrateLegacyIfNeeded(pin).catch((error: unknown) => {
      log.warn('loginWithPin: migrateLegacyIfNeeded failed (continuing):', error);
    }),
  ]);
  if (!(await provePin(login, completed))) return;

  // A function, so that each use reads the flags as they stand at that moment.
  const needsServerKey = () => login.recoverFromServerKey || login.redownload;
  // Skipped when provePin already opened the database, and also when the server's key must still
  // prove the PIN.
  if (completed && !login.opened && !needsServerKey() && !(await openForPin(login))) return;
  const identity = await restoreIdentity(login);
  if (!identity) return;
  // Needs the identity first: the key is fetched only with a bearer that restoreIdentity
  // refreshed.
  if (needsServerKey() && !(await proveWithServerKey(login, identity, completed))) return;
  // Covers a recovered key that proveWithServerKey stored without trying it. If this fails too,
  // the sign-in still completes, with dbReady false.
  if (completed && !login.opened && login.recoverFromServerKey && !login.redownload) {
    login.opened = await tryOpenDb('loginWithPin', {
      onOpenPhase: (loadingMessage) => store.setState({ loadingMessage }),
    });
  }

  const { userId, userEmail, bearerRefreshed } = identity;
  if (bearerRefreshed) clearDeadSessionSignInSource();
  // provePin names a person only on the hash path; here the restored identity does so however the
  // PIN was proved.
  login.proof.speakFor(userEmail);
  await finalizeLoginSuccess(store.setState, {
    userId,
    userEmail,
    dbReady: login.opened,
    method: 'pin',
    assertNotWipedSince,
    sessionState: bearerRefreshed ? 'renewed' : 'cached',
    trackEvent: 'pin_verified',
    divertToEnvManagerIfNoneChosen: true,
    extraState: { needsPinEntry: false, pinLoginAttempts: 0, requiresForgotPinReset: false },
  });
  await renewAgingSessionWhenOnline('pin');
  log.info('loginWithPin: authenticated successfully');
}
