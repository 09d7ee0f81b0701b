import type { AccountKey } from '../../config/environmentKeys';
import { STORAGE_KEYS, userIdStorageKey } from '../../config/storageKeys';
import { isAccountKeyResolved } from '../../ground/environment/environments';
import { secureStorage } from '../../ground/storage/secureStorage';
import type { AuthStore } from './AuthState';

/**
 * The practitioner of an account for which the server has no key yet, and so doesn't name anybody: what this device
 * knows. It becomes the stored one, and nobody's id stays when there is none.
 */
export async function restoreUserId(store: AuthStore, accountKey: AccountKey): Promise<string | null> {
  const { userId } = store.getState();
  const known =
    userId || (isAccountKeyResolved() && (await secureStorage.get(userIdStorageKey(accountKey)))?.trim());
  if (!known) {
    await secureStorage.remove(STORAGE_KEYS.USER_ID);
    return null;
  }
  await secureStorage.set(STORAGE_KEYS.USER_ID, known);
  return known;
}
