// @vitest-environment jsdom
import { renderHook, waitFor } from '@testing-library/react';
import type { ReactNode } from 'react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { ToastContext } from '../../../components/toasts/toastContext';
import { REPORT_EXPORT_TIMEOUT_MS } from '../../../config/constants';
import { ABC_DATE_RANGES } from '../../../services/observations/abcDisplay';
import { type AbcReportRequest, exportAbcReport } from '../../../services/reports/exportAbcReport';
import { useAbcReportExport } from './useAbcReportExport';

// Replaces the real export, so each test decides through the request when a report is ready.
vi.mock('../../../services/reports/exportAbcReport', () => ({ exportAbcReport: vi.fn() }));
const exporting = vi.mocked(exportAbcReport);
const HEADER = { learnerName: 'Mia Stone', objectiveTitle: 'ABC Observation', path: null, statusLabel: null };

let toasts: string[];
// The clock is fake, so the long timeout can be skipped, but it also moves along with real time,
// which waitFor needs for its repeated checks. The mocked export never settles: it stays under way
// until the hook ends it or the test calls onReady.
beforeEach(() => {
  vi.useFakeTimers({ shouldAdvanceTime: true });
  toasts = [];
  exporting.mockReset().mockReturnValue(new Promise(() => {}));
});
afterEach(() => vi.useRealTimers());

/**
 * The request of the latest export, read anew on each call. After a second export it no longer
 * gives the first one's signal.
 */
const request = () => exporting.mock.lastCall?.[0] as AbcReportRequest;
/**
 * Collects the toasts in place of a real provider and starts an export at once, so every test
 * begins with one running.
 */
const start = () => {
  const toastApi = {
    showToast: ({ message }: { message: string }) => void toasts.push(message),
    hideToast: () => {},
  };
  const wrapper = ({ children }: { children: ReactNode }) => (
    <ToastContext.Provider value={toastApi}>{children}</ToastContext.Provider>
  );
  const hook = renderHook(() => useAbcReportExport('objective', HEADER), { wrapper });
  hook.result.current.exportReport();
  return hook;
};

it('gives up after its time, but not once the report is ready', async () => {
  const { result } = start();
  // A second press during an export must not start another, hence the single call.
  result.current.exportReport();
  expect(exporting).toHaveBeenCalledTimes(1);
  expect(request().range.caption).toBe('Last 30 days');
  vi.advanceTimersByTime(REPORT_EXPORT_TIMEOUT_MS);
  await waitFor(() => expect(toasts.at(-1)).toBe("Couldn't export this report. Try again."));
  // Giving up also aborts the request's signal, so the work behind it can stop and not just the
  // waiting.
  expect(request().signal?.aborted).toBe(true);

  const allTime = ABC_DATE_RANGES.at(-1) as (typeof ABC_DATE_RANGES)[number];
  // The new range has to count for the export that follows directly, with no wait for a render in
  // between. That this export starts at all shows that the timeout ended the first one.
  result.current.setRange(allTime);
  result.current.exportReport();
  expect(request().range).toBe(allTime);
  // Being ready ends the time limit, though the export's promise is still pending. Twice the
  // timeout then passes without an abort or a toast about a failure.
  request().onReady?.();
  vi.advanceTimersByTime(2 * REPORT_EXPORT_TIMEOUT_MS);
  expect(request().signal?.aborted).toBe(false);
  expect(toasts.at(-1)).toBe('Report ready to share');
});

// Leaving the screen during an export cancels it, and the toast still appears because its provider
// belongs to the app and not to the hook.
it('ends with the screen', async () => {
  start().unmount();
  await waitFor(() => expect(toasts.at(-1)).toBe('Report export cancelled'));
});
