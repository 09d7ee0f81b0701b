// @vitest-environment jsdom
import '../../../tests/support/installedBrowserGlobals';
import { act, renderHook } from '@testing-library/react';
import { beforeEach, expect, it, vi } from 'vitest';
import { ToastContext } from '../../components/toasts/toastContext';
import {
  checkTrackedSeries,
  type EndedGeneration,
} from '../../services/sessions/series/SeriesGenerationTracker';
import { syncService } from '../../services/sync/syncService';
import { useSeriesResults } from './useSeriesResults';

// Checks in which order and at what moment useSeriesResults fetches sessions and shows toasts. The
// tracker is mocked, and the sync calls are promises that each test ends by hand, so that
// something can happen while the hook waits.
vi.mock('../../services/sessions/series/SeriesGenerationTracker');

const showToast = vi.fn();
const checkSeries = () =>
  renderHook(useSeriesResults, {
    wrapper: ({ children }) => (
      <ToastContext.Provider value={{ showToast, hideToast: vi.fn() }}>{children}</ToastContext.Provider>
    ),
  });

/**
 * Stands in for one check only, and waits for the callback as the hook does its fetching and
 * telling in there.
 */
const endSeries = (...ended: EndedGeneration[]) =>
  vi.mocked(checkTrackedSeries).mockImplementationOnce(async (tell) => {
    await tell?.(ended);
    return ended;
  });

beforeEach(() => {
  showToast.mockClear();
  vi.spyOn(syncService, 'getIsReachable').mockReturnValue(true);
});

it('tells about series that ended also when the connection is lost meanwhile, failures last', async () => {
  // The stalled series comes first on purpose: the expected order shows that the hook sorts.
  endSeries({ state: 'stalled' }, { state: 'complete', count: 4 });
  const isOnline = vi.spyOn(syncService, 'getIsOnline').mockReturnValue(true);
  let endSync = () => {};
  vi.spyOn(syncService, 'sync').mockReturnValue(
    new Promise((resolve) => {
      endSync = resolve;
    }),
  );
  const { rerender } = checkSeries();
  // Lets waiting promises run, so that the check is under way before the connection goes.
  await act(async () => {});
  isOnline.mockReturnValue(false);
  rerender();
  // Only now does sync end, with the hook already redrawn offline.
  await act(async () => endSync());
  expect(showToast.mock.calls.map(([{ variant }]) => variant)).toEqual(['success', 'warning']);
});

it('brings the new sessions also when a sync runs that may have asked for them too early', async () => {
  endSeries({ state: 'complete', count: 4 });
  vi.spyOn(syncService, 'getIsOnline').mockReturnValue(true);
  let isRunning = true;
  let endRunning = () => {};
  vi.spyOn(syncService, 'waitForSyncSettled').mockReturnValue(
    new Promise((resolve) => {
      endRunning = () => {
        isRunning = false;
        resolve();
      };
    }),
  );
  let hasPulled = false;
  vi.spyOn(syncService, 'sync').mockImplementation(async () => {
    // Becomes true only if sync is called after the running one has ended; a call that came too
    // early leaves it false.
    hasPulled ||= !isRunning;
  });
  checkSeries();
  await act(async () => {});
  await act(async () => endRunning());
  // One toast, and new sessions fetched after the earlier sync.
  expect([hasPulled, showToast.mock.calls.length]).toEqual([true, 1]);
});
