// What the account layer asks and does about an account's local database from outside: is there one, make its key known,
// delete it, adopt one of an older layout. A new database is built by `runClientInitialSync`.

import { getAccountKey } from '../../../ground/environment/environments';
import { adoptLegacyAccountState } from './adoptLegacyAccountState';
import { clearEnvPrefs, clearEnvStorage } from './clearAccountStorage';
import { migrateLegacyDbToEnv, undoLegacyDbMove } from './legacyDownloadMove';
import { migrateEnvKeyToAccountKey } from './migrateEnvKeyToAccountKey';
import { executeForEnv } from './prepareEnvironment';
import { hasCompletedInitialSyncForEnv, hasLegacyLocalDb } from './provisionedDatabase';
import { deleteEnvStorageStrict, reset, resetEnvs } from './removeAccountDatabases';
import { clearContinuation, pendingPollUrlKey } from './serverBuildLeftovers';

const isNever = async (): Promise<boolean> => false;

export const initialSyncService = {
  hasCompletedInitialSyncForEnv,
  provisionedDbExistsForEnv: hasCompletedInitialSyncForEnv,
  /** Of the open account. */
  hasCompletedInitialSync: (): Promise<boolean> => hasCompletedInitialSyncForEnv(getAccountKey()),
  hasLegacyLocalDb,
  hasLegacySharedDb: hasLegacyLocalDb,

  executeForEnv,
  clearContinuation,
  pendingPollUrlKey,

  reset,
  resetEnvs,
  deleteEnvStorageStrict,
  clearEnvStorage,
  clearEnvPrefs,

  adoptLegacyAccountState,
  migrateLegacyDbToEnv,
  undoLegacyDbMove,
  migrateEnvKeyToAccountKey,

  // Only installations with database files of their own have something to adopt here.
  recordLegacyDbOwnerIfUnknown: async (): Promise<void> => undefined,
  migrateLegacyEnvKeyState: async (): Promise<void> => undefined,
  adoptLegacyLayoutForActiveAccount: isNever,
  adoptExistingDbForActiveAccount: isNever,
  adoptBareLegacyDbForDiscovered: isNever,
  adoptBareLegacyDbInto: isNever,
  legacyDbBelongsTo: isNever,
  legacyOwnerUnambiguous: (): boolean => false,
};
