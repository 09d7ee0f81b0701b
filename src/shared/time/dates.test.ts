/*
 * Pins down how stored date texts are read, turned into SQL forms and shown, and to which calendar
 * day an instant belongs. Expected values are worked out for New York, five hours behind UTC in
 * winter and four in summer, so mixing up UTC and local time changes the result. The zone is
 * therefore stubbed before the tests run. One test runs the composed SQL in SQLite to compare it
 * with the functions, and the last group switches zones itself to write a day in one and read it
 * in others.
 */
import Database from 'better-sqlite3-multiple-ciphers';
import { afterAll, afterEach, beforeAll, describe, expect, test, vi } from 'vitest';
import {
  dateOnlyToSqlUtc,
  describeDateShape,
  formatClockTime,
  formatDateAtTime,
  formatMediumDate,
  localDayRangeUtc,
  localDayStartDate,
  localDayStartMs,
  normalizeDateValue,
  normalizeIsoUtc,
  ordinalSuffix,
  parseDateMs,
  parseUtcMs,
  sqlDayRangeParams,
  sqlUtcDateTimeExpr,
  toIsoDate,
  toIsoUtc,
  toLocalDateOnly,
  toSqlComparableDateTime,
} from './dates';
import { dayOfEntry, localCalendarDay } from './localCalendarDay';
import { SERVER_TIME_ZONE_ZONES } from './serverTimeZones';

// Clocks go forward on 10 March 2024 and back on 3 November 2024.
beforeAll(() => vi.stubEnv('TZ', 'America/New_York'));
afterAll(() => vi.unstubAllEnvs());

const HOUR_MS = 3_600_000;

describe('reading', () => {
  test.each([
    ['2024-03-10', '2024-03-10T00:00:00Z'],
    [' 2024-03-10 08:15:00 ', '2024-03-10T08:15:00Z'],
    ['2024-03-10T08:15:00', '2024-03-10T08:15:00Z'],
    ['2024-03-10T08:15:00-05:00', '2024-03-10T08:15:00-05:00'],
    [null, ''],
  ])('normalizeIsoUtc(%s)', (text, expected) => {
    expect(normalizeIsoUtc(text)).toBe(expected);
  });

  test('a calendar day is UTC midnight as an instant and local midnight as a day', () => {
    expect(parseUtcMs('2024-01-10')).toBe(Date.UTC(2024, 0, 10));
    expect(parseDateMs('2024-01-10')).toBe(Date.UTC(2024, 0, 10, 5));
    expect(parseDateMs('2024-01-10 03:00:00')).toBe(Date.UTC(2024, 0, 10, 3));
    // 03:00 UTC is 22:00 on 9 January in New York, so the day that begins is the 9th, at 05:00
    // UTC.
    expect(localDayStartMs('2024-01-10 03:00:00')).toBe(Date.UTC(2024, 0, 9, 5));
    expect(toLocalDateOnly('2024-01-10T03:00:00Z')).toBe('2024-01-09');
    expect(toLocalDateOnly('2024-01-10')).toBe('2024-01-10');
  });

  test('an unreadable text gives the fallback of each function', () => {
    expect(toIsoUtc('garbage')).toBeUndefined();
    // Not-a-number becomes 0 here, so callers cannot tell an unreadable text from the epoch
    // itself; the two functions below keep the difference.
    expect([parseUtcMs('garbage'), parseDateMs('garbage'), parseDateMs(undefined)]).toEqual([0, 0, 0]);
    expect(localDayStartMs('garbage')).toBeNaN();
    expect(localDayStartDate('garbage').getTime()).toBeNaN();
    // The text is trimmed first and then cut to the ten characters that a date key would have.
    expect(toLocalDateOnly(' garbage text ')).toBe('garbage te');
    expect([formatClockTime('garbage'), formatMediumDate(''), formatDateAtTime('garbage')]).toEqual([
      '--',
      '--',
      null,
    ]);
  });

  // With a readable zone the value is converted to UTC. Without one, or with an impossible month
  // such as 99, only the text is reshaped, since the platform would take a zoneless date-time as
  // local. A time without seconds does not match the expected start and stays untouched.
  test.each([
    ['2024-03-10T08:15:00.123Z', '2024-03-10 08:15:00'],
    ['2024-03-10T10:15:00+02:00', '2024-03-10 08:15:00'],
    ['2024-03-10T08:15:00.5', '2024-03-10 08:15:00'],
    ['2024-03-10T08:15:00', '2024-03-10 08:15:00'],
    ['2024-99-10T08:15:00.5Z', '2024-99-10 08:15:00'],
    ['2024-03-10', '2024-03-10'],
    ['2024-03-10T08:15Z', '2024-03-10T08:15Z'],
  ])('normalizeDateValue(%s)', (text, expected) => {
    expect(normalizeDateValue(text)).toBe(expected);
  });
});

