// Whether anything of an account's database is left in the host's directory, and how much unsynced work it may hold.

import { PARKED_SUFFIX } from '../../../database/custody/accountDatabasePresence';
import { probeDesktopDbFile } from '../../../database/files/desktopDb';
import { isDesktopDbAvailable } from '../../../database/files/isDesktopDbAvailable';
import { DATABASE_FILE_SUFFIXES } from '../../../database/files/keptDatabaseFiles';
import { dbFilenameForEnv } from '../../../ground/environment/accountStorageNames';
import { getAccountKey } from '../../../ground/environment/environments';
import { syncService } from '../../sync/syncService';
import { readParkedPendingCount } from '../records/parkedPendingCounts';

/** The database, its sidecars and the parked copies of all of them. */
export async function accountFilesExist(accountKey: string): Promise<boolean> {
  if (!isDesktopDbAvailable()) return false;
  const liveNames = DATABASE_FILE_SUFFIXES.map((suffix) => dbFilenameForEnv(accountKey) + suffix);
  for (const name of [...liveNames, ...liveNames.map((live) => live + PARKED_SUFFIX)]) {
    if ((await probeDesktopDbFile(name)).exists) return true;
  }
  return false;
}

/** Null when it can't be told; only 0 is proof. */
export async function unsyncedCountForAccount(accountKey: string): Promise<number | null> {
  if (accountKey === getAccountKey()) return syncService.getPendingChangeCount();
  if (!isDesktopDbAvailable()) return null;
  try {
    if (!(await probeDesktopDbFile(dbFilenameForEnv(accountKey))).exists) return 0;
  } catch {
    return null;
  }
  const parked = await readParkedPendingCount(accountKey);
  return typeof parked === 'number' ? parked : null;
}
