/*
 * Writes log records to the sink and checks what arrives as events, breadcrumbs and structured log
 * lines. Level, error and routing keys in the context decide between an exception, a grouped
 * message and a mere breadcrumb, while a log line is expected in each case. The last test calls
 * the fingerprint function directly, since grouping of warnings depends on it.
 */
import * as Sentry from '@sentry/browser';
import { beforeEach, expect, test } from 'vitest';
import { captureErrorReports } from '../../../tests/support/errorReports';
import { logFingerprint } from '../logger/logFingerprint';
import { BREADCRUMB_ONLY, type LogContext, type LogLevel } from '../logger/logRecord';
import { errorReporter } from './errorReporter';
import { errorReportingSink } from './errorReportingSink';
import { errorClassTags, groupByOrganization } from './reportRouting';

const reports = captureErrorReports();
beforeEach(reports.clear);

function write(level: LogLevel, message: string, context?: LogContext, error?: Error): void {
  errorReportingSink.write({ timestamp: 0, level, category: 'app/Sync', message, context, error });
}
const breadcrumbs = () => Sentry.getIsolationScope().getScopeData().breadcrumbs;

test('a warning becomes a grouped message and a log line', () => {
  const error = Object.assign(new Error('locked'), { name: 'DATABASE_TIMEOUT' });
  // Of the four positional values only `notes` and `3` reach the line: null and the object both
  // have the type `object`. The learner's name is a patient field and is left out of the
  // attributes.
  write('warn', 'save failed', { args: ['notes', 3, null, { a: 1 }], learnerName: 'T', attempt: 2 }, error);
  const line = '[app/Sync] save failed notes 3 — DATABASE_TIMEOUT: locked';
  expect(reports.events).toHaveLength(1);
  expect(reports.events[0]).toMatchObject({
    message: line,
    level: 'warning',
    fingerprint: ['log', 'app/Sync', 'save failed', '<code>'],
    tags: { error_type: 'DATABASE_TIMEOUT' },
  });
  expect(reports.logs[0]).toMatchObject({ level: 'warn', message: line });
  expect(reports.logs[0]?.attributes).toMatchObject({ category: 'app/Sync', attempt: 2 });
  expect(reports.logs[0]?.attributes).not.toHaveProperty('learnerName');
});

test('an error becomes an exception, also when it is expected', () => {
  // The marker lowers only the log line to `info`; an error still raises an event, here with an
  // exception built from the message.
  write('error', 'no error object', { ...BREADCRUMB_ONLY });
  expect(reports.events[0]?.exception?.values?.[0]).toMatchObject({
    type: 'Error',
    value: 'no error object',
  });
  expect(reports.logs[0]?.level).toBe('info');
});

test.each([
  ['a full disk', 'error', {}, new Error('ENOSPC: no space')],
  ['a full disk named in a value', 'warn', { args: ['database or disk is full'] }, undefined],
  ['a slow query', 'error', {}, Object.assign(new Error('x'), { name: 'SqlTimeout' })],
  ['an expected warning', 'warn', BREADCRUMB_ONLY, new TypeError('x')],
] as const)('%s raises no issue and stays in the log', (_name, level, context, error) => {
  write(level, 'write failed', { ...context }, error);
  expect(reports.events).toHaveLength(0);
  expect(breadcrumbs()).toHaveLength(1);
  // Compares with the object in the table, not with the copy passed to `write`, to find the
  // expected case.
  expect(reports.logs[0]?.level).toBe(context === BREADCRUMB_ONLY ? 'info' : level);
});

test('callers steer the grouping', () => {
  errorReporter.setOrganization('north');
  write('error', 'dropped', groupByOrganization('submitted_session_update_dropped'), new Error('x'));
  // The given class takes the place of `TypeError` in the fingerprint, and the given type becomes
  // the tag.
  write('warn', 'refused', errorClassTags('invalid_grant', 'expired'), new TypeError('x'));
  expect(reports.events.map(({ fingerprint }) => fingerprint)).toEqual([
    ['submitted_session_update_dropped', 'north'],
    ['log', 'app/Sync', 'refused', 'invalid_grant'],
  ]);
  expect(reports.events[1]?.tags).toMatchObject({ error_type: 'expired' });
  // Routing keys steer the report and are not forwarded as data.
  expect(reports.logs[1]?.attributes).not.toHaveProperty('sentryErrorClass');
});

test('warnings that differ only in names, counts, times and ids are one group', () => {
  const of = (message: string, error?: Error) => logFingerprint('app/x', message, error);
  const a = `pull of "notes" took 1.5ms for 8c2355d7-8926-ea11-a810-000d3a347947 at 2025-01-02T03:04:05.678Z, #3 of 7/9, rows=12, 44 left`;
  const b = `pull of 'tags' took 120ms for 1d64c893-a6b4-ea11-a812-000d3a58ba85 at 2024-11-12T13:14Z, #41 of 17/19, rows=7, 1 left`;
  expect(of(a)).toEqual(of(b));
  expect(of(a)[2]).toBe('pull of <str> took <n>ms for <id> at <time>, #<n> of <n>/<n>, rows=<v>, <n> left');
  // Statuses such as 404 and 500 stay in the text and keep groups apart, while 404.5 and 600 are
  // replaced like other numbers.
  expect(of('answered 404')).not.toEqual(of('answered 500'));
  expect(of('answered 404.5 600')[2]).toBe('answered <n> <n>');
  expect(of('x', new TypeError('x'))).toEqual(['log', 'app/x', 'x', 'TypeError']);
});
