// The session of somebody who is signed out although their account isn't open: they have signed in, and opened nothing yet.
import { STORAGE_KEYS } from '../../../config/storageKeys';
import { preferencesStorage } from '../../../ground/storage/preferencesStorage';
import { secureStorage } from '../../../ground/storage/secureStorage';
import { normalizeEmail } from '../../auth/identity/normalizeEmail';
import { slotHolderEmail } from '../../auth/identity/slotIdentity';
import { emailClaimOf } from '../../auth/identity/tokenClaims';
import { auth0Service } from '../../auth/provider/auth0Service';

const { AUTH_TOKEN, REFRESH_TOKEN, USER_EMAIL } = STORAGE_KEYS;

/** False when the device's credential slot is not that person's. The open account keeps a bearer of its own. */
export async function endSessionOf(owner: string, isAccountOpen: boolean): Promise<boolean> {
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
