// Marks an account whose database is being built. A build that never ended leaves the mark: what lies on the device is
// then a part of the account's data and must not be taken for the whole.

import { STORAGE_KEYS } from '../../../config/storageKeys';
import { hasParkedPendingWork } from '../../../database/custody/unsyncedWork';
import { databaseService } from '../../../database/databaseService';
import { envKey } from '../../../ground/environment/accountStorageNames';
import { preferencesStorage } from '../../../ground/storage/preferencesStorage';

const { CLIENT_BUILD_UNFINISHED, LAST_ODATA_PULL_TIMESTAMP } = STORAGE_KEYS;

export const setClientBuildUnfinished = (): Promise<void> =>
  preferencesStorage.setStringAsync(envKey(CLIENT_BUILD_UNFINISHED), 'true');

export const clearClientBuildUnfinished = (): Promise<void> =>
  preferencesStorage.removeAsync(envKey(CLIENT_BUILD_UNFINISHED));

/**
 * Whether the account's database is to be built again. Not when a pull has completed it since, and not while it holds
 * changes that were never sent: a sync then brings what is missing.
 */
export async function isBuildUnfinished(accountKey: string): Promise<boolean> {
  await preferencesStorage.init();
  if (preferencesStorage.getString(envKey(CLIENT_BUILD_UNFINISHED, accountKey)) !== 'true') return false;
  if (preferencesStorage.getString(envKey(LAST_ODATA_PULL_TIMESTAMP, accountKey))) return false;
  if (await hasParkedPendingWork(accountKey)) return false;
  // A closed file is counted by the build itself, which opens it.
  return !((await databaseService.countUnsyncedWorkInFile(accountKey)) ?? 0);
}
