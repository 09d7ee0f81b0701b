// Removes what older layouts and the preferences hold of an account. Bytes that are not proved to be its own stay, and
// then so do its preferences: they belong to the data.

import { ENV_SCOPED_PREF_KEY_BASES } from '../../../config/storageKeys';
import { blobKeyForEnv, plainKeyForEnv } from '../../../database/files/slotKeys';
import { deleteSlotUnlessHeldForOthers } from '../../../database/files/slots';
import { envKey } from '../../../ground/environment/accountStorageNames';
import { logger } from '../../../ground/logger/logger';
import { preferencesStorage } from '../../../ground/storage/preferencesStorage';
import { movedCheckKey, owedPushKey } from '../repair/movedDatabaseMarks';
import { pendingPollUrlKey } from './serverBuildLeftovers';

const log = logger.child('InitialSyncService.web');

/** False when something was kept. `suffix` names the slots and preferences; the accounts may own the slots. */
export async function clearEnvStorage(
  suffix: string,
  accounts: readonly string[],
  owner: string = suffix,
): Promise<boolean> {
  const plainSlot = plainKeyForEnv(suffix);
  let isCleared = true;
  // A failure on the download does not end the loop, so the database slot still gets its turn.
  for (const slot of [blobKeyForEnv(suffix), plainSlot]) {
    try {
      const outcome = await deleteSlotUnlessHeldForOthers(slot, accounts);
      // Another account's bytes say nothing about this one, so `isCleared` stays true and the
      // preferences below still go.
      if (outcome === 'kept-for-others') {
        log.warn(
          "clearEnvStorage: the shared slot holds another account's kept database — kept, not deleted",
        );
      } else if (outcome === 'kept-unproven') {
        log.warn(
          "clearEnvStorage: the shared slot's owners record cannot say whose bytes it holds — kept, not deleted",
        );
        // Only an unproven database holds the preferences back. If the download is "kept-unproven"
        // and the database is deleted, the result is still true; a deletion that throws gives
        // false for either slot.
        if (slot === plainSlot) isCleared = false;
      }
    } catch (error) {
      log.warn(`clearEnvStorage: failed to delete persisted DB bytes "${slot}":`, error);
      isCleared = false;
    }
  }
  if (!isCleared) return false;
  // The marks are filed under the account key and the preferences under the suffix. The two differ
  // when a caller passes its own `owner`.
  await clearMovedDatabaseMarks(owner, 'clearEnvStorage');
  await clearEnvPrefs(suffix);
  return true;
}

/**
 * Can be called without clearing the slots; its log lines name `clearEnvStorage` even then.
 */
export async function clearEnvPrefs(suffix: string): Promise<void> {
  const keys = ENV_SCOPED_PREF_KEY_BASES.map((base) => envKey(base, suffix));
  for (const key of [...keys, pendingPollUrlKey(suffix)]) {
    await removePreference(key, `clearEnvStorage: failed to remove pref "${key}":`);
  }
}

/**
 * `site` only names the caller in the log.
 */
export async function clearMovedDatabaseMarks(accountKey: string, site: string): Promise<void> {
  await removePreference(owedPushKey(accountKey), `${site}: could not clear the owed push mark:`);
  await removePreference(movedCheckKey(accountKey), `${site}: could not clear the moved-database note:`);
}

/**
 * Swallows the error so that one stubborn key does not keep the others from being removed. A true
 * result of `clearEnvStorage` therefore does not promise that every preference is gone.
 */
async function removePreference(key: string, failure: string): Promise<void> {
  try {
    await preferencesStorage.removeAsync(key);
  } catch (error) {
    log.warn(failure, error);
  }
}
