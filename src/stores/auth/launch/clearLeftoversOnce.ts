// What an earlier installation left on the device may keep a sign-in from working. It is cleared once, when that can't touch
// any account's data.
import { STORAGE_KEYS } from '../../../config/storageKeys';
import { logger } from '../../../ground/logger/logger';
import { preferencesStorage } from '../../../ground/storage/preferencesStorage';
import { clearLeftoverInstallData } from '../../../services/accounts/leftovers/clearLeftoverInstallData';
import { accountKeyOfEntry } from '../../../services/accounts/records/accountLists';
import { keptDatabaseOutcome } from '../../../services/accounts/signIn/initialSyncFailures';
import {
  loadHiddenAccountsStrict,
  loadStoredAccountsStrict,
} from '../../../services/accounts/signIn/storedAccounts';
import { initialSyncService } from '../../../services/sync/initial/initialSyncService';

const { INITIAL_SYNC_LEFTOVER_CLEARED } = STORAGE_KEYS;

const log = logger.child('AuthStore');

/** Once on a device, and only when no account's data could be touched. */
export async function mayClearLeftovers(): Promise<boolean> {
  const isCleared = await preferencesStorage
    .earlyGetString(INITIAL_SYNC_LEFTOVER_CLEARED)
    .catch(() => 'true');
  return isCleared !== 'true' && !(await hasAnyLocalDatabase());
}

/** What can't be read counts as a database. */
async function hasAnyLocalDatabase(): Promise<boolean> {
  try {
    if (await initialSyncService.hasCompletedInitialSync()) return true;
    if (await initialSyncService.hasLegacyLocalDb()) return true;
    for (const entry of [...(await loadStoredAccountsStrict()), ...(await loadHiddenAccountsStrict())]) {
      if (await initialSyncService.hasCompletedInitialSyncForEnv(accountKeyOfEntry(entry))) return true;
    }
    return false;
  } catch {
    return true;
  }
}

/** Gives what to tell the user; a clean-up that fails leaves them with the message of the sync. */
export async function clearLeftoversOnce(syncMessage: string): Promise<string> {
  log.warn(
    'performInitialSync: persistent post-refresh 401 with no local DB — clearing leftover install data and requesting a clean re-login (self-heal)',
  );
  try {
    await clearLeftoverInstallData();
  } catch (error) {
    log.warn('performInitialSync: clearing the leftover install data failed', error);
    return keptDatabaseOutcome(error)?.message ?? syncMessage;
  }
  await preferencesStorage.setStringAsync(INITIAL_SYNC_LEFTOVER_CLEARED, 'true').catch(() => undefined);
  return 'We refreshed some outdated data on this device. Please sign in again to finish setting up.';
}
