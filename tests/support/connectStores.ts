// Connects the real stores for a test of screens that has no database: `connectStores()`. What screens reach through them
// stays quiet: nothing is sent, and the device holds no drafts and no stopwatches.
import { connectQueries } from '../../src/queries/queryParts';
import { connectAccounts } from '../../src/services/accounts/accountParts';
import { connectSync } from '../../src/services/sync/syncParts';
import { useAuthStore } from '../../src/stores/auth/useAuthStore';
import { useEnvPickerStore } from '../../src/stores/auth/useEnvPickerStore';
import { useSupportSessionStore } from '../../src/stores/auth/useSupportSessionStore';
import { queryStandIns } from './database/queryStandIns';
import { noSessionState } from './noSessionState';
import { syncStandIns } from './syncStandIns';

export function connectStores(): void {
  connectQueries({ ...queryStandIns, signedInUserId: () => useAuthStore.getState().userId });
  connectSync(syncStandIns);
  connectAccounts({
    ...noSessionState,
    auth: useAuthStore,
    envPicker: useEnvPickerStore,
    supportSession: useSupportSessionStore,
    endSupportSession: async () => undefined,
  });
}
