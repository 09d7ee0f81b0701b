/*
 * Reads the stored account list and keeps the entries whose normalised address is empty or equals
 * the identity, which must itself come in normalised; an empty identity gives an empty list
 * without reading storage.
 */
import { STORAGE_KEYS } from '../../../config/storageKeys';
import { secureStorage } from '../../../ground/storage/secureStorage';
import { type DiscoveredAccount, parseAccountList } from '../../../services/accounts/records/accountLists';
import { normalizeEmail } from '../../../services/auth/identity/normalizeEmail';

/** The stored accounts that are the person's, or may be. */
export async function envRowsForEmail(identity: string): Promise<DiscoveredAccount[]> {
  if (!identity) return [];
  const stored = await secureStorage.get(STORAGE_KEYS.DISCOVERED_ENVS_FULL);
  return parseAccountList(stored).filter(({ authEmail }) => {
    const owner = normalizeEmail(authEmail);
    return owner === '' || owner === identity;
  });
}
