// The files of the desktop's database worker among the data of an older layout. None of them is moved, and a check that fails
// counts as a file.
import { liveFilesOf, parkedFilesOf } from '../../../database/custody/accountDatabasePresence';
import { holdsDatabase, probeDesktopDbFile } from '../../../database/files/desktopDb';
import { isDesktopDbAvailable } from '../../../database/files/isDesktopDbAvailable';
import { dbFilenameForEnv } from '../../../ground/environment/accountStorageNames';
import { logger } from '../../../ground/logger/logger';

const log = logger.child('InitialSyncService.web');

/** Whether the account opens such a file, and not its slots. */
export async function opensWorkerFile(accountKey: string): Promise<boolean> {
  if (!isDesktopDbAvailable()) return false;
  try {
    return holdsDatabase(await probeDesktopDbFile(dbFilenameForEnv(accountKey)));
  } catch (error) {
    log.note(
      "adoptLegacyAccountState: the target's desktop database file could not be checked — not moving",
      error,
    );
    return true;
  }
}

/** Whether one of the sources has a file that isn't the target's own. */
export async function holdWorkerFile(sources: readonly string[], target: string): Promise<boolean> {
  if (!isDesktopDbAvailable()) return false;
  const names = new Set(sources.map(dbFilenameForEnv));
  names.delete(dbFilenameForEnv(target));
  try {
    for (const file of [...names].flatMap((name) => [...liveFilesOf(name), ...parkedFilesOf(name)])) {
      if ((await probeDesktopDbFile(file)).exists) return true;
    }
    return false;
  } catch (error) {
    log.note(
      "adoptLegacyAccountState: a source's desktop database file could not be checked — keeping the legacy row",
      error,
    );
    return true;
  }
}
