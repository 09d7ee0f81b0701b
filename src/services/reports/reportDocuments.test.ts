// @vitest-environment jsdom
import { Alert } from 'react-native';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { type Download, recordDownloads } from '../../../tests/support/window/downloads';
import { refuseBySystem } from '../../../tests/support/window/refuseBySystem';
import { useAuthStore } from '../../stores/auth/useAuthStore';
import { printReportHtml } from './printReportHtml';
import { saveReportDocument } from './saveReportDocument';

/**
 * Runs both ways of handing over a report against a simulated page and checks what reaches the
 * user: a recorded download, an alert or a print frame. Each test starts with fake timers and a
 * fresh list of downloads, and the desktop bridge is removed afterwards, since its presence
 * decides whether a file is made or the page is printed. Tests that wait for a person steer the
 * auth store or the page's visibility while the save is still pending.
 */
const page = globalThis as { __reportPdf?: unknown };
let downloads: Download[];

beforeEach(() => {
  vi.useFakeTimers();
  downloads = recordDownloads();
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  delete page.__reportPdf;
});

describe('a finished document', () => {
  const request = { bytes: new Uint8Array(3), filename: 'Sheet.pdf', mimeType: 'application/pdf' };

  it('is downloaded, and stays readable until the download is through', async () => {
    await saveReportDocument(request);
    expect(downloads).toEqual([{ filename: 'Sheet.pdf', type: 'application/pdf', size: 3 }]);
    expect(document.querySelector('a')).toBeNull();
    // 39,000 ms plus the 1,000 below reach exactly the 40,000 for which the object URL is kept, so
    // both sides of the limit are checked.
    vi.advanceTimersByTime(39_000);
    expect(URL.revokeObjectURL).not.toHaveBeenCalled();
    vi.advanceTimersByTime(1000);
    expect(URL.revokeObjectURL).toHaveBeenCalledOnce();
  });

  // The last value is the number of downloads expected: unlocking releases the file, signing out
  // ends the wait without one.
  it.each([
    ['is back', { isLocked: false }, 1],
    ['is signed out', { isAuthenticated: false }, 0],
  ])('waits behind the lock until its person %s', async (_case, change, count) => {
    useAuthStore.setState({ isAuthenticated: true, isLocked: true });
    const onReady = vi.fn();
    const saving = saveReportDocument({ ...request, onReady });
    // Advancing by 0 lets pending promises run. Without it the zeros below would hold merely
    // because nothing had started yet.
    await vi.advanceTimersByTimeAsync(0);
    expect([downloads.length, onReady.mock.calls.length]).toEqual([0, 0]);
    useAuthStore.setState(change);
    await saving;
    expect(downloads).toHaveLength(count);
  });

  it('finished in the background waits for a return that does not lock the window', async () => {
    const visibility = vi.spyOn(document, 'visibilityState', 'get').mockReturnValue('hidden');
    // The getter and the event have to change together, as a listener reads the state when the
    // event arrives.
    const show = (state: DocumentVisibilityState) => {
      visibility.mockReturnValue(state);
      document.dispatchEvent(new Event('visibilitychange'));
    };
    useAuthStore.setState({ isAuthenticated: true, isLocked: false });
    const saving = saveReportDocument(request);
    await vi.advanceTimersByTimeAsync(0);
    // Nothing is awaited between the return and the lock, so the lock is in place before the
    // waiting save can continue. Becoming visible alone must not release the file.
    show('visible');
    useAuthStore.setState({ isLocked: true });
    await vi.advanceTimersByTimeAsync(0);
    expect(downloads).toEqual([]);
    useAuthStore.setState({ isLocked: false });
    await saving;
    expect(downloads).toHaveLength(1);
  });

  it('that the system could not store is told of', async () => {
    const alert = vi.spyOn(Alert, 'alert').mockReturnValue();
    await saveReportDocument(request);
    await saveReportDocument(request);
    // Only the second save is refused, picked out by the URL made for it, so exactly one alert is
    // expected.
    refuseBySystem(String(vi.mocked(URL.createObjectURL).mock.results[1]?.value));
    expect(alert.mock.calls).toEqual([['Document Not Saved']]);
  });

  it('goes nowhere once the caller gave up', async () => {
    const onReady = vi.fn();
    await saveReportDocument({ ...request, onReady, isCancelled: () => true });
    expect(onReady).not.toHaveBeenCalled();
    // The second case gives up during beforeHandOff. By then onReady has run, hence the one call
    // below, but the check right before the download still stops it.
    let isCancelled = false;
    const beforeHandOff = async () => {
      isCancelled = true;
    };
    await saveReportDocument({ ...request, onReady, beforeHandOff, isCancelled: () => isCancelled });
    expect(onReady).toHaveBeenCalledOnce();
    expect(downloads).toEqual([]);
  });
});

describe('a report written as a page', () => {
  it('becomes a file of exactly its own bytes in the desktop window', async () => {
    // A view of 7 bytes at offset 10 in a buffer of 100. Saving the underlying buffer would give
    // size 100 instead of 7.
    page.__reportPdf = { fromHtml: async () => new Uint8Array(new ArrayBuffer(100), 10, 7) };
    await printReportHtml({ html: '<p>Report</p>', filename: 'Report.pdf' });
    expect(downloads).toEqual([{ filename: 'Report.pdf', type: 'application/pdf', size: 7 }]);
  });

  it('tells when no file can be made', async () => {
    const onReady = vi.fn();
    page.__reportPdf = { fromHtml: () => Promise.reject(new Error('reportPdf: render timed out')) };
    const report = printReportHtml({ html: '<p>Report</p>', filename: 'Report.pdf', onReady });
    // The rejection comes before saving begins, so onReady is never reached.
    await expect(report).rejects.toThrow('render timed out');
    expect(onReady).not.toHaveBeenCalled();
  });

  it('is printed by a plain browser', async () => {
    const onReady = vi.fn();
    await printReportHtml({ html: '<p>Report</p>', filename: 'Report.pdf', onReady });
    const frame = document.querySelector('iframe');
    const print = vi.fn();
    // print is replaced before load is dispatched, because the load handler calls it at once.
    if (frame?.contentWindow) frame.contentWindow.print = print;
    frame?.dispatchEvent(new Event('load'));
    expect([onReady.mock.calls.length, print.mock.calls.length]).toEqual([1, 1]);
    // The frame has to stay until printing is over; afterprint is what removes it.
    frame?.contentWindow?.dispatchEvent(new Event('afterprint'));
    expect(document.querySelector('iframe')).toBeNull();
  });
});
