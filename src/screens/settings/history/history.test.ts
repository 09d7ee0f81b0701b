/*
 * Checks the month arithmetic, the reckoning of how much history is held, and the estimated
 * duration as the user reads it. The current month is passed in wherever a result depends on it,
 * so the outcome does not change with the clock. The globals are imported first because modules
 * are evaluated in import order, and the others may need them while loading.
 */
import '../../../../tests/support/installedBrowserGlobals';
import { expect, it } from 'vitest';
import type { BackdatedCheckpoint } from '../../../services/sync/backfill/backfillCheckpoint';
import { estimateSyncSeconds, formatApproxDuration } from './fetchSyncCount';
import { latestSelectableMonth, monthLabel, monthsHeld, monthText } from './historyMonths';

/**
 * January counts as 0, so March adds 2, which makes 24302.
 */
const MARCH_2025 = 12 * 2025 + 2;

it('names months and ends before those that are fetched', () => {
  expect(monthLabel(24240)).toBe('Jan 2020');
  expect(monthText(24240)).toBe('2020-01');
  expect(latestSelectableMonth(null, MARCH_2025)).toBe(MARCH_2025);
  expect(monthLabel(latestSelectableMonth(12 * 2024 + 2, MARCH_2025))).toBe('Feb 2024');
});

/**
 * Builds a checkpoint whose `owedBefore` can hold an earlier one.
 */
const owed = (monthsUpTo: number | undefined, owedBefore?: BackdatedCheckpoint): BackdatedCheckpoint => ({
  fromDateIso: '2025-01-01T00:00:00.000Z',
  tableCounts: {},
  monthsUpTo,
  owedBefore,
});

// Without a floor the checkpoint decides; in the third case the 1 can only come from the nested
// checkpoint. With a floor the checkpoint is ignored: 24302 - 24288 = 14.
it.each<[string, number | null, BackdatedCheckpoint | null, number]>([
  ['all of the first half year', null, null, 6],
  ['what the first build brought', null, owed(1), 1],
  ['no more after a run by hand broke off', null, owed(undefined, owed(1)), 1],
  ['everything back to the remembered month', MARCH_2025 - 14, owed(undefined), 14],
])('holds %s', (_case, floor, checkpoint, months) => {
  expect(monthsHeld(floor, checkpoint, MARCH_2025)).toBe(months);
});

// The second case takes 5 + 10 × 0.5 + 150 = 160 seconds, or 2.67 minutes, rounded to 3.
it.each([
  [{ total: 1234, tables: { a: 1, b: 2, c: 3, d: 0 }, rttMs: 400 }, 'less than a minute'],
  [
    {
      total: 30_000,
      tables: Object.fromEntries(Array.from({ length: 10 }, (_, index) => [index, 1])),
      rttMs: 500,
    },
    'about 3 minutes',
  ],
])('estimates %j', (count, text) => {
  expect(formatApproxDuration(estimateSyncSeconds(count))).toBe(text);
});

it('speaks of hours from the sixtieth minute on', () => {
  expect([3570, 7500].map(formatApproxDuration)).toEqual(['about 1 hour', 'about 2 hours 5 min']);
});
