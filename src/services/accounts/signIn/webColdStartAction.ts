// Decides, once per start of the page, how the app begins when the identity provider's client still holds a session.
import { STORAGE_KEYS } from '../../../config/storageKeys';
import { logger } from '../../../ground/logger/logger';
import { secureStorage } from '../../../ground/storage/secureStorage';
import { allowDesktopEnvHosts } from '../../auth/discovery/allowDesktopEnvHosts';
import { databaseKeyService } from '../../auth/keys/databaseKeyService';
import { auth0Service } from '../../auth/provider/auth0Service';
import { initialSyncService } from '../../sync/initial/initialSyncService';
import { parseAccountList } from '../records/accountLists';

/** Ask for the PIN, restore the session without asking, look for environments, or nothing of these. */
export type ColdStartAction = 'none' | 'pin-gate' | 'silent-restore' | 'discover';

const log = logger.child('WebSession');

/** Never rejects. */
export async function webColdStartAction(): Promise<ColdStartAction> {
  try {
    if (!(await auth0Service.hasValidCredentials())) return 'none';
    const [isSplit, hasSynced, storedAccounts] = await Promise.all([
      databaseKeyService.isSplit(),
      initialSyncService.hasCompletedInitialSync(),
      secureStorage.get(STORAGE_KEYS.DISCOVERED_ENVS_FULL),
    ]);
    await allowDesktopEnvHosts(parseAccountList(storedAccounts).map(({ env }) => env));
    if (isSplit && hasSynced) return 'pin-gate';
    return storedAccounts ? 'silent-restore' : 'discover';
  } catch (error) {
    log.info('webColdStartAction: probe failed — treating as no session:', error);
    return 'none';
  }
}
