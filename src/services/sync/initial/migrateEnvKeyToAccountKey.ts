// Copies the secrets that an older version stored for a whole environment to one of its accounts, unless they may belong
// to an account that was put away.

import { accountKeyFor, type DiscoveredEnv, environmentKeyFor } from '../../../config/environmentKeys';
import { dbKeyStorageKey, STORAGE_KEYS, userIdStorageKey } from '../../../config/storageKeys';
import { logger } from '../../../ground/logger/logger';
import { secureStorage } from '../../../ground/storage/secureStorage';
import { accountListIncludes, parseAccountListStrict } from '../../accounts/records/accountLists';

const log = logger.child('InitialSyncService.web');

/**
 * Handles the database key and the user id one at a time, each with its own catch, so a failure
 * with one doesn't keep the other from being copied. The environment's entries stay where they
 * are.
 */
export async function migrateEnvKeyToAccountKey(env: DiscoveredEnv, email: string): Promise<void> {
  const environmentKey = environmentKeyFor(env);
  const accountKey = accountKeyFor(env, email);
  // With equal keys, source and target would be the same entry. This is compared first, so the
  // list isn't read for nothing.
  if (environmentKey === accountKey || !(await mayCopy(env, environmentKey))) return;
  for (const storageKeyOf of [dbKeyStorageKey, userIdStorageKey]) {
    try {
      const value = await secureStorage.getStrict(storageKeyOf(environmentKey));
      // An account's own value is never overwritten, which makes a second run harmless. If this
      // read throws, the write below is skipped as well.
      if (!value || (await secureStorage.getStrict(storageKeyOf(accountKey)))) continue;
      await secureStorage.set(storageKeyOf(accountKey), value);
    } catch (error) {
      log.warn(`migrateEnvKeyToAccountKey: copy failed for "${env.name}" (continuing):`, error);
    }
  }
}

async function mayCopy(env: DiscoveredEnv, environmentKey: string): Promise<boolean> {
  const { HIDDEN_ACCOUNTS } = STORAGE_KEYS;
  try {
    const putAway = parseAccountListStrict(await secureStorage.getStrict(HIDDEN_ACCOUNTS), HIDDEN_ACCOUNTS);
    if (!accountListIncludes(putAway, environmentKey)) return true;
    log.note(`migrateEnvKeyToAccountKey: "${env.name}" may belong to a put-away account — not copying it`);
  } catch (error) {
    log.warn('migrateEnvKeyToAccountKey: could not read the put-away accounts — not copying', error);
  }
  // Reached after a hit in the list and after a failed read alike: doubt counts as a no.
  return false;
}