describe('SQL forms', () => {
  test('a stored date-time becomes ISO text only in its exact form', () => {
    expect(toIsoDate('2024-03-10 08:15:00')).toBe('2024-03-10T08:15:00.000Z');
    expect(toIsoDate('2024-03-10 08:15')).toBe('2024-03-10 08:15');
  });

  test('a calendar day compares as local midnight, a date-time as written', () => {
    // Clocks change at 2 a.m., after this midnight, so the winter offset of five hours still
    // applies.
    expect(toSqlComparableDateTime(' 2024-03-10 ')).toBe('2024-03-10 05:00:00');
    expect(toSqlComparableDateTime('2024-03-10T08:15:00-05:00')).toBe('2024-03-10 08:15:00');
    expect(toSqlComparableDateTime(' ')).toBeNull();
    // Month 99 has the shape of a day but cannot be parsed, so the text comes back unchanged.
    expect(dateOnlyToSqlUtc('2024-99-10')).toBe('2024-99-10');
  });

  // The first day lasts 23 hours and the second 25. The end must come from adding a calendar day:
  // 24 hours after midnight on 3 November is 23:00 on that same day, whose start would leave the
  // range empty.
  test.each([
    ['2024-03-10', '2024-03-10 05:00:00', '2024-03-11 04:00:00'],
    ['2024-11-03', '2024-11-03 04:00:00', '2024-11-04 05:00:00'],
  ])('the range of %s covers exactly the day on which clocks change', (day, startUtc, endUtc) => {
    expect(localDayRangeUtc(day, day)).toEqual({ startUtc, endUtc });
  });

  test('a missing end of a range is unbounded', () => {
    expect(localDayRangeUtc(null, 'garbage')).toEqual({
      startUtc: '0000-01-01 00:00:00',
      endUtc: '9999-12-31 23:59:59',
    });
  });

  test('the last millisecond of a day becomes the next midnight', () => {
    // The second value is a coarse bound, a full day past the end: 11 January 04:59 UTC becomes
    // the 12th. The exact end gains one millisecond because the SQL form has no fractions and
    // would otherwise stop at 04:59:59.
    expect(sqlDayRangeParams(new Date('2024-01-10T05:00:00Z'), new Date('2024-01-11T04:59:59.999Z'))).toEqual(
      ['2024-01-10', '2024-01-12', '2024-01-10 05:00:00', '2024-01-11 05:00:00'],
    );
  });

  test('the database reads stored forms as the functions do', () => {
    const db = new Database(':memory:');
    const stored = ['2024-07-10', '2024-07-10T08:15:00.123Z', '2024-07-10 08:15:00', null];
    // SQLite's 'utc' modifier takes the bare day as local time, hence 04:00 in July. For null the
    // length test is not true, so ELSE runs and yields null.
    const read = db.prepare(`SELECT ${sqlUtcDateTimeExpr('v')} FROM (SELECT ? AS v)`).pluck();
    expect(stored.map((value) => read.get(value))).toEqual([
      '2024-07-10 04:00:00',
      '2024-07-10 08:15:00',
      '2024-07-10 08:15:00',
      null,
    ]);
    db.close();
  });
});

