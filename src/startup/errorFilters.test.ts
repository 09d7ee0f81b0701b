/*
 * Runs records through the hooks that stand before error reporting and checks what is left of
 * them. The hooks share state across calls: the lines sent lately, the suppressed breadcrumbs and
 * the published user. So the order of calls within a test matters.
 */
import type { Breadcrumb, ErrorEvent, Log } from '@sentry/browser';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { setEnvironment } from '../ground/environment/environments';
import { errorReporter } from '../ground/reporting/errorReporter';
import { beforeBreadcrumb, beforeSend, beforeSendTransaction } from './filterEvents';
import { beforeSendLog } from './filterLogs';
import { tracedAddresses } from './initErrorReporting';

const line = (attributes: Record<string, unknown> = {}, level: Log['level'] = 'warn'): Log => ({
  level,
  message: 'slow',
  attributes: { category: 'app/Sync', ...attributes },
});
const event = (fields: Partial<ErrorEvent>) => ({ type: undefined, ...fields }) as ErrorEvent;

// The log filter reads Date.now, which from here on moves only when a test advances the timers.
beforeEach(() => void vi.useFakeTimers({ now: 1_000_000 }));
// The reporter outlives a test: a user set in one would still count as published in the next.
afterEach(() => {
  vi.useRealTimers();
  errorReporter.clearUser();
  setEnvironment('production');
});

test('identical log lines go out once a minute, with the count of those held back; errors always go', () => {
  expect(beforeSendLog(line())).not.toBeNull();
  vi.advanceTimersByTime(59_000);
  expect(beforeSendLog(line())).toBeNull();
  expect(beforeSendLog(line({ table: 'contact' }))).not.toBeNull();
  // Now 61 seconds after the first, so the line goes out again and reports the one held back at
  // 59.
  vi.advanceTimersByTime(2_000);
  expect(beforeSendLog(line())?.attributes).toMatchObject({ repeated: 1 });
  expect([beforeSendLog(line({}, 'error')), beforeSendLog(line({}, 'error'))]).not.toContain(null);
  expect(beforeSendLog(line({}, 'debug'))).toBeNull();
  // A line with a structure of its own says something new each time.
  const structured = () => line({ rows: { count: 1 } });
  expect([beforeSendLog(structured()), beforeSendLog(structured())]).not.toContain(null);
});

test('log lines carry neither names of patients nor recorded values', () => {
  const sent = beforeSendLog(
    line({ patient_name: 'Mia', DOB: '2019', data_trace: 'true', values: 'x' }, 'info'),
  );
  // The organization is added by the filter itself. The values go because capturing them is not
  // switched on.
  expect(Object.keys(sent?.attributes ?? {}).sort()).toEqual(['category', 'data_trace', 'organization']);
});

test('what a user reports stays as written; other events lose addresses and ids that nobody published', () => {
  const user = { id: 'install-7', email: 'sam@clinic.example' };
  const report = beforeSend(
    event({ tags: { feedbackReport: 'true' }, message: 'write to a@b.example', user }),
  );
  // The tag makes beforeSend return before it scrubs the text or looks at the user.
  expect(report).toMatchObject({ message: 'write to a@b.example', user });

  errorReporter.setUser('user-1', 'sam@clinic.example');
  const error = Object.assign(new Error('failed'), { brevanRoute: 'GET /api/user/:id' });
  const sent = beforeSend(event({ event_id: 'e1', level: 'error', message: 'mail a@b.example', user }), {
    originalException: error,
  });
  expect(sent.message).toBe('mail <email>');
  // Only user-1 was published, so install-7 moves from the user to a tag, while the email stays.
  expect(sent.user).toEqual({ email: 'sam@clinic.example' });
  expect(sent.tags).toEqual({ http_route: 'GET /api/user/:id', install_id: 'install-7' });
  expect(errorReporter.getRecentErrorEventId()).toBe('e1');
  expect(beforeSendTransaction({ user: { id: 'user-1' } }).user).toEqual({ id: 'user-1' });
});

test('a press on a row is kept without the name that the row is labelled with', () => {
  // The name holds quotes itself: a label ends only at a quote and bracket followed by another
  // bracket, a child or the end.
  const message =
    'div.list > button.row[aria-label="Mia "Mimi" Stone"][type="button"] > img[alt="Mia Stone"]';
  expect(beforeBreadcrumb({ category: 'ui.click', message })?.message).toBe(
    'div.list > button.row[type="button"] > img',
  );
});

test('an event says how many repeated requests its trail leaves out', () => {
  const request = (): Breadcrumb => ({
    category: 'fetch',
    data: { method: 'GET', url: 'https://a.example/api/pull?learner=Mia', status_code: 200 },
  });
  expect(beforeBreadcrumb(request())?.data?.url).not.toContain('Mia');
  // The first request passed with its url scrubbed; these two are dropped and counted, and the
  // next event takes the count along.
  expect([beforeBreadcrumb(request()), beforeBreadcrumb(request())]).toEqual([null, null]);
  const sent = beforeSend(event({ breadcrumbs: [] }));
  expect(sent.breadcrumbs?.[0]?.message).toMatch(/^2 repeated request/);
});

test('trace headers reach the servers of records and functions, never the address that hands out tokens', () => {
  // Of the three only the first two are traced. Their patterns must refuse the token path with or
  // without a query, yet accept a path that merely starts alike, and refuse a longer host.
  const traced = tracedAddresses({
    '/api-qa': 'https://records.example',
    '/api-functions-qa': 'https://functions.example',
    '/brevan-api': 'https://platform.example',
  });
  const isTraced = (url: string) => traced.some((pattern) => pattern.test(url));
  expect(
    [
      'https://records.example/api/pull',
      'https://functions.example',
      'https://records.example/token',
      'https://records.example/token?grant=1',
      'https://records.example/tokens',
      'https://records.example.evil.example/api',
      'https://platform.example/api',
    ].map(isTraced),
  ).toEqual([true, true, false, false, true, false, false]);
});
