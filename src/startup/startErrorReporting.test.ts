// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { captureErrorReports, type ErrorReports } from '../../tests/support/errorReports';
import { logger } from '../ground/logger/logger';
import { errorReporter } from '../ground/reporting/errorReporter';
import { reportingClient } from '../ground/reporting/reportingClient';
import { runChildSpan, runInTransaction } from '../ground/reporting/tracing';
import { startErrorReporting } from './startErrorReporting';

const START = Date.parse('2026-03-02T08:00:00Z');

let reports: ErrorReports;
/**
 * `vi.mock` is moved above the imports, so the mock that its factory uses has to be hoisted as
 * well.
 */
const initErrorReporting = vi.hoisted(() => vi.fn());
vi.mock('./initErrorReporting', () => ({ initErrorReporting }));

let noteResources: (entries: Partial<PerformanceResourceTiming>[]) => void;
vi.stubGlobal(
  'PerformanceObserver',
  class {
    constructor(onEntries: (list: { getEntries(): unknown }) => void) {
      // Keeps the observer's callback, so that the test can hand in entries when it likes.
      noteResources = (entries) => onEntries({ getEntries: () => entries });
    }
    observe() {}
  },
);

// Only `Date` is faked: the expected timestamps are exact, while timers and `performance` run on.
beforeEach(() => void vi.useFakeTimers({ now: START, toFake: ['Date'] }));
afterEach(() => vi.useRealTimers());

test('what happens before the client is loaded reaches it with its time, its tags and its trail', async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  // The first load fails. Later calls fall to the implementation below, which sets `reports`.
  initErrorReporting.mockImplementationOnce(() => {
    throw new Error('the bundle can’t be read');
  });
  initErrorReporting.mockImplementation(() => {
    reports = captureErrorReports();
  });
  startErrorReporting();
  errorReporter.setScreen('Start');
  errorReporter.addActionBreadcrumb('pressed');
  vi.setSystemTime(START + 200);
  // The transaction and its child span both run from START + 200 to START + 700 ms.
  await runInTransaction({ name: 'app.startup', op: 'app.start', kind: 'critical' }, (span) =>
    runChildSpan(span, 'phase', 'app.start.phase', async () => void vi.setSystemTime(START + 700)),
  );
  // Of the two, `REQUEST_CATEGORIES` knows `fetch` but not `script`, so one request is expected in
  // the trail below.
  noteResources([
    { initiatorType: 'fetch', name: 'https://a.example/health', responseStatus: 503, startTime: 1 },
    { initiatorType: 'script', name: 'https://a.example/index.js', responseStatus: 200, startTime: 1 },
  ]);
  // Tags, breadcrumbs and a finished transaction don't load the client; a failure does.
  expect(initErrorReporting).not.toHaveBeenCalled();

  // The first failure can't be sent at once; with the next one both go.
  window.dispatchEvent(new ErrorEvent('error', { error: new Error('nobody caught this') }));
  await vi.waitFor(() => expect(initErrorReporting).toHaveBeenCalledOnce());
  // Changed after the first failure and before that is sent: its event has to keep the screen
  // `Start`.
  errorReporter.setScreen('Later');
  vi.setSystemTime(START + 5_000);
  logger.error('start failed');
  // `reports` is unset until the second load succeeds, hence the `?.`.
  await vi.waitFor(() => expect(reports?.events).toHaveLength(2));

  const [uncaught, logged] = reports.events;
  // The time is that of the failure, START + 700, though the event goes out no earlier than START
  // + 5000.
  expect(uncaught).toMatchObject({
    timestamp: (START + 700) / 1000,
    tags: { screen: 'Start', app_platform: 'desktop' },
    exception: { values: [{ value: 'nobody caught this', mechanism: { handled: false } }] },
  });
  expect(uncaught?.breadcrumbs).toMatchObject([
    { message: 'pressed', timestamp: START / 1000 },
    { category: 'fetch', data: { url: 'https://a.example/health', status_code: 503 } },
  ]);
  expect(logged).toMatchObject({ timestamp: (START + 5_000) / 1000, tags: { screen: 'Later' } });
  expect(reports.transactions[0]).toMatchObject({
    transaction: 'app.startup',
    start_timestamp: (START + 200) / 1000,
    timestamp: (START + 700) / 1000,
    spans: [{ op: 'app.start.phase' }],
  });

  // From here on the client sees such failures and requests by itself.
  expect(reportingClient()).not.toBeNull();
  errorReporter.addActionBreadcrumb('pressed again');
  window.dispatchEvent(new ErrorEvent('error', { error: new Error('seen by the client') }));
  // It starts after `clientSince`, so `noteEarlyRequests` skips it.
  noteResources([{ initiatorType: 'fetch', name: 'https://a.example/later', startTime: performance.now() }]);
  errorReporter.captureMessage('still there');
  // Two from before and the message. `reportUncaught` returns early now that there is a client;
  // otherwise the window's error would make a fourth.
  expect(reports.events).toHaveLength(3);
  // Had the later request been noted, its breadcrumb would be the last.
  expect(reports.events[2]?.breadcrumbs?.at(-1)).toMatchObject({ message: 'pressed again' });
});
