/*
 * Checks the date formatters, the calendar's titles, days and agenda, and the text helpers. The
 * time zone is set to New York for the whole run, so that local results don't depend on the
 * machine. Fake clocks are undone after each test, but the zone only at the end, so a test that
 * changes it must put it back. Log records pile up in one shared array, which a test empties
 * before reading it.
 */
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest';
import {
  agendaSections,
  calendarDaysForView,
  calendarTitle,
} from '../../screens/sessions/calendar/sessionCalendar';
import { collapseLineBreaks, escapeHtml, visibleCharCount } from '../../shared/text/displayText';
import { addLogSink } from '../logger/logger';
import type { LogRecord } from '../logger/logRecord';
import {
  calculateSessionDurationMinutes,
  formatBirthDate,
  formatDate,
  formatLongDate,
  formatMasteryDate,
  formatTime,
  getAgeFromBirthDate,
  isFutureDate,
  sameClockTime,
  utcOffsetString,
} from './formatDates';

const logged: LogRecord[] = [];
addLogSink({ write: (record) => logged.push(record) });

// The tables of `test.each` are built before this hook runs. They hold texts, and the dates are
// made inside the tests, once the zone is set.
beforeAll(() => vi.stubEnv('TZ', 'America/New_York'));
afterAll(() => vi.unstubAllEnvs());
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

test('stored dates are shown in local time, calendar days as they are', () => {
  expect(formatDate('2025-03-09')).toBe('3/09/25');
  // 02:30 UTC is 21:30 of the evening before in New York, so the day shown is the 8th.
  expect(formatDate('2025-03-09T02:30:00Z')).toBe('3/08/25');
  expect(formatDate('2025-03-09 02:30:00', 'MMM d')).toBe('Mar 8');
  // Without a zone the time counts as UTC, and in July New York is four hours behind: 18:05
  // becomes 14:05.
  expect(formatTime('2025-07-09T18:05:00')).toBe('2:05 PM');
  expect(formatLongDate('2025-03-09T23:00:00')).toBe('Sunday, March 9, 2025');
  // Only the first ten characters are read, so the day stays the 9th although it is still the
  // evening of the 8th in New York.
  expect(formatMasteryDate('2025-03-09T00:10:00Z')).toBe('Mar 9, 2025');
  expect(formatBirthDate('2016-02-29T00:00:00Z')).toBe('February 29, 2016');
});

test('an unreadable date is shown as stored and logged without its value', () => {
  logged.length = 0;
  expect(formatDate('10 March')).toBe('10 March');
  expect(formatMasteryDate('unknown date')).toBe('unknown da');
  expect(formatBirthDate('unknown date')).toBe('unknown date');
  // The mastery date is cut to ten characters before it is parsed, so its shape has length 10; the
  // birth date is reported in full, with length 12.
  expect(logged.map(({ message, context }) => [message, context?.dateShape])).toEqual([
    ['formatDate: unparseable date string', 'space/naive/len8'],
    ['formatMasteryDate: unparseable', 'space/naive/len10'],
    ['formatBirthDate', 'space/naive/len12'],
  ]);
  expect(JSON.stringify(logged)).not.toContain('10 March');
});

// A minute before local midnight the age hasn't changed yet. Someone born on 29 February turns a
// year older on 1 March when the year has no such day.
test.each([
  ['2016-03-10', '2025-03-09T23:59', 8],
  ['2016-03-10', '2025-03-10T00:00', 9],
  ['2016-02-29', '2025-02-28T12:00', 8],
  ['2016-02-29', '2025-03-01T00:00', 9],
  ['2025-03-10', '2025-03-10T08:00', 0],
])('someone born on %s is on %s aged %i', (birth, now, age) => {
  vi.useFakeTimers({ now: new Date(now) });
  expect(getAgeFromBirthDate(birth)).toBe(age);
});

// Fractions are cut towards zero: 90 seconds give 1 and -90 give -1. Minus 30 seconds would give
// -0, which `toBe` tells apart from 0, so the function's `|| 0` matters here.
test.each([
  ['2025-03-09T10:00:00Z', '2025-03-09T10:01:30Z', 1],
  ['2025-03-09T10:01:30Z', '2025-03-09T10:00:00Z', -1],
  ['2025-03-09T10:00:30Z', '2025-03-09T10:00:00Z', 0],
  ['2025-03-09T10:00:00Z', null, 0],
])('from %s to %s it is %i minutes', (start, end, minutes) => {
  expect(calculateSessionDurationMinutes(start, end)).toBe(minutes);
});

