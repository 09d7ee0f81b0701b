// A build starts from nothing: what an earlier build left, and what is noted about an earlier database of the account,
// would make later pulls skip rows that this one never brought.

import { STORAGE_KEYS } from '../../../config/storageKeys';
import { quoteIdentifier } from '../../../database/base/quoteIdentifier';
import type { SqlCommand } from '../../../database/base/types';
import { databaseService } from '../../../database/databaseService';
import { SYNCED_TABLES } from '../../../database/tables/syncedTables';
import { envKey } from '../../../ground/environment/accountStorageNames';
import { preferencesStorage } from '../../../ground/storage/preferencesStorage';
import { setClientBuildUnfinished } from './clientBuildMark';

/** What only holds for the database that it was noted for. */
const NOTES_OF_A_DATABASE = [
  STORAGE_KEYS.LAST_ODATA_PULL_TIMESTAMP,
  STORAGE_KEYS.PULL_PROGRESS,
  STORAGE_KEYS.BACKDATED_SYNC_CHECKPOINT,
  STORAGE_KEYS.HISTORICAL_SYNC_FLOOR,
  STORAGE_KEYS.HISTORY_START,
  STORAGE_KEYS.HAS_COMPLETED_INITIAL_SYNC,
] as const;

/**
 * "keep": the file was there and is worth more than a new build, because it is whole or has changes that were never
 * sent. A sync brings what it lacks.
 */
export async function prepareForBuild(): Promise<'build' | 'keep'> {
  if (await holdsWork()) return 'keep';
  await setClientBuildUnfinished();
  for (const key of NOTES_OF_A_DATABASE) await preferencesStorage.removeAsync(envKey(key));
  // Rows that the server has deleted since an earlier build would never be heard of again.
  await databaseService.executeBatch(
    SYNCED_TABLES.map((table): SqlCommand => [`DELETE FROM ${quoteIdentifier(table)}`, []]),
  );
  return 'build';
}

async function holdsWork(): Promise<boolean> {
  await preferencesStorage.init();
  await databaseService.ensurePendingChangesTable();
  if ((await databaseService.getPendingChangeCount()) > 0) return true;
  const wasPulled = Boolean(preferencesStorage.getString(envKey(STORAGE_KEYS.LAST_ODATA_PULL_TIMESTAMP)));
  return wasPulled && (await databaseService.executeSql('SELECT 1 FROM contact LIMIT 1')).length > 0;
}
