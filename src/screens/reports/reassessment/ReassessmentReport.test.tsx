// @vitest-environment jsdom
import { inspect } from 'node:util';
import { act, cleanup, fireEvent, screen, within } from '@testing-library/react';
import { Alert } from 'react-native';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { renderRoute } from '../../../../tests/support/screens/renderRoute';
import { type ToastApi, ToastContext } from '../../../components/toasts/toastContext';
import { ReassessmentReportService } from '../../../services/reports/ReassessmentReportService';
import { syncService } from '../../../services/sync/syncService';
import { layoutFor } from './GraphLayoutPicker';
import { ReassessmentReportRoute } from './ReassessmentReportRoute';
import { defaultReportDays } from './ReassessmentReportScreen';
import { reportFailure } from './reportFailure';

/**
 * One spy for all tests, so no report is really generated. Its calls pile up until the reset
 * below.
 */
const generateReport = vi.spyOn(ReassessmentReportService, 'generateReport');

// The reset keeps the calls of one test out of the next, which matters where the last call or the
// number of calls is checked. The connection is set anew as well, because a test below takes it
// away.
beforeEach(() => {
  generateReport.mockReset().mockResolvedValue();
  vi.spyOn(syncService, 'getIsOnline').mockReturnValue(true);
  vi.spyOn(syncService, 'getIsReachable').mockReturnValue(true);
});
// Real time comes back here and not at the end of the test that fakes it, so a failed expectation
// there can't leave the clock standing for the others.
afterEach(() => {
  cleanup();
  vi.useRealTimers();
});

/**
 * Given params are laid over the defaults, so a test names just what it is about.
 */
const open = (params = {}) =>
  renderRoute(
    'ReassessmentReport',
    { patientId: 'mia', episodeOfCareId: 'episode', ...params },
    ReassessmentReportRoute,
  );

// Two graphs in portrait are as far from one as from three; the row expects the option listed
// first, one. Three in portrait is offered and must come back unchanged.
it.each([
  ['Landscape', 8, 6],
  ['Landscape', 4, 3],
  ['Portrait', 2, 1],
  ['Portrait', 3, 3],
] as const)('in %s offers for %i graphs the nearest number', (orientation, graphs, nearest) => {
  expect(layoutFor(orientation, graphs)).toEqual({ graphsPerPage: nearest, orientation });
});

// Months count from 0, so the first row is 31 August and expects 1 March. Half a year back there
// is no 31 February; the last day is the 29th in 2024, and the range starts on the day after. From
// 15 August it starts on 16 February.
it.each([
  [new Date(2024, 7, 31), new Date(2024, 2, 1)],
  [new Date(2024, 7, 15), new Date(2024, 1, 16)],
])('covers half a year up to %s', (today, start) => {
  // Fakes the date alone and leaves the timers running.
  vi.useFakeTimers({ now: today, toFake: ['Date'] });
  expect(defaultReportDays().start).toEqual(start);
});

it('asks for the kind of report that was chosen, in the layout that was chosen', async () => {
  open({ reportType: 'graphs' });
  fireEvent.click(await screen.findByRole('button', { name: 'Landscape orientation' }));
  const page = screen.getByTestId('graph-layout-option-6');
  // Two rows prove that the page was turned: six graphs have three columns in landscape, while
  // portrait would show three rows.
  expect(within(page).getAllByTestId('graph-layout-row-6')).toHaveLength(2);
  fireEvent.click(screen.getByRole('button', { name: '2 graphs per page' }));
  // The async act lets the promises started by the press settle before the call is checked.
  await act(async () => void fireEvent.click(screen.getByRole('button', { name: 'Generate Graphs' })));
  expect(generateReport).toHaveBeenCalledWith(
    expect.any(Date),
    expect.any(Date),
    'episode',
    expect.objectContaining({
      forceGraphsReport: true,
      graphLayout: { graphsPerPage: 2, orientation: 'Landscape' },
    }),
  );
});

it("sends a session's own service type when there is no report of that name", async () => {
  // The route carries the service type as text; the service is expected to get it as a number.
  open({ serviceType: '862590011' });
  expect(await screen.findByText('Reassessment Report')).toBeTruthy();
  await act(async () => void fireEvent.click(screen.getByRole('button', { name: 'Generate Report' })));
  expect(generateReport.mock.lastCall?.[3]).toMatchObject({
    serviceType: 862590011,
    forceGraphsReport: false,
  });
});

it('ends the request and its notice when the screen is left', async () => {
  // Holds the notices that are on screen at the moment. It empties only when a notice is hidden
  // with the very message it was shown with.
  const shown = new Set<string>();
  const toasts: ToastApi = {
    showToast: ({ message }) => void shown.add(message),
    hideToast: (message) => void shown.delete(message),
  };
  // Never settles, so the request is still running when the screen is left.
  generateReport.mockReturnValue(new Promise(() => {}));
  renderRoute('ReassessmentReport', { patientId: 'mia', episodeOfCareId: 'episode' }, () => (
    <ToastContext.Provider value={toasts}>
      <ReassessmentReportRoute />
    </ToastContext.Provider>
  ));
  fireEvent.click(await screen.findByRole('button', { name: 'Generate Report' }));
  expect([...shown]).toEqual(['Generating report…']);
  fireEvent.click(screen.getByRole('button', { name: /back/i }));
  // The abort may come a moment after the press, so it is polled for. If it never comes, the wait
  // fails the test.
  await vi.waitUntil(() => generateReport.mock.lastCall?.[3]?.signal?.aborted);
  expect([...shown]).toEqual([]);
});

it('waits for a connection', async () => {
  // Takes away just the online state; the server still counts as reachable.
  vi.spyOn(syncService, 'getIsOnline').mockReturnValue(false);
  const alert = vi.spyOn(Alert, 'alert').mockReturnValue();
  open();
  await screen.findByText(/^You are offline/);
  fireEvent.click(screen.getByRole('button', { name: 'Generate Report' }));
  // The press must do nothing at all: no request, and no alert on top of the notice already on the
  // screen.
  expect([generateReport.mock.calls.length, alert.mock.calls.length]).toEqual([0, 0]);
});

// Each row has the error's message, a part of the expected notice and whether a retry is offered.
// A missing range of data or a named server error would fail again in the same way, so those offer
// none. Other server answers give the general text.
it.each([
  ['Network request failed', 'Report generation failed', true],
  [
    'There is no data for this learner in the selected date range.',
    'There is no data for this learner',
    false,
  ],
  ['Server returned 400: ReportTemplateMissing:Ask your admin.', 'Ask your admin.', false],
  ['Server returned 503: <html></html>', 'Report generation failed', true],
  ['Server returned 418: tea of Mia Park', 'Report generation failed', true],
])('after "%s" tells what helps, and the log no word of the answer', (message, toast, canRetry) => {
  // Collects whatever goes to the console at any of the four levels, arguments one by one.
  const lines: unknown[] = [];
  for (const level of ['log', 'info', 'warn', 'error'] as const) {
    vi.spyOn(console, level).mockImplementation((...line) => void lines.push(...line));
  }
  const notice = reportFailure(new TypeError(message), () => undefined);
  expect(notice.message).toContain(toast);
  expect(notice.action?.label).toBe(canRetry ? 'Try Again' : undefined);
  // Guards the check below, which would also pass if nothing had been logged.
  expect(lines.length).toBeGreaterThan(0);
  expect(inspect(lines)).not.toMatch(/Mia Park|Ask your admin/);
});
