/*
 * Checks that the sync store still follows the scheduler after a reset, and that refreshing the
 * pending changes also brings the time of the last sync. The real scheduler runs with single
 * methods replaced.
 */
import '../../tests/support/installedBrowserGlobals';
import { expect, it, vi } from 'vitest';
import { STORAGE_KEYS } from '../config/storageKeys';
import { envKey } from '../ground/environment/accountStorageNames';
import { resetAllStores } from '../ground/platform/StoreResetRegistry';
import { preferencesStorage } from '../ground/storage/preferencesStorage';
import { syncService } from '../services/sync/syncService';
import { useSyncStore } from './useSyncStore';

it('goes on warning of old data after the account has changed', async () => {
  // The scheduler goes first: it drops its followers, and the store's reset then subscribes again.
  syncService.reset();
  resetAllStores();
  vi.useFakeTimers();
  // No real sync runs, so the data can only grow older.
  vi.spyOn(syncService, 'sync').mockResolvedValue();
  expect(useSyncStore.getState().isDataStale).toBe(false);
  syncService.startPeriodicSync();
  await vi.advanceTimersByTimeAsync(60_000);
  expect(useSyncStore.getState().isDataStale).toBe(true);
  syncService.stopPeriodicSync();
  vi.useRealTimers();
});

it('knows when an account that has just opened was synced, also while no sync can run', async () => {
  resetAllStores();
  const syncedAt = '2026-03-02T10:00:00.000Z';
  preferencesStorage.setString(envKey(STORAGE_KEYS.LAST_SYNC_TIMESTAMP), syncedAt);
  vi.spyOn(syncService, 'getPendingChangeCount').mockResolvedValue(0);
  // The time arrives with the count, without a status change.
  await useSyncStore.getState().refreshPendingChanges();
  expect(useSyncStore.getState().lastSyncTimestamp).toBe(syncedAt);
});
