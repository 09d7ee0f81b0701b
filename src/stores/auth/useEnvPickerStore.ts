// The accounts that the environment picker offers, and how far the database of each is. Both change together, so that a
// reader never sees an account without its progress.
import { create } from 'zustand';
import { type AccountKey, isUsableEnvironment } from '../../config/environmentKeys';
import { registerStoreReset } from '../../ground/platform/StoreResetRegistry';
import type { EnvPickerState, EnvSyncProgress } from '../../services/accounts/accountStores';
import { accountKeyOfEntry } from '../../services/accounts/records/accountLists';

/**
 * One shared object stands for every account without progress yet, so it must not be mutated;
 * setSyncProgress replaces an account's entry instead.
 */
const IDLE: EnvSyncProgress = { phase: 'idle' };

export const useEnvPickerStore = create<EnvPickerState>((set, get) => ({
  discoveredEnvs: [],
  syncProgress: {},

  // The progress map is rebuilt from the usable entries alone. An account that is still listed
  // keeps its phase, so finding it again does not put it back to idle, while one that has dropped
  // out loses its progress.
  setDiscoveredEnvs(entries) {
    const discoveredEnvs = entries.filter(({ env }) => isUsableEnvironment(env));
    const previous = get().syncProgress;
    const syncProgress: Record<AccountKey, EnvSyncProgress> = {};
    for (const entry of discoveredEnvs) {
      const key = accountKeyOfEntry(entry);
      syncProgress[key] = previous[key] ?? IDLE;
    }
    set({ discoveredEnvs, syncProgress });
  },

  appendDiscoveredEnv(entry) {
    const { discoveredEnvs, syncProgress } = get();
    const key = accountKeyOfEntry(entry);
    // An account that is already listed keeps its first entry and its place. The key decides, not
    // the object, so a second entry with the same key is ignored.
    if (!isUsableEnvironment(entry.env) || discoveredEnvs.some((other) => accountKeyOfEntry(other) === key)) {
      return;
    }
    set({
      discoveredEnvs: [...discoveredEnvs, entry],
      syncProgress: { ...syncProgress, [key]: syncProgress[key] ?? IDLE },
    });
  },

  // The key is not checked against the list. Progress that arrives before its account is kept, and
  // appendDiscoveredEnv then takes it over instead of idle.
  setSyncProgress(accountKey, progress) {
    set({ syncProgress: { ...get().syncProgress, [accountKey]: progress } });
  },

  clear() {
    set({ discoveredEnvs: [], syncProgress: {} });
  },
}));

registerStoreReset('envPickerStore', () => useEnvPickerStore.getState().clear());
