// Restores the session of whoever this device knows from what it keeps, so that a start never waits for the server. The
// session stays locked behind the device's gate, and the first sync proves it to the server.

import { STORAGE_KEYS } from '../../config/storageKeys';
import { getDbOpenTimeoutStreak } from '../../database/base/dbOpenTimeoutStreak';
import { getAccountKey } from '../../ground/environment/environments';
import { secureStorage } from '../../ground/storage/secureStorage';
import { settleOwedWipeLocked } from '../../services/accounts/deviceJobs/settleOwedWipe';
import { finalizeLoginSuccess } from '../../services/accounts/opening/finalizeLoginSuccess';
import { tryOpenDb } from '../../services/accounts/opening/tryOpenDb';
import type { OpenAccountAtCall } from '../../services/accounts/signIn/openAccountAtCall';
import { ownerMatcherFor } from '../../services/auth/identity/accountOwners';
import { databaseKeyService } from '../../services/auth/keys/databaseKeyService';
import { primeWebSessionDatabaseKey } from '../../services/auth/keys/webSessionDatabaseKey';
import { initialSyncService } from '../../services/sync/initial/initialSyncService';
import type { AuthStore, LoginOptions } from './AuthState';
import { readGate } from './readGate';
import { restoreUserId } from './restoreUserId';

/** False when something is missing that only the server can give. */
export async function restoreFromDevice(
  store: AuthStore,
  account: OpenAccountAtCall,
  { userEmail: expectedEmail, lockedBehindGate }: LoginOptions,
): Promise<boolean> {
  const accountKey = getAccountKey();
  if (getDbOpenTimeoutStreak() > 0 || !(await initialSyncService.hasCompletedInitialSync())) return false;
  const userEmail = expectedEmail || (await secureStorage.get(STORAGE_KEYS.USER_EMAIL));
  // Somebody else may have signed in last, and the app ended before they chose an account.
  if (!(await ownerMatcherFor(accountKey))(userEmail)) return false;
  const hasKey = (await databaseKeyService.getOpenKey()) !== null;
  const userId = userEmail && hasKey ? await restoreUserId(store, accountKey) : null;
  if (!userEmail || !userId) return false;

  const assertNotWipedSince = await settleOwedWipeLocked(accountKey, account.wipeGeneration);
  await primeWebSessionDatabaseKey();
  if (!(await tryOpenDb('login'))) return false;
  await finalizeLoginSuccess(store.setState, {
    userId,
    userEmail,
    dbReady: true,
    method: 'auth0',
    sessionState: 'cached',
    assertNotWipedSince,
    extraState: {
      ...(await readGate(store, true)),
      requiresForgotPinReset: false,
      isLocked: true,
      lockReason: null,
      ...lockedBehindGate,
    },
  });
  return true;
}
