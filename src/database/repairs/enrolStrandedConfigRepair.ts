// Owes the two tables of target configuration one full re-pull for each account, in which the sync engine repairs
// rows that were left stranded on the device. Runs at every open until it has succeeded; it never fails the open.

import { STORAGE_KEYS } from '../../config/storageKeys';
import { envKey } from '../../ground/environment/accountStorageNames';
import { logger } from '../../ground/logger/logger';
import { preferencesStorage } from '../../ground/storage/preferencesStorage';
import { databaseParts } from '../base/databaseParts';
import type { OwedRepull } from '../base/owedRepulls';
import { tablesWhere } from '../tables/schema/TABLES';

const GOAL_TABLES = tablesWhere(({ strandedConfig }) => strandedConfig);

const log = logger.child('migrations');

export async function enrolStrandedConfigRepair(): Promise<void> {
  try {
    await preferencesStorage.init();
    const enrolled = envKey(STORAGE_KEYS.STRANDED_CONFIG_REPAIR_ENROLLED);
    if ((await preferencesStorage.earlyGetString(enrolled)) === 'true') return;
    const { oweFullRepull } = databaseParts.owedRepulls;
    const missing = await missingRepairs();
    if (!missing) {
      log.note('stranded-configuration repair: the owed set is unreadable — retrying next open');
      return;
    }
    await oweFullRepull(missing);
    if ((await missingRepairs())?.length !== 0) {
      log.note('stranded-configuration repair: the re-pull enrolment did not persist — retrying next open');
      return;
    }
    preferencesStorage.setString(enrolled, 'true');
    log.info('stranded-configuration repair: owed both goal tables a one-time full re-pull');
  } catch (error) {
    log.warn('stranded-configuration repair: could not enrol the re-pull', error);
  }
}

/** A table that is owed for another reason as well is pulled once for both. Null when the owed set can't be read. */
async function missingRepairs(): Promise<OwedRepull[] | null> {
  const owed = await databaseParts.owedRepulls.readOwedFullRepulls();
  if (!owed) return null;
  const missing = GOAL_TABLES.filter(
    (table) => !owed.some((entry) => entry.table === table && entry.repairsConfig !== false),
  );
  return missing.map((table) => ({
    table,
    awaitedColumn: owed.find((entry) => entry.table === table)?.awaitedColumn ?? null,
    repairsConfig: true,
  }));
}
