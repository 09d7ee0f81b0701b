// The periods that the billable hours can be summed over, their names, and whether this device has their sessions.
import {
  type Day,
  endOfDay,
  endOfMonth,
  endOfWeek,
  format,
  isBefore,
  isSameDay,
  isSameMonth,
  isSameYear,
  startOfDay,
  startOfMonth,
  startOfWeek,
  startOfYear,
  subDays,
  subMonths,
} from 'date-fns';
import type { HistoryBounds } from '../../../services/sync/backfill/historyBounds';

/** From the start of its first day to the end of its last. */
export interface ReportPeriod {
  readonly start: Date;
  readonly end: Date;
}

export type ReportPreset = 'thisWeek' | 'lastWeek' | 'thisMonth' | 'lastMonth' | 'last30Days' | 'yearToDate';

/**
 * The order matters beyond display: reportPeriodLabel takes the first match where two presets
 * cover the same days.
 */
export const REPORT_PRESETS: readonly { readonly preset: ReportPreset; readonly label: string }[] = [
  { preset: 'thisWeek', label: 'This week' },
  { preset: 'lastWeek', label: 'Last week' },
  { preset: 'thisMonth', label: 'This month' },
  { preset: 'lastMonth', label: 'Last month' },
  { preset: 'last30Days', label: 'Last 30 days' },
  { preset: 'yearToDate', label: 'Year to date' },
];

/**
 * Both days count in full, whatever time of day the arguments carry.
 */
export const periodOfDays = (first: Date, last: Date): ReportPeriod => ({
  start: startOfDay(first),
  end: endOfDay(last),
});

/**
 * Compares calendar days, so periods that differ only in their times are the same.
 */
export const isSamePeriod = (first: ReportPeriod, second: ReportPeriod): boolean =>
  isSameDay(first.start, second.start) && isSameDay(first.end, second.end);

/**
 * The current week and month run to their last day, also when that lies ahead, while the last 30
 * days and the year to date end today.
 */
export function reportPeriodForPreset(preset: ReportPreset, now: Date, weekStartsOn: Day): ReportPeriod {
  const weekOf = (day: Date) =>
    periodOfDays(startOfWeek(day, { weekStartsOn }), endOfWeek(day, { weekStartsOn }));
  const monthOf = (day: Date) => periodOfDays(startOfMonth(day), endOfMonth(day));
  switch (preset) {
    case 'thisWeek':
      return weekOf(now);
    case 'lastWeek':
      return weekOf(subDays(now, 7));
    case 'thisMonth':
      return monthOf(now);
    case 'lastMonth':
      // subMonths keeps to the length of the shorter month: from March 31 it lands on the last day
      // of February, not back in March.
      return monthOf(subMonths(now, 1));
    case 'last30Days':
      // Today is one of the 30 days, hence 29 back.
      return periodOfDays(subDays(now, 29), now);
    case 'yearToDate':
      return periodOfDays(startOfYear(now), now);
  }
}

/** "Mar 3 – 9", "Dec 29, 2024 – Jan 4, 2025" */
export function formatPeriodRange({ start, end }: ReportPeriod, now: Date = new Date()): string {
  // The year is left out only if both ends lie in the current one; otherwise both ends show it.
  const isThisYear = isSameYear(start, end) && isSameYear(start, now);
  const pattern = isThisYear ? 'MMM d' : 'MMM d, yyyy';
  if (isSameDay(start, end)) return format(start, pattern);
  // Within one month of this year the end is the bare day; across months it is "Mar 30 – Apr 5".
  return `${format(start, pattern)} – ${format(end, isThisYear && isSameMonth(start, end) ? 'd' : pattern)}`;
}

/** The name of the first preset that is this period, else its days. */
export function reportPeriodLabel(period: ReportPeriod, now: Date, weekStartsOn: Day): string {
  // Presets are worked out from now, so the same period can be "This week" today and plain dates
  // later.
  const named = REPORT_PRESETS.find(({ preset }) =>
    isSamePeriod(reportPeriodForPreset(preset, now, weekStartsOn), period),
  );
  return named?.label ?? formatPeriodRange(period, now);
}

// --- How far back ---------------------------------------------------------------------------------------

export type PeriodAvailability = 'available' | 'hidden' | 'beforeHistory';

/**
 * Only the start decides, and one exactly at the bound is available. With data from March 1 on, a
 * period from February 1 is hidden during the download and beforeHistory without one.
 */
export function periodAvailability({ start }: ReportPeriod, bounds: HistoryBounds): PeriodAvailability {
  if (!isBefore(start, bounds.from)) return 'available';
  return bounds.downloading ? 'hidden' : 'beforeHistory';
}
