/*
 * Checks the helpers behind the month grid: whole weeks, how many sessions a cell names, and the
 * status summary. The browser globals are imported first because modules are evaluated in import
 * order.
 */
import '../../../../tests/support/installedBrowserGlobals';
import { expect, it, test } from 'vitest';
import { listedSession } from '../../../../tests/support/screens/listedSession';
import { chipsThatFit, leastWeekHeight } from './monthGridStyle';
import { monthWeeks, statusSummaryText } from './monthWeeks';

// February 2026 begins on a Sunday, so weeks from Monday reach back to January 26.
test.each([
  [new Date(2021, 1, 15), 1, 4, '2021-02-01'],
  [new Date(2026, 1, 15), 1, 5, '2026-01-26'],
  [new Date(2026, 2, 15), 0, 5, '2026-03-01'],
] as const)('a month has whole weeks (%s, beginning on day %s)', (month, weekStartsOn, count, first) => {
  const weeks = monthWeeks(month, weekStartsOn);
  expect([weeks.length, weeks[0]?.[0]?.key]).toEqual([count, first]);
  expect(weeks.every((week) => week.length === 7)).toBe(true);
});

// 3 sessions in 94 just fit: 3 × 20 = 60 = 94 − 34. 5 in 100 also need 18 for the "more" line, so
// 60 > 48 and 2 stay.
test.each([
  [5, 100, 2],
  [3, 94, 3],
  [5, 0, 3],
  [2, 50, 0],
])('a cell for %s sessions that is %s high names %s', (sessions, height, chips) => {
  expect(chipsThatFit(sessions, height, 1)).toBe(chips);
});

it('a week is never too low for what a day has to say', () => {
  expect(chipsThatFit(1, leastWeekHeight(1), 1)).toBe(1);
  expect(chipsThatFit(1, leastWeekHeight(1.3), 1.3)).toBe(1);
});

it('sums a day up by status; a refused session counts as declined', () => {
  const sessions = [
    listedSession({ status: 'submitted' }),
    listedSession(),
    listedSession({ status: 'ready-to-submit', validationStatus: 'Failed' }),
    listedSession(),
  ];
  expect(statusSummaryText(sessions)).toBe('2 scheduled · 1 submitted · 1 declined');
});
