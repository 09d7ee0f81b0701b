/*
 * Writes a database key into the slot of the resolved account and reports true. Without a resolved
 * account it writes nothing and reports false, but it first clears a different key out of the slot
 * named after the environment.
 */
import { dbKeyStorageKey } from '../../../config/storageKeys';
import {
  getAccountKey,
  getEnvironmentName,
  isAccountKeyResolved,
} from '../../../ground/environment/environments';
import { logger } from '../../../ground/logger/logger';
import { secureStorage } from '../../../ground/storage/secureStorage';

const log = logger.child('databaseKeyService');

/** True when the key was written for the open account; false while no account is resolved. */
export async function mirrorKeyIntoResolvedAccountSlot(key: string, label: string): Promise<boolean> {
  if (isAccountKeyResolved()) {
    await secureStorage.set(dbKeyStorageKey(getAccountKey()), key);
    return true;
  }
  log.info(
    `${label}: account not resolved — NOT pairing the key into an account slot derived from the fallback env; the unscoped slot holds it until adoption pairs it`,
  );
  const fallbackSlot = dbKeyStorageKey(getEnvironmentName());
  // A keychain that can't be read or changed here ends in a warning and false, while a failed
  // write for a resolved account reaches the caller.
  try {
    const fallbackKey = await secureStorage.getStrict(fallbackSlot);
    if (fallbackKey && fallbackKey !== key) {
      await secureStorage.remove(fallbackSlot);
      log.info(
        `${label}: removed a different key from ${fallbackSlot} — it would have outranked and hidden the authoritative key`,
      );
    }
  } catch (error) {
    log.warn(`${label}: could not clean up ${fallbackSlot}`, error);
  }
  return false;
}
