// Deletes the databases that a support session downloaded. One that the session built itself is the session's alone and goes
// with whatever it holds. Data that was there before must be proved free of unsynced work: a closed database can't be
// counted, so it is opened once more with its own key.
import { dbKeyStorageKey, STORAGE_KEYS } from '../../../config/storageKeys';
import { asRows } from '../../../database/base/resultSets';
import { probeAccountDatabasePresence } from '../../../database/custody/accountDatabasePresence';
import { isUnsyncedWorkKeptError } from '../../../database/custody/custodyErrors';
import { type CustodyOptions, countDatabaseUnsyncedWork } from '../../../database/custody/unsyncedWork';
import { openDesktopDb, probeDesktopDbFile } from '../../../database/files/desktopDb';
import { isDesktopDbAvailable } from '../../../database/files/isDesktopDbAvailable';
import { dbFilenameForEnv } from '../../../ground/environment/accountStorageNames';
import { logger } from '../../../ground/logger/logger';
import { preferencesStorage } from '../../../ground/storage/preferencesStorage';
import { secureStorage } from '../../../ground/storage/secureStorage';
import { parseJson } from '../../../shared/text/parseJson';
import { initialSyncService } from '../../sync/initial/initialSyncService';

const { SUPPORT_ACTIVE_ACCOUNT_KEY, SUPPORT_BUILT_ACCOUNTS } = STORAGE_KEYS;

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
  if (await isBuiltBySession(accountKey)) return { discardUnsyncedWork: 'support-session-ended' };
  const isOnlyFile = (await probeAccountDatabasePresence(accountKey)) === 'live-only';
  return isOnlyFile ? { countFile: () => countClosedDatabase(accountKey) } : {};
}

/** Called when nothing of the account is on the device, before the running session builds its database. */
export async function recordBuiltAccount(accountKey: string): Promise<void> {
  const built = [...new Set([...(await readList(SUPPORT_BUILT_ACCOUNTS)), accountKey])];
  await preferencesStorage.setObjectAsync(SUPPORT_BUILT_ACCOUNTS, built);
}

/** A record that an earlier session left behind says nothing: the account may be its owner's by now. */
async function isBuiltBySession(accountKey: string): Promise<boolean> {
  const lists = await Promise.all([SUPPORT_ACTIVE_ACCOUNT_KEY, SUPPORT_BUILT_ACCOUNTS].map(readList));
  return lists.every((list) => list.includes(accountKey));
}

/** After the sweep of the session: what comes into these accounts now is their owners' work. */
export function forgetBuiltAccounts(): Promise<void> {
  return preferencesStorage.removeAsync(SUPPORT_BUILT_ACCOUNTS);
}

async function readList(key: string): Promise<unknown[]> {
  const list = parseJson(await preferencesStorage.earlyGetString(key));
  return Array.isArray(list) ? list : [];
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
