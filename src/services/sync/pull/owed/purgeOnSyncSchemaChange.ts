// A new version of the sync rules asks for everything again, and clears out rows that earlier versions kept after
// their deletion. Rows with a queued change stay: they are not on the server yet.

import { STORAGE_KEYS } from '../../../../config/storageKeys';
import { guardCurrentConnectionGeneration } from '../../../../database/base/connectionGeneration';
import { quoteIdentifier } from '../../../../database/base/quoteIdentifier';
import { databaseService } from '../../../../database/databaseService';
import { SYNCED_TABLES } from '../../../../database/tables/syncedTables';
import { envKey } from '../../../../ground/environment/accountStorageNames';
import { errorText } from '../../../../ground/logger/errorMessage';
import { logger } from '../../../../ground/logger/logger';
import { preferencesStorage } from '../../../../ground/storage/preferencesStorage';
import { rethrowIfSyncEnded } from '../../status/cancellation';
import { clearPullProgress, pullProgressKey } from '../pullProgress';
import { resetGlobalWatermark } from '../requests/globalWatermark';

/** Up to 7, devices kept a value that the server had emptied, and could miss rows when their clock was wrong. */
export const CURRENT_SYNC_SCHEMA_VERSION = 8;

const PURGES = [
  { rows: 'Deleted=1', condition: '"Deleted" = 1' },
  { rows: 'inactive statecode', condition: `(LOWER("statecode") = 'inactive' OR "statecode" = 1)` },
];

const log = logger.child('Sync');

/** Whether everything has to be pulled anew. */
export async function purgeOnSyncSchemaChange(): Promise<boolean> {
  const key = envKey(STORAGE_KEYS.SYNC_SCHEMA_VERSION);
  const stored =
    preferencesStorage.getString(key) ?? preferencesStorage.getString(STORAGE_KEYS.SYNC_SCHEMA_VERSION);
  const current = String(CURRENT_SYNC_SCHEMA_VERSION);
  if (stored === current) return false;
  log.info(`sync schema version changed (${stored ?? 'none'} → ${current}), forcing full re-pull`);
  if (stored !== undefined) {
    await clearPullProgress(pullProgressKey());
    await resetGlobalWatermark();
  }
  if (databaseService.isReady()) await purgeRows();
  await preferencesStorage.setStringAsync(key, current);
  return stored !== undefined;
}

async function purgeRows(): Promise<void> {
  const assertCurrentDatabase = guardCurrentConnectionGeneration();
  await databaseService.ensurePendingChangesTable();
  for (const table of SYNCED_TABLES) {
    const name = quoteIdentifier(table);
    for (const { rows, condition } of PURGES) {
      assertCurrentDatabase();
      try {
        await databaseService.executeSql(
          `DELETE FROM ${name} WHERE ${condition} AND NOT EXISTS
             (SELECT 1 FROM __pending_changes p WHERE p.tableName = ? AND p.recordId = ${name}.id)`,
          [table],
        );
        log.info(`purged ${rows} rows from ${table}`);
      } catch (error) {
        rethrowIfSyncEnded(error);
        log.note(`purge ${rows} skipped for ${table}: ${errorText(error)}`);
      }
    }
  }
}
