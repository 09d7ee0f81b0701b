// @vitest-environment jsdom
import '../../../tests/support/installedBrowserGlobals';
import { act, renderHook } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { ToastContext } from '../../components/toasts/toastContext';
import { checkTrackedSeries } from '../../services/sessions/series/SeriesGenerationTracker';
import { syncService } from '../../services/sync/syncService';
import { useSeriesResults } from './useSeriesResults';

vi.mock('../../services/sessions/series/SeriesGenerationTracker');

it('tells about series that ended also when the connection is lost meanwhile, failures last', async () => {
  vi.mocked(checkTrackedSeries).mockResolvedValueOnce([
    { state: 'stalled' },
    { state: 'complete', count: 4 },
  ]);
  const isOnline = vi.spyOn(syncService, 'getIsOnline').mockReturnValue(true);
  vi.spyOn(syncService, 'getIsReachable').mockReturnValue(true);
  let endSync = () => {};
  vi.spyOn(syncService, 'sync').mockReturnValue(
    new Promise((resolve) => {
      endSync = resolve;
    }),
  );
  const showToast = vi.fn();
  const { rerender } = renderHook(useSeriesResults, {
    wrapper: ({ children }) => (
      <ToastContext.Provider value={{ showToast, hideToast: vi.fn() }}>{children}</ToastContext.Provider>
    ),
  });
  await act(async () => {});
  isOnline.mockReturnValue(false);
  rerender();
  await act(async () => endSync());
  expect(showToast.mock.calls.map(([{ variant }]) => variant)).toEqual(['success', 'warning']);
});
