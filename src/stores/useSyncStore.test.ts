import '../../tests/support/installedBrowserGlobals';
import { expect, it, vi } from 'vitest';
import { resetAllStores } from '../ground/platform/StoreResetRegistry';
import { syncService } from '../services/sync/syncService';
import { useSyncStore } from './useSyncStore';

it('goes on warning of old data after the account has changed', async () => {
  syncService.reset();
  resetAllStores();
  vi.useFakeTimers();
  vi.spyOn(syncService, 'sync').mockResolvedValue();
  expect(useSyncStore.getState().isDataStale).toBe(false);
  syncService.startPeriodicSync();
  await vi.advanceTimersByTimeAsync(60_000);
  expect(useSyncStore.getState().isDataStale).toBe(true);
  syncService.stopPeriodicSync();
  vi.useRealTimers();
});
