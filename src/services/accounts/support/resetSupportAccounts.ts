// Deletes the databases that a support session downloaded. They are closed by then, and a closed database can't be counted:
// each is opened once more with its own key to prove that it holds no unsynced work.
import { dbKeyStorageKey } from '../../../config/storageKeys';
import { asRows } from '../../../database/base/resultSets';
import { probeAccountDatabasePresence } from '../../../database/custody/accountDatabasePresence';
import { isUnsyncedWorkKeptError } from '../../../database/custody/custodyErrors';
import { type CustodyOptions, countDatabaseUnsyncedWork } from '../../../database/custody/unsyncedWork';
import { openDesktopDb, probeDesktopDbFile } from '../../../database/files/desktopDb';
import { isDesktopDbAvailable } from '../../../database/files/isDesktopDbAvailable';
import { dbFilenameForEnv } from '../../../ground/environment/accountStorageNames';
import { logger } from '../../../ground/logger/logger';
import { secureStorage } from '../../../ground/storage/secureStorage';
import { initialSyncService } from '../../sync/initial/initialSyncService';

const log = logger.child('supportResidue');

/** Gives the accounts of which something stayed. */
export async function resetSupportAccounts(accountKeys: readonly string[]): Promise<string[]> {
  const kept: string[] = [];
  for (const accountKey of accountKeys) {
    try {
      kept.push(...(await initialSyncService.resetEnvs([accountKey], await proofFor(accountKey))));
    } catch (error) {
      if (!isUnsyncedWorkKeptError(error)) throw error;
      log.warn('support residue: a database could not be proved free of unsynced work — kept', error);
      kept.push(accountKey);
    }
  }
  return kept;
}

/** Copies that were put aside are not counted, so that they keep the account. */
export async function proofFor(accountKey: string): Promise<CustodyOptions> {
  const isOnlyFile = (await probeAccountDatabasePresence(accountKey)) === 'live-only';
  return isOnlyFile ? { countFile: () => countClosedDatabase(accountKey) } : {};
}

/** Null when it can't be told. */
async function countClosedDatabase(accountKey: string): Promise<number | null> {
  const name = dbFilenameForEnv(accountKey);
  const key = await secureStorage.get(dbKeyStorageKey(accountKey));
  if (!key || !isDesktopDbAvailable() || !(await probeDesktopDbFile(name)).exists) return null;
  const database = await openDesktopDb(name, key);
  try {
    return await countDatabaseUnsyncedWork(asRows(database));
  } finally {
    await database.close();
  }
}
