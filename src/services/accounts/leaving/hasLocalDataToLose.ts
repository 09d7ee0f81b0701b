import { type AccountKey, type DiscoveredEnv, environmentKeyFor } from '../../../config/environmentKeys';
import { logger } from '../../../ground/logger/logger';
import { initialSyncService } from '../../sync/initial/initialSyncService';

const log = logger.child('AuthStore');

/** Whether the device has a database of the account, also under the key of older versions. A doubt counts as yes. */
export async function hasLocalDataToLose(accountKey: AccountKey, env: DiscoveredEnv): Promise<boolean> {
  for (const key of new Set([accountKey, environmentKeyFor(env)])) {
    try {
      if (await initialSyncService.provisionedDbExistsForEnv(key)) return true;
    } catch (error) {
      log.warn('hasLocalDataToLose: the probe failed — assuming there is data', error);
      return true;
    }
  }
  return false;
}
