import { type AccountKey, type DiscoveredEnv, environmentKeyFor } from '../../../config/environmentKeys';
import { databaseService } from '../../../database/databaseService';
import { getAccountKey, getEnvironmentName } from '../../../ground/environment/environments';
import { logger } from '../../../ground/logger/logger';
import { initialSyncService } from '../../sync/initial/initialSyncService';

const log = logger.child('AuthStore');

/** Whether the device has a database of the account, also under the key of older versions. A doubt counts as yes. */
export function hasLocalDataToLose(accountKey: AccountKey, env: DiscoveredEnv): Promise<boolean> {
  return hasDataUnder([accountKey, environmentKeyFor(env)]);
}

/** The first download of the open account may have failed, or its data may have been deleted. */
export async function hasOpenDataToLose(): Promise<boolean> {
  return databaseService.isReady() || hasDataUnder([getAccountKey(), getEnvironmentName()]);
}

async function hasDataUnder(keys: readonly string[]): Promise<boolean> {
  for (const key of new Set(keys)) {
    try {
      if (await initialSyncService.provisionedDbExistsForEnv(key)) return true;
    } catch (error) {
      log.warn('hasLocalDataToLose: the probe failed — assuming there is data', error);
      return true;
    }
  }
  return false;
}
