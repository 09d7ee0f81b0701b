// Connects a window in which people sign in, switch and sign out: everything is real but the session services, which are
// many, and of which a device without sessions needs none. To be called once for each fresh set of modules.
import axios from 'axios';
import type { AccountParts } from '../../src/services/accounts/accountParts';
import { queryStandIns } from './database/queryStandIns';
import { noSessionState } from './noSessionState';
import { syncStandIns } from './syncStandIns';

export async function connectAuthParts() {
  const { refuseForeignAnswers } = await import('../../src/services/http/refuseForeignAnswers');
  refuseForeignAnswers(axios);

  const { useAuthStore: auth } = await import('../../src/stores/auth/useAuthStore');
  const { useEnvPickerStore: envPicker } = await import('../../src/stores/auth/useEnvPickerStore');
  const { useSupportSessionStore: supportSession } = await import(
    '../../src/stores/auth/useSupportSessionStore'
  );
  const { syncService } = await import('../../src/services/sync/syncService');

  const { connectFlags } = await import('../../src/ground/flags/serverFeatureFlagService');
  const { auth0Service } = await import('../../src/services/auth/provider/auth0Service');
  const { bearerHeaders } = await import('../../src/services/auth/credentials/bearerHeaders');
  const { onSyncLanded } = await import('../../src/services/sync/onSyncLanded');
  connectFlags({
    // The method is looked up on the service at each call, so one that a test puts in its place
    // later is used.
    getAccessToken: () => auth0Service.getAccessToken(),
    headersFor: bearerHeaders,
    onSyncLanded,
  });

  const { connectDatabase } = await import('../../src/database/base/databaseParts');
  const { databaseKeyService } = await import('../../src/services/auth/keys/databaseKeyService');
  const { withAccountLifecycle } = await import('../../src/services/accounts/accountLifecycle');
  const { databaseService } = await import('../../src/database/databaseService');
  const owed = await import('../../src/services/sync/pull/owed/owedRepulls');
  // The module's functions go in under their own names, and its loader also under the name by
  // which the database asks for it.
  connectDatabase({
    databaseKeys: databaseKeyService,
    owedRepulls: { ...owed, readOwedFullRepulls: owed.loadOwedRepulls },
    withAccountLifecycle,
    countUnsyncedWorkInFile: (key) => databaseService.countUnsyncedWorkInFile(key),
  });

  const { connectQueries } = await import('../../src/queries/queryParts');
  connectQueries({
    ...queryStandIns,
    // Read from the store at each call, so a query after a switch of user sees the new one without
    // connecting again.
    signedInUserId: () => auth.getState().userId,
    pushAfterMutation: () => syncService.pushAfterMutation(),
  });

  const { connectSync } = await import('../../src/services/sync/syncParts');
  const { emailDatabaseService } = await import(
    '../../src/services/accounts/supportCopies/emailDatabaseService'
  );
  const { deviceJobsService } = await import('../../src/services/accounts/deviceJobs/deviceJobsService');
  connectSync({
    ...syncStandIns,
    pollDeviceJobs: () => deviceJobsService.poll(),
    // The third argument is left undefined so that the options land in the fourth place.
    sendSupportCopy: (error, failedPushes, options) =>
      emailDatabaseService.emailDatabase(error, failedPushes, undefined, options),
  });

  const accounts = await import('../../src/services/accounts/accountParts');
  accounts.connectAccounts({
    ...noSessionState,
    auth,
    envPicker,
    supportSession,
    endSupportSession: async () => undefined,
  });
  (await import('../../src/services/accounts/installFrozenWriteRefusal')).installFrozenWriteRefusal();

  // The given parts are laid over those in place at the time of the call, so a test names only
  // what it changes.
  return {
    /** Replaces what the account operations get from stores and session services. */
    connectAccounts: (parts: Partial<AccountParts>) =>
      accounts.connectAccounts({ ...accounts.accountParts, ...parts }),
  };
}
