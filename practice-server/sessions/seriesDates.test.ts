/*
 * Pins the month-end rule of monthly repeats: day 31 gives one occurrence in each month, moved to
 * the last day where the month is shorter.
 */
import { expect, it } from 'vitest';
import { localDate, seriesOccurrences } from './seriesDates';

it('uses the last day of a month that is shorter than the chosen day', () => {
  const times = { monthlyStartTime: '09:00', monthlyEndTime: '10:00' };
  const period = { startDate: '2026-01-31', endDate: '2026-04-30' };
  const series = seriesOccurrences({ pattern: 'monthly', monthlyDay: 31, ...times, ...period });
  expect(series.map(({ start }) => localDate(start))).toEqual([
    '2026-01-31',
    '2026-02-28',
    '2026-03-31',
    '2026-04-30',
  ]);
});