test('clock and day comparisons are local', () => {
  vi.useFakeTimers({ now: new Date('2025-03-09T23:30') });
  // Later today isn't the future; the next local midnight is.
  expect(isFutureDate(new Date('2025-03-09T23:59'))).toBe(false);
  expect(isFutureDate(new Date('2025-03-10T00:00'))).toBe(true);
  expect(sameClockTime(new Date('2025-03-09T08:15:59'), new Date('2025-04-01T08:15:00'))).toBe(true);
});

test('the offset from UTC has a sign and two digits each', () => {
  // The date is midnight UTC in summer, when New York keeps daylight time; in winter the offset
  // would be -05:00.
  expect(utcOffsetString(new Date('2025-07-01'))).toBe('-04:00');
  vi.stubEnv('TZ', 'Asia/Kolkata');
  expect(utcOffsetString(new Date('2025-07-01'))).toBe('+05:30');
  vi.stubEnv('TZ', 'UTC');
  expect(utcOffsetString(new Date('2025-07-01'))).toBe('+00:00');
  // The tests below expect New York days, and the stub is otherwise lifted only after the last
  // test.
  vi.stubEnv('TZ', 'America/New_York');
});

test('titles and days of the calendar', () => {
  const date = new Date('2025-03-05T15:00');
  expect(calendarTitle(date, 'day')).toBe('Wednesday, March 5, 2025');
  expect(calendarTitle(date, 'month')).toBe('March, 2025');
  // Weeks begin on Monday unless the third argument says otherwise; 0 makes it Sunday, which moves
  // the range back to 2 March.
  expect(calendarTitle(date, 'week')).toBe('Mar 3 – 9, 2025');
  expect(calendarTitle(date, 'week', 0)).toBe('Mar 2 – 8, 2025');
  expect(calendarTitle(new Date('2026-01-01T15:00'), 'week')).toBe('Dec 29 – Jan 4, 2026');
  // The month in which a day has only 23 hours.
  expect(calendarDaysForView(date, 'month').map((day) => [day.getDate(), day.getHours()])).toEqual(
    Array.from({ length: 31 }, (_, index) => [index + 1, 0]),
  );
});

test('an agenda lists sessions by local day and start, and marks empty days', () => {
  const sessions = [
    { id: 'late', startDate: '2025-03-05T18:00:00Z' },
    { id: 'early', startDate: '2025-03-05T13:00:00Z' },
    { id: 'evening before', startDate: '2025-03-05T02:00:00Z' },
    { id: 'unreadable', startDate: 'soon' },
    { id: 'undated', startDate: null },
  ];
  // 02:00 UTC on the 5th is 21:00 on the 4th in New York, so that session moves a day back.
  // `early` comes before `late` although it was passed second, and sessions without a readable
  // start appear nowhere.
  const sections = agendaSections(sessions, new Date('2025-03-05T09:00'), 'week');
  expect(
    sections.map(({ date, data }) => `${date}: ${data.map((item) => (item === 'empty' ? item : item.id))}`),
  ).toEqual([
    '2025-03-03: empty',
    '2025-03-04: evening before',
    '2025-03-05: early,late',
    '2025-03-06: empty',
    '2025-03-07: empty',
    '2025-03-08: empty',
    '2025-03-09: empty',
  ]);
});

test('text of reports and notes', () => {
  // An entity already in the text is escaped once more, so `&amp;` is shown literally; the
  // apostrophe stays as it is.
  expect(escapeHtml('<b title="x">R&amp;D\'s</b>')).toBe(
    "&lt;b title=&quot;x&quot;&gt;R&amp;amp;D's&lt;/b&gt;",
  );
  expect(visibleCharCount(' a\t\r\n\u0085\u3000b 👩 ')).toBe(4);
  expect(collapseLineBreaks('a\r\n\nb\nc')).toBe('a b c');
});
