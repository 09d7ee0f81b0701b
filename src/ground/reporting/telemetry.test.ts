/*
 * Runs the telemetry helpers against a captured error-reporting client and checks what would be
 * sent: log lines, tags, feedback attachments and transactions. The log sink is attached once for
 * all tests, while the captured reports are cleared and the clock is faked before each. Tests that
 * touch shared state, such as a tag or the support session, put it back before they end.
 */
import * as Sentry from '@sentry/browser';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { captureErrorReports } from '../../../tests/support/errorReports';
import { abcReviewTags, forgetAbcReviewEntry, reportAbcReviewEntry } from '../analytics/abcReviewEntries';
import { analyticsService } from '../analytics/analyticsService';
import { dataTrace } from '../logger/dataTrace';
import { addLogSink } from '../logger/logger';
import { beginLongOperation, runLongOperation } from '../logger/longOperations';
import { errorReporter } from './errorReporter';
import { errorReportingSink } from './errorReportingSink';
import { installFeedbackScreenshotGuard } from './installFeedbackScreenshotGuard';
import { configureRequestTracing, shouldCreateSpanForRequest } from './requestTracing';
import { runChildSpan, runInTransaction, tracesSampler } from './tracing';

const reports = captureErrorReports();
addLogSink(errorReportingSink);

beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(console, 'log').mockReturnValue();
  reports.clear();
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

test('a data trace names fields and never carries their values', () => {
  // The word "private" occurs only as a value, so finding it anywhere in the logs would mean that
  // a value was sent along with the field names.
  const fields = { id: 'r1', version: 3, notes: 'private' };
  dataTrace.captureRecord('push', { table: 'msemr_goal', recordId: 'r1', op: 'update', fields });
  dataTrace.lossEvent('clinical_data_dropped', { table: 'msemr_goal' }, 'error');
  expect(reports.logs.map(({ level, message }) => `${level} ${message}`)).toEqual([
    'info data.record.push',
    'error data.loss.clinical_data_dropped',
  ]);
  expect(reports.logs[0]?.attributes).toMatchObject({
    data_trace: 'true',
    capture_level: 'structure',
    field_names: 'id,version,notes',
    field_count: 3,
  });
  expect(JSON.stringify(reports.logs)).not.toContain('private');
  // Even the trace at level "error" is a log line only and raises no event.
  expect(reports.events).toHaveLength(0);
});

test('a reason in the words of a server is traced without addresses', () => {
  // Free text from a server may quote an address, so both ways of logging a reason have to scrub
  // it.
  dataTrace.lossEvent('change_discarded', { reason: 'jane.doe@example.org may not write' });
  analyticsService.track('login_failure', { reason: 'no account for jane.doe@example.org' });
  expect(reports.logs.map(({ attributes }) => attributes?.reason)).toEqual([
    '<email> may not write',
    'no account for <email>',
  ]);
});

test('an entry of the ABC review is reported on a change and once a minute', () => {
  // The second report, 59 seconds after the first with the same count, is held back. The count of
  // 3 goes out at once, and its repetition 61 seconds later goes out again, which makes three
  // lines.
  const report = (count: number) => reportAbcReviewEntry('home', { state: 'shown', count });
  report(2);
  vi.advanceTimersByTime(59_000);
  report(2);
  expect(reports.logs).toHaveLength(1);
  report(3);
  vi.advanceTimersByTime(61_000);
  report(3);
  expect(reports.logs).toHaveLength(3);

  reportAbcReviewEntry('home', { state: 'hidden', reason: 'flag_off' });
  // The tag's value joins the state and the reason, and forgetting the entry removes the tag
  // altogether instead of leaving it empty.
  expect(abcReviewTags()).toEqual({ abc_review_home: 'hidden_flag_off' });
  forgetAbcReviewEntry('home');
  expect(abcReviewTags()).toEqual({});
});

test('the tag names the long operation that was begun last and still runs', async () => {
  // Read from the isolation scope at each call, because the tag changes as operations begin and
  // end.
  const tag = () => Sentry.getIsolationScope().getScopeData().tags.long_op;
  const endSync = beginLongOperation('sync_cycle');
  await expect(
    runLongOperation('report_generate', async () => {
      expect(tag()).toBe('report_generate');
      throw new Error('no report');
    }),
  ).rejects.toThrow('no report');
  // The inner operation failed, yet it has ended: the tag falls back to the outer one, which still
  // runs.
  expect(tag()).toBe('sync_cycle');
  const endSecond = beginLongOperation('sync_cycle');
  endSync();
  // Ending an operation twice must have no further effect. Otherwise this call could end the
  // second operation of the same name, and the tag would already read "none".
  endSync();
  expect(tag()).toBe('sync_cycle');
  endSecond();
  expect(tag()).toBe('none');
});