describe('showing', () => {
  test('instants are shown in local time', () => {
    expect(formatClockTime('2024-07-10 18:05:00')).toBe('2:05 PM');
    expect(formatMediumDate('2024-07-10T02:00:00Z')).toBe('Jul 9, 2024');
    expect(formatDateAtTime('2024-07-10T18:05:00Z')).toBe('Jul 10, 2024 at 2:05 PM');
    expect(formatDateAtTime('2024-07-10')).toBeNull();
  });

  test('ordinal endings', () => {
    expect([1, 2, 3, 4, 11, 12, 13, 21, 22, 23, 31].map((day) => day + ordinalSuffix(day)).join(' ')).toBe(
      '1st 2nd 3rd 4th 11th 12th 13th 21st 22nd 23rd 31st',
    );
  });

  // The length counts the untrimmed text, so the leading blank makes 25 of 24 characters, while
  // separator and zone are looked for after trimming.
  test.each([
    ['2024-03-10T08:15:00Z', 'T/zoned/len20'],
    [' 2024-03-10 08:15:00+0200', 'space/zoned/len25'],
    ['2024-03-10', 'none/naive/len10'],
    [5, 'number'],
  ])('the shape of %s', (value, shape) => {
    expect(describeDateShape(value)).toBe(shape);
  });
});

describe('calendar days by server time-zone code', () => {
  const lateEvening = Date.UTC(2024, 2, 10, 23, 30);

  test.each([
    [35, '2024-03-10'],
    [235, '2024-03-11'],
    [0, '2024-03-10'],
    [14, '2024-03-10'],
    [undefined, '2024-03-10'],
  ])('code %s', (code, day) => {
    expect(localCalendarDay(lateEvening, code)).toBe(day);
  });

  test('the platform knows every zone of the table', () => {
    expect(Object.keys(SERVER_TIME_ZONE_ZONES)).toHaveLength(131);
    for (const timeZone of Object.values(SERVER_TIME_ZONE_ZONES)) {
      // `Intl.DateTimeFormat` throws a RangeError for a zone name it does not know.
      expect(() => new Intl.DateTimeFormat('en', { timeZone })).not.toThrow();
    }
  });

  test('the day follows the zone through a change of clock', () => {
    // Summer time began the day before, so midnight is 04:00 UTC; with the winter offset this
    // instant would still be 23:00 on the 10th. The first check is one minute earlier.
    const midnight = Date.UTC(2024, 2, 11, 4);
    expect(localCalendarDay(midnight - HOUR_MS / 60, 35)).toBe('2024-03-10');
    expect(localCalendarDay(midnight, 35)).toBe('2024-03-11');
  });
});

describe('an entry that is dated by day', () => {
  const ZONES = ['Pacific/Honolulu', 'America/New_York', 'UTC', 'Asia/Kolkata', 'Pacific/Auckland'];
  // This also removes the New York stub of the whole file after the first case, so tests that rely
  // on that zone must run before this group.
  afterEach(() => vi.unstubAllEnvs());

  test.each(ZONES)('made in %s belongs to the same day everywhere', (zone) => {
    vi.stubEnv('TZ', zone);
    // Built from local parts, so the instant depends on the zone stubbed just above: Honolulu's
    // midnight is 10:00 UTC on the 20th, Auckland's 11:00 UTC on the 19th.
    const midnight = new Date(2026, 11, 20).getTime();
    const days = ZONES.map((readIn) => {
      vi.stubEnv('TZ', readIn);
      // The reader gets only the milliseconds, not the zone they were made in, and must still find
      // the 20th.
      return dayOfEntry(midnight);
    });
    expect(new Set(days)).toEqual(new Set(['2026-12-20']));
  });
});
