/*
 * Runs `onSyncLanded` against a stub of the sync service and the real row counters, on fake
 * timers. A test subscribes, sends statuses through `scheduler.emit`, moves time on by hand and
 * counts the callback's calls.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { SyncStatus } from './syncService';

const scheduler = vi.hoisted(() => ({ emit: (_status: string): void => undefined }));
vi.mock('./syncService', () => ({
  syncService: {
    getStatus: () => 'idle',
    onStatusChange(listener: (status: string) => void) {
      // Holds one listener: a later subscription takes the place of an earlier one.
      scheduler.emit = listener;
      return () => {
        scheduler.emit = () => undefined;
      };
    },
  },
}));

const { onSyncLanded } = await import('./onSyncLanded');
const { noteWrittenRows } = await import('./cycle/pullCounters');

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

const emit = (...statuses: SyncStatus[]) => {
  for (const status of statuses) scheduler.emit(status);
};

it('calls once for each sync that brought something', () => {
  const callback = vi.fn();
  onSyncLanded(callback);
  const calls = (rows: number, ...statuses: SyncStatus[]) => {
    callback.mockClear();
    noteWrittenRows(rows);
    emit(...statuses);
    // Outlasts the quiet period of 500 ms, so that no case leaves a call owed to the next.
    vi.advanceTimersByTime(1000);
    return callback.mock.calls.length;
  };
  // The repeated status is no change, and `completed` counts even without rows.
  expect(calls(0, 'syncing', 'completed', 'completed')).toBe(1);
  expect(calls(0, 'syncing', 'error')).toBe(0);
  expect(calls(3, 'syncing', 'error')).toBe(1);
  // Changes that are pushed later bring nothing, and a download of history ends like them.
  expect(calls(0, 'idle', 'pushingChanges', 'idle')).toBe(0);
  expect(calls(3, 'pullingChanges', 'idle')).toBe(1);
  expect(calls(3, 'syncing', 'offline')).toBe(0);
});

it('gathers the calls of quick syncs, and never drops the last', () => {
  const callback = vi.fn();
  const end = onSyncLanded(callback);
  for (let sync = 0; sync < 4; sync += 1) {
    emit('syncing', 'completed');
    vi.advanceTimersByTime(100);
  }
  // The first sync calls at 0 ms; those at 100, 200 and 300 ms share one call at 500.
  expect(callback).toHaveBeenCalledTimes(1);
  vi.advanceTimersByTime(100);
  expect(callback).toHaveBeenCalledTimes(2);

  emit('syncing', 'completed');
  // Ending drops the call that is owed.
  end();
  vi.advanceTimersByTime(1000);
  expect(callback).toHaveBeenCalledTimes(2);
});
