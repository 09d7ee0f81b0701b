// How the sync stands, for screens: follows the scheduler, and keeps the last error until a sync completes.

import { create } from 'zustand';
import { onPersistFailure, onPersistRecovered } from '../database/connection/persistNotice';
import { registerStoreReset } from '../ground/platform/StoreResetRegistry';
import { isRecordedTableMissing } from '../services/sync/backfill/historyBounds';
import { onSentApart } from '../services/sync/countUnsyncedWork';
import type { PullRefusalKind } from '../services/sync/cycle/pullRefusal';
import {
  clearDroppedClinicalData,
  DROPPED_CLINICAL_DATA_MESSAGE,
  readDroppedClinicalDataMessage,
} from '../services/sync/status/droppedClinicalData';
import { type SyncStatus, syncService } from '../services/sync/syncService';
import { PERSIST_FAILURE_MESSAGE } from './syncMessages';

// For callers outside this program.
export { onSyncLanded } from '../services/sync/onSyncLanded';
export * from './syncMessages';

export interface SyncState {
  readonly status: SyncStatus;
  /** A sync or a download of history runs. */
  readonly syncInFlight: boolean;
  /** ISO time of the last completed sync. */
  readonly lastSyncTimestamp: string | null;
  /** Tables that the last pull left unfinished. */
  readonly incompleteTables: number;
  /** Changes and signatures that have not reached the server. */
  readonly pendingChanges: number;
  readonly isDataStale: boolean;
  /** The last finished sync failed. */
  readonly hasSyncError: boolean;
  readonly pullRefusal: PullRefusalKind | null;
  readonly pullRefusalEmail: string | null;
  readonly pullRefusalLinkSent: boolean;
  readonly hasDroppedClinicalData: boolean;
  /** Of the notice about it. */
  readonly droppedClinicalDataText: string;
  /** Text of a banner. */
  readonly saveError: string | null;
}

export type SyncTrouble = Pick<
  SyncState,
  'hasSyncError' | 'pullRefusal' | 'pullRefusalEmail' | 'pullRefusalLinkSent'
>;

export interface SyncActions {
  /** "Sync now". */
  triggerSync(): Promise<void>;
  refreshPendingChanges(): Promise<void>;
  refreshDroppedClinicalData(): Promise<void>;
  dismissDroppedClinicalData(): Promise<void>;
  setSaveError(text: string): void;
  clearSaveError(): void;
  reset(): void;
}

const NO_REFUSAL = { pullRefusal: null, pullRefusalEmail: null, pullRefusalLinkSent: true } as const;

const BLANK_STATE: Omit<SyncState, 'syncInFlight'> = {
  status: 'idle',
  lastSyncTimestamp: null,
  incompleteTables: 0,
  pendingChanges: 0,
  isDataStale: false,
  hasSyncError: false,
  ...NO_REFUSAL,
  hasDroppedClinicalData: false,
  droppedClinicalDataText: DROPPED_CLINICAL_DATA_MESSAGE,
  saveError: null,
};

const readScheduler = () => ({
  lastSyncTimestamp: syncService.getLastSyncTimestamp(),
  incompleteTables: syncService.getIncompleteTableCount(),
});

export const useSyncStore = create<SyncState & SyncActions>((set, get) => ({
  ...BLANK_STATE,
  ...readScheduler(),
  syncInFlight: syncService.syncInFlight,
  isDataStale: syncService.isDataStale(),

  async triggerSync() {
    set({ saveError: null });
    await syncService.sync('manual', true);
    const count = await syncService.getPendingChangeCount();
    set({
      ...readScheduler(),
      ...(count !== null && { pendingChanges: count }),
      isDataStale: syncService.isDataStale(),
    });
  },

  async refreshPendingChanges() {
    const count = await syncService.getPendingChangeCount();
    set({
      ...readScheduler(),
      ...(count !== null && { pendingChanges: count }),
    });
  },

  async refreshDroppedClinicalData() {
    const text = await readDroppedClinicalDataMessage();
    const { hasDroppedClinicalData, droppedClinicalDataText } = get();
    if (text === null) {
      if (hasDroppedClinicalData) set({ hasDroppedClinicalData: false });
    } else if (!hasDroppedClinicalData || text !== droppedClinicalDataText) {
      set({ hasDroppedClinicalData: true, droppedClinicalDataText: text });
    }
  },

  async dismissDroppedClinicalData() {
    set({ hasDroppedClinicalData: false });
    await clearDroppedClinicalData();
  },

  setSaveError: (saveError) => set({ saveError }),
  clearSaveError: () => set({ saveError: null }),
  reset: () => set({ ...BLANK_STATE, syncInFlight: syncService.syncInFlight }),
}));

/** For screens that only tell of syncs that failed: a working one changes the rest of the state several times. */
export const syncTrouble = (state: SyncState): SyncTrouble => ({
  hasSyncError: state.hasSyncError,
  pullRefusal: state.pullRefusal,
  pullRefusalEmail: state.pullRefusalEmail,
  pullRefusalLinkSent: state.pullRefusalLinkSent,
});

/** For lists: they also lack something after a sync that went without a table which the server keeps failing to give. */
export const listTrouble = (state: SyncState): SyncTrouble => ({
  ...syncTrouble(state),
  hasSyncError: state.hasSyncError || isRecordedTableMissing(),
});

function outcomeOf(status: SyncStatus): Partial<SyncState> {
  if (status === 'completed') return { hasSyncError: false, ...NO_REFUSAL };
  if (status !== 'error') return {};
  return {
    hasSyncError: true,
    pullRefusal: syncService.getPullRefusal(),
    pullRefusalEmail: syncService.getPullRefusalEmail(),
    pullRefusalLinkSent: syncService.getPullRefusalLinkSent(),
  };
}

syncService.onStatusChange((status) => {
  const { syncInFlight } = syncService;
  const store = useSyncStore.getState();
  // Progress alone is no news here.
  if (status === store.status && syncInFlight === store.syncInFlight) return;
  useSyncStore.setState({ status, syncInFlight, ...readScheduler(), ...outcomeOf(status) });
  void store.refreshPendingChanges();
  void store.refreshDroppedClinicalData();
});

onSentApart(() => void useSyncStore.getState().refreshPendingChanges());

let unfollowAge: () => void = () => undefined;

/** The scheduler forgets who follows the age of the data when it turns to another account. */
function followAge(): void {
  unfollowAge();
  unfollowAge = syncService.onStaleChange((isDataStale) => useSyncStore.setState({ isDataStale }));
}

followAge();

onPersistFailure(() => useSyncStore.setState({ saveError: PERSIST_FAILURE_MESSAGE }));
onPersistRecovered(() => {
  if (useSyncStore.getState().saveError === PERSIST_FAILURE_MESSAGE) {
    useSyncStore.setState({ saveError: null });
  }
});

registerStoreReset('syncStore', () => {
  useSyncStore.getState().reset();
  followAge();
});