// The screenshot stays only with consent and outside a support session. The other attachment is
// kept in each case, so the guard may not simply empty the list.
test.each([
  ['with consent', 'granted', false, ['feedback-screenshot.png', 'log.txt']],
  ['without consent', undefined, false, ['log.txt']],
  ['in a support session', 'granted', true, ['log.txt']],
])('a feedback report %s', (_name, consent, inSupportSession, kept) => {
  const client = Sentry.getClient();
  if (!client) throw new Error('no client');
  installFeedbackScreenshotGuard(client);
  errorReporter.setSupportSession(inSupportSession ? { sessionId: 's' } : null);
  // The hint is kept in a variable because the guard's effect is read from its attachments after
  // the capture.
  const hint: Sentry.EventHint = {
    attachments: ['feedback-screenshot.png', 'log.txt'].map((filename) => ({ filename, data: '' })),
  };
  const tags = consent ? { feedback_screenshot_consent: consent } : undefined;
  Sentry.captureFeedback({ message: 'hi', tags }, hint);
  // The reporter is shared with the other tests, so the session must not outlive this one.
  errorReporter.setSupportSession(null);
  expect(hint.attachments?.map(({ filename }) => filename)).toEqual(kept);
});

test('a transaction ends with its work, marks its failure and is capped', async () => {
  vi.setSystemTime(1_700_000_000_000);
  const options = {
    name: 'app.unlock',
    op: 'app.unlock',
    kind: 'critical',
    // These attributes are read when the transaction ends; `n` is expected below although the work
    // failed.
    endAttributes: () => ({ n: 1 }),
  } as const;
  await expect(
    runInTransaction(options, (span) =>
      runChildSpan(span, 'step', 'auth.login.step', async () => {
        // The work appears to take 90 seconds before it fails. The transaction's end is capped at
        // 60 seconds after its start, so it reads 1,700,000,060 and not 1,700,000,090, and the cap
        // is marked in its data.
        vi.setSystemTime(1_700_000_090_000);
        throw new Error('refused');
      }),
    ),
  ).rejects.toThrow('refused');
  const [transaction] = reports.transactions;
  expect(transaction?.timestamp).toBe(1_700_000_060);
  expect(transaction?.contexts?.trace).toMatchObject({
    status: 'internal_error',
    data: { 'txn.kind': 'critical', n: 1, duration_capped: true },
  });
  // The error passes through both levels, so the child span and the transaction each carry the
  // failed status, and the caller still gets the original error.
  expect(transaction?.spans?.[0]).toMatchObject({ op: 'auth.login.step', status: 'internal_error' });
});

test('samples by kind, after the parent', () => {
  const rate = (context: object) =>
    tracesSampler({ name: 'x', ...context } as Parameters<typeof tracesSampler>[0]);
  expect(rate({ attributes: { 'txn.kind': 'sync_periodic' } })).toBe(0.3);
  // The parent's decision outranks the rate of 0.3 for the kind, so that a trace isn't sampled in
  // part.
  expect(rate({ attributes: { 'txn.kind': 'sync_periodic' }, parentSampled: true })).toBe(true);
  // "toString" exists on every plain object through its prototype. A lookup by kind must not
  // mistake it for an entry, and falls back to the full rate.
  expect(rate({ attributes: { 'txn.kind': 'toString' } })).toBe(1);
});

test('health and version checks make no spans', () => {
  // Case doesn't matter, and a query or fragment may follow the path. "/api/healthy" below is
  // traced, since the path must end after "health".
  expect(
    ['/api/health', 'https://h/API/health?x', '/api/version/blacklist#'].some(shouldCreateSpanForRequest),
  ).toBe(false);
  expect(shouldCreateSpanForRequest('/api/healthy')).toBe(true);
  const other = { name: 'Dedupe' };
  expect(configureRequestTracing(other)).toBe(other);
  // The object passed in has only a name, so a `setup` method proves that a real integration took
  // its place.
  expect(configureRequestTracing({ name: 'BrowserTracing' })).toHaveProperty('setup');
});
