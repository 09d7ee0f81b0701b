// The step that ends a sign-in on this device. It comes before the databases are deleted: a failure from then on has the
// person sign in again, which opens what is left or downloads it anew.
import { STORAGE_KEYS } from '../../../config/storageKeys';
import { analyticsService } from '../../../ground/analytics/analyticsService';
import { logger } from '../../../ground/logger/logger';
import { resetAllStores } from '../../../ground/platform/StoreResetRegistry';
import { preferencesStorage } from '../../../ground/storage/preferencesStorage';
import { secureStorage } from '../../../ground/storage/secureStorage';
import { normalizeEmail } from '../../auth/identity/normalizeEmail';
import { slotHolderEmail } from '../../auth/identity/slotIdentity';
import { emailClaimOf } from '../../auth/identity/tokenClaims';
import { auth0Service } from '../../auth/provider/auth0Service';

const { ACTIVE_ACCOUNT_KEY, DISCOVERED_ENV, ENVIRONMENT } = STORAGE_KEYS;
const { AUTH_TOKEN, DATABASE_KEY, REFRESH_TOKEN, USER_EMAIL, USER_ID } = STORAGE_KEYS;

const log = logger.child('AuthStore');

/** Of the open account. With `keepsIdentity` the person's tokens stay, for their other accounts or an engineer's own. */
export async function endOpenSignIn(keepsIdentity: boolean): Promise<void> {
  const tokens = keepsIdentity ? [] : [AUTH_TOKEN, REFRESH_TOKEN];
  for (const key of [DATABASE_KEY, USER_ID, USER_EMAIL, ...tokens]) await secureStorage.remove(key);
  await preferencesStorage.removeAsync(USER_EMAIL);
  if (!keepsIdentity) {
    await auth0Service
      .clearCredentials()
      .catch((error: unknown) => log.warn('signing out: clearing the credential slot failed', error));
  }
  resetAllStores();
  analyticsService.reset();
}

/**
 * Of somebody who has signed in, and has no account open. False when the device's credential slot is not that person's. The
 * open account keeps a bearer of its own.
 */
export async function endSignInOf(owner: string, isAccountOpen: boolean): Promise<boolean> {
  if (!owner || (await slotHolderEmail()) !== owner) return false;
  const isTheirs = (email: string | null | undefined) => normalizeEmail(email) === owner;
  if (!isAccountOpen || isTheirs(emailClaimOf(await secureStorage.get(AUTH_TOKEN)))) {
    await secureStorage.remove(AUTH_TOKEN);
    await secureStorage.remove(REFRESH_TOKEN);
  }
  if (isTheirs(await secureStorage.get(USER_EMAIL))) {
    await secureStorage.remove(USER_EMAIL);
    await preferencesStorage.removeAsync(USER_EMAIL);
  }
  await auth0Service.clearCredentials();
  return true;
}

/** The next start asks which account to open. */
export async function forgetLastAccount(): Promise<void> {
  for (const key of [ENVIRONMENT, ACTIVE_ACCOUNT_KEY, DISCOVERED_ENV]) {
    await preferencesStorage.removeAsync(key);
  }
}
