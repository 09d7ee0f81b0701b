// Deletes everything of one account from this device. A file that can't be deleted keeps the account's key beside it, and
// a browser slot that may hold another account's database is not touched.

import { databaseService } from '../../../database/databaseService';
import { getAccountKey } from '../../../ground/environment/environments';
import { logger } from '../../../ground/logger/logger';
import { secureStorage } from '../../../ground/storage/secureStorage';
import { databaseKeyService } from '../../auth/keys/databaseKeyService';
import { initialSyncService } from '../../sync/initial/initialSyncService';
import { abortClientInitialSync } from '../../sync/initial/runClientInitialSync';
import { accountParts } from '../accountParts';
import { accountKeyOfEntry } from '../records/accountLists';
import { accountKeyLock, withCrossWindowLock } from '../records/accountMarks';
import { accountFilesExist } from './accountFiles';
import { listedAccountsStrict } from './listedAccounts';

const REMOTE_WIPE = { discardUnsyncedWork: 'remote-wipe' } as const;

const log = logger.child('DeviceJobs');

/** False when files of the account are still on the device. Fails when a shared slot can't show whose data it holds. */
export async function deleteAccountData(accountKey: string, isForced: boolean): Promise<boolean> {
  if (accountKey === getAccountKey()) {
    await abortClientInitialSync();
    databaseKeyService.clearMemory();
    databaseService.setSessionDatabaseKey('');
    if (databaseService.isReady()) await databaseService.close();
  }
  const kept = await withCrossWindowLock(accountKeyLock(accountKey), async () => {
    databaseService.clearEnvServerDatabaseKey(accountKey);
    return initialSyncService.resetEnvs([accountKey], REMOTE_WIPE);
  });
  await initialSyncService.deleteEnvStorageStrict(accountKey, REMOTE_WIPE);
  if (kept.includes(accountKey) || (await accountFilesExist(accountKey))) {
    log.warn(
      "remote wipe: the account's database files are still on the device — its key is kept with them, the wipe stays owed",
    );
    return false;
  }
  await withCrossWindowLock(accountKeyLock(accountKey), () => secureStorage.removeEnvScoped(accountKey));

  const listed = await listedAccountsStrict();
  const isOnlyAccount = listed.every((entry) => accountKeyOfEntry(entry) === accountKey);
  const options = { includeUntagged: isForced || isOnlyAccount };
  await accountParts.sessionNotePersister.clearDraftsForAccount(accountKey, options);
  await accountParts.removeAccountStopwatches(accountKey, options);
  return true;
}
