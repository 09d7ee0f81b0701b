import type { AccountKey } from '../../config/environmentKeys';
import { STORAGE_KEYS } from '../../config/storageKeys';
import { secureStorage } from '../../ground/storage/secureStorage';
import { accountRowIdentity } from '../../services/accounts/selection/credentialSlot';

/** Whose account it is. Whoever signed in last, but chose no account, may have been somebody else. */
export async function readOwnerEmail(accountKey: AccountKey): Promise<string | null> {
  const lastSignedIn = (await secureStorage.get(STORAGE_KEYS.USER_EMAIL))?.trim() || null;
  return (await accountRowIdentity(accountKey, lastSignedIn)) || lastSignedIn;
}
