import { isUsableEnvironment } from '../../../config/environmentKeys';
import { STORAGE_KEYS } from '../../../config/storageKeys';
import { secureStorage } from '../../../ground/storage/secureStorage';
import { type DiscoveredAccount, parseAccountList } from '../../../services/accounts/records/accountLists';

/** The accounts stored on the device that can be opened; none when the list can't be read. */
export async function readStoredEnvRows(): Promise<DiscoveredAccount[]> {
  const stored = await secureStorage.get(STORAGE_KEYS.DISCOVERED_ENVS_FULL);
  return parseAccountList(stored).filter(({ env }) => isUsableEnvironment(env));
}
