// Wipes what earlier sign-ins left on the device, so that a fresh sign-in starts clean. A database that can't be deleted
// stays with its key and its row; sign-ins, PINs and credentials always go.
import { environmentKeyFor } from '../../../config/environmentKeys';
import { STORAGE_KEYS } from '../../../config/storageKeys';
import { resetIncompleteError } from '../../../database/custody/custodyErrors';
import { getAccountKey, getEnvironmentName } from '../../../ground/environment/environments';
import { errorMessage } from '../../../ground/logger/errorMessage';
import { logger } from '../../../ground/logger/logger';
import { secureStorage } from '../../../ground/storage/secureStorage';
import { removeAccountCredentials } from '../../auth/credentials/accountCredentials';
import { databaseKeyService } from '../../auth/keys/databaseKeyService';
import { hasPinKey, removeHasPinIdentityFlag } from '../../auth/keys/hasPinFlags';
import { auth0Service } from '../../auth/provider/auth0Service';
import { clearBiometricCredential } from '../../auth/unlock/biometricService';
import { devicePinService } from '../../auth/unlock/devicePinService';
import { initialSyncService } from '../../sync/initial/initialSyncService';
import { accountParts } from '../accountParts';
import { accountKeyOfEntry, type DiscoveredAccount, entryOwnerEmail } from '../records/accountLists';
import { loadHiddenAccounts, loadStoredAccounts, persistDiscoveredEnvs } from '../signIn/storedAccounts';

/**
 * Removes PIN flags, the open account's database, the stored accounts' keys and credentials, the
 * whole secure storage, and then the remaining device-level state. Whether the database could be
 * deleted steers the rest: if it stays, its key entries are read before the storage is cleared and
 * written back afterwards, and the rows that name it are stored again. Failures in the small steps
 * are logged and passed over, whereas an unreadable key of a kept database ends the run.
 */
const SITE = 'clearLeftoverInstallData';
const { DATABASE_KEY, DATABASE_KEY_SPLIT, DATABASE_KEY_WHOLE, USER_EMAIL, USER_ID } = STORAGE_KEYS;

const log = logger.child('AuthStore');

/** Rejects, with nothing more removed, when the key of a database that stays can't be read. */
export async function clearLeftoverInstallData(): Promise<void> {
  // The step is awaited inside the try, so a step that throws at once and one whose promise
  // rejects are both caught, and the next step still runs.
  const attempt = async (what: string, step: () => unknown) => {
    try {
      await step();
    } catch (error) {
      log.warn(`${SITE}: ${what} (continuing):`, errorMessage(error));
    }
  };
  // The flag's key is built from the stored user id, so this has to run before clearAll empties
  // the storage that holds the id. The same goes for the email in the next step.
  await attempt('could not clear leftover per-user PIN flag', async () => {
    const userId = await secureStorage.get(USER_ID);
    if (userId) await secureStorage.remove(hasPinKey(userId));
  });
  await attempt("could not clear leftover identity's PIN flag", async () => {
    const email = await secureStorage.get(USER_EMAIL);
    if (email) await removeHasPinIdentityFlag(email);
  });

  // An empty list means that the database is gone, and then no key entries are read and no rows
  // are kept. Otherwise both keys of the open account count as kept, because keysOf also gives an
  // account key and an environment key for an entry, and either may match.
  const keptKeys = (await deleteOpenDatabase()) ? [] : [getAccountKey(), getEnvironmentName()];
  const keptEntries = keptKeys.length > 0 ? await readKeyEntries() : [];
  const keptRows = await removeAccountSecrets(keptKeys);
  await secureStorage.clearAll();
  // Entries without a value are skipped. If only DATABASE_KEY held something, that one entry is
  // written back and the two others stay absent.
  for (const [key, value] of keptEntries) if (value) await secureStorage.set(key, value);
  if (keptRows.length > 0) await persistDiscoveredEnvs(keptRows);

  await attempt('could not clear the device PIN', () => devicePinService.clearDevicePin());
  await attempt('could not clear the security method', () => devicePinService.clearSecurityMethod());
  await attempt('could not clear note drafts', () => accountParts.sessionNotePersister.clearAllDrafts());
  await attempt('could not forget time edits', () => accountParts.clearTimeEditOutcomes());
  await attempt('could not forget tracked series', () => accountParts.clearTrackedSeries());
  await attempt('could not clear the biometric credential', () => clearBiometricCredential());
  await attempt('could not clear the credential slot', () => auth0Service.clearCredentials());
  await attempt('could not forget the keys in memory', () => databaseKeyService.clearMemory());
  await attempt('could not mark the device gate wiped', () => devicePinService.markDeviceGateWiped());
}

/**
 * Only the result 'reset' counts as deleted. Any other result, like a thrown error, gives false,
 * so the caller keeps the key and the row; without an error the log simply carries undefined.
 */
async function deleteOpenDatabase(): Promise<boolean> {
  let failure: unknown;
  try {
    if ((await initialSyncService.reset({ purgeParkedBackups: true })) === 'reset') return true;
  } catch (error) {
    failure = error;
  }
  log.warn(
    `${SITE}: the database could not be fully deleted — it is kept with its sync flags, key and row (continuing)`,
    failure,
  );
  return false;
}

/**
 * One failed read rejects the whole Promise.all. The caller awaits this before it removes account
 * secrets or clears the storage, so the rejection leaves both untouched.
 */
async function readKeyEntries(): Promise<[key: string, value: string | null][]> {
  try {
    return await Promise.all(
      [DATABASE_KEY, DATABASE_KEY_SPLIT, DATABASE_KEY_WHOLE].map(
        async (key): Promise<[string, string | null]> => [key, await secureStorage.getStrict(key)],
      ),
    );
  } catch {
    log.warn(
      `${SITE}: the kept database's key could not be read — clearing nothing more, so it stays with the file`,
    );
    throw resetIncompleteError(SITE, "the kept database's key could not be read");
  }
}

/** Gives the rows of the accounts whose database stays. */
async function removeAccountSecrets(keptKeys: readonly string[]): Promise<DiscoveredAccount[]> {
  try {
    const shown = await loadStoredAccounts();
    for (const entry of [...shown, ...(await loadHiddenAccounts())]) {
      await removeHasPinIdentityFlag(entryOwnerEmail(entry)).catch(() => undefined);
      for (const key of keysOf(entry)) {
        // With kept keys A and E, an entry with keys B and E loses what is stored under B but not
        // under E. Its credentials go for both keys, and its row is still returned because E
        // matches.
        if (!keptKeys.includes(key)) await secureStorage.removeEnvScoped(key).catch(() => undefined);
        await removeAccountCredentials(key).catch(() => undefined);
      }
    }
    // Hidden accounts go through the loop above as well, but only shown rows are returned, since
    // the caller writes the result to the list of shown accounts.
    return shown.filter((entry) => keysOf(entry).some((key) => keptKeys.includes(key)));
  } catch (error) {
    log.warn(`${SITE}: per-env key purge failed (continuing):`, errorMessage(error));
    return [];
  }
}

const keysOf = (entry: DiscoveredAccount) => [accountKeyOfEntry(entry), environmentKeyFor(entry.env)];

/** The first step of every start. This platform removes an installation's data with the installation. */
export async function clearLeftoverInstallDataOnFirstLaunch(): Promise<void> {}
