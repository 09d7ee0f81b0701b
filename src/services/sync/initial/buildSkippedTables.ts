// The tables that the first build of an account's database had to go without. Each stays listed until its own full
// re-pull has completed.

import { STORAGE_KEYS } from '../../../config/storageKeys';
import { envKey } from '../../../ground/environment/accountStorageNames';
import { logger } from '../../../ground/logger/logger';
import { preferencesStorage } from '../../../ground/storage/preferencesStorage';
import { owedRepulls } from '../pull/owed/owedRepulls';
import { isTableEnabled } from '../pull/requests/isTableEnabled';

const log = logger.child('clientInitialSync');
const storageKey = (): string => envKey(STORAGE_KEYS.BUILD_SKIPPED_TABLES);

export async function storeBuildSkippedTables(tables: readonly string[]): Promise<void> {
  try {
    await preferencesStorage.setObjectAsync(storageKey(), tables);
  } catch (error) {
    log.warn('[sync] storing the tables the build skipped failed', error);
  }
}

export async function clearBuildSkippedTable(table: string): Promise<void> {
  const skipped = readBuildSkippedTables();
  if (skipped.includes(table)) await storeBuildSkippedTables(skipped.filter((other) => other !== table));
}

/** Whether configuration that the build went without is still on its way. */
export async function isBuildSkippedConfigOwed(): Promise<boolean> {
  await preferencesStorage.init().catch(() => undefined);
  const skipped = readBuildSkippedTables();
  return owedRepulls().some(({ table }) => skipped.includes(table) && isTableEnabled(table));
}

function readBuildSkippedTables(): string[] {
  const stored = preferencesStorage.getObject(storageKey());
  return Array.isArray(stored) ? stored.filter((table) => typeof table === 'string') : [];
}
