/*
 * Fixes the clock at 15:30 on 11 March 2026 and checks which days each view loads and where a step
 * to a neighbouring period lands. Only `Date` is faked. Expected dates are local, as in the code
 * under test.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { getViewRange, type SessionsViewMode, stepPeriod } from './sessionPeriods';

// A Wednesday
beforeEach(() => void vi.useFakeTimers({ now: new Date(2026, 2, 11, 15, 30), toFake: ['Date'] }));
afterEach(() => void vi.useRealTimers());

// `after` is the first moment past the range. In the grid row, March begins on a Sunday, so weeks
// from Monday stretch it from 23 February to 5 April.
it.each<[SessionsViewMode, boolean, number, Date, Date]>([
  ['day', false, 1, new Date(2026, 2, 11), new Date(2026, 2, 12)],
  ['week', false, 0, new Date(2026, 2, 8), new Date(2026, 2, 15)],
  ['agenda', false, 1, new Date(2026, 2, 2), new Date(2026, 2, 23)],
  ['month', false, 1, new Date(2026, 2, 1), new Date(2026, 3, 1)],
  ['month', true, 1, new Date(2026, 1, 23), new Date(2026, 3, 6)],
])('%s (grid: %s) with first day %i', (viewMode, isGrid, firstDay, start, after) => {
  const range = getViewRange(new Date(), viewMode, firstDay, isGrid);
  // Ranges end on their last millisecond, hence the 1 subtracted.
  expect(range).toEqual({ start, end: new Date(after.getTime() - 1) });
});

// From 4 March a week leads to the 11th, in the current week, so today replaces Monday the 9th.
it.each<[Date, SessionsViewMode, 1 | -1, Date]>([
  [new Date(2026, 0, 31, 9), 'month', 1, new Date(2026, 1, 1)],
  [new Date(2026, 3, 30), 'month', -1, new Date(2026, 2, 11)],
  [new Date(2026, 2, 4), 'week', 1, new Date(2026, 2, 11)],
  [new Date(2026, 2, 11), 'week', 1, new Date(2026, 2, 16)],
  [new Date(2026, 2, 11, 9), 'agenda', -1, new Date(2026, 2, 10, 9)],
])('from %s a step of a %s by %i leads to %s', (date, viewMode, direction, expected) => {
  expect(stepPeriod(date, viewMode, direction)).toEqual(expected);
});

it('leads back from the week after one that began when clocks went forward at midnight', () => {
  // The zone has to be set first, because the next dates are built in local time.
  vi.stubEnv('TZ', 'America/Santiago');
  const sunday = 0;
  vi.setSystemTime(new Date(2026, 8, 13, 10));
  // That Sunday has only 23 hours: going back 7 × 24 hours from midnight on the 13th would end on
  // the 5th.
  expect(stepPeriod(new Date(), 'week', -1, sunday).getDate()).toBe(6);
  vi.unstubAllEnvs();
});
