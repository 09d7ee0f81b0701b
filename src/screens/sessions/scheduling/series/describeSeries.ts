// What the list of a learner's repeating series shows of each, and in which order.
import type { RecurringSeries } from '../../../../services/sessions/series/recurringScheduleService';
import {
  formatLocalDate,
  formatSeriesDate,
  formatSeriesTime,
  WEEKDAY_SHORT_NAMES,
} from '../../../../services/sessions/series/repeatRules';

/** An unfinished series counts, whatever it was meant to become; a single session doesn't. */
export function isRepeatingSeries({ scheduleType, isDraft }: RecurringSeries): boolean {
  // A draft without a schedule type counts as repeating, a draft of type "SingleEncounter"
  // doesn't. Once confirmed, only "RecurringEncounter" is accepted.
  const isSingle = scheduleType === 'SingleEncounter' || scheduleType === 'EncounterOccurrence';
  return scheduleType === 'RecurringEncounter' || (isDraft && !isSingle);
}

/** `today` is a "yyyy-MM-dd". */
export function seriesHasEnded(series: RecurringSeries, today: string): boolean {
  const { isDraft, generationState, upcomingSessions, endDate } = series;
  // Comes before the count: a stalled series may have 0 upcoming sessions just because the rest is
  // missing, and it must not sink among the ended ones.
  if (isDraft || generationState === 'generating' || generationState === 'stalled') return false;
  // A known count outweighs the end date. With 0 upcoming sessions a series that runs until 2999
  // has ended, and with 3 it goes on even if its end date is past.
  if (typeof upcomingSessions === 'number') return upcomingSessions === 0;
  // Texts of the form "yyyy-MM-dd" sort like the dates they stand for. The comparison is strict,
  // so a series still goes on during its last day, and one without an end date never ends here.
  return Boolean(endDate) && dayOf(endDate) < today;
}

/** Those that go on first, the latest begun at the top. */
export function listedSeries(series: readonly RecurringSeries[]): RecurringSeries[] {
  // Taken once, so that all entries are measured against the same local day.
  const today = formatLocalDate(new Date());
  // The sort keys are worked out once for each entry before sorting. Subtracting the flags puts 0,
  // going on, before 1, ended; a difference of 0 falls through to the start dates, newest first.
  // The sort works on the new array from map, so the caller's list keeps its order.
  return series
    .filter(isRepeatingSeries)
    .map((entry) => ({ entry, hasEnded: seriesHasEnded(entry, today), start: dayOf(entry.startDate) }))
    .sort((a, b) => Number(a.hasEnded) - Number(b.hasEnded) || compareTexts(b.start, a.start))
    .map(({ entry }) => entry);
}

export function seriesStatusLabel(series: RecurringSeries, isCompleting: boolean): string {
  // The order decides: a draft stays "Not scheduled" even while completing, and a stalled series
  // reads "Creating sessions" as long as its completion runs.
  if (series.isDraft) return 'Not scheduled';
  if (isCompleting || series.generationState === 'generating') return 'Creating sessions';
  if (series.generationState === 'stalled') return 'Not finished';
  // Only a count of exactly 0 says that nothing is coming; an unknown count reads "Scheduled",
  // even when the end date is past.
  return series.upcomingSessions === 0 ? 'No upcoming sessions' : 'Scheduled';
}

export function describeSeriesSchedule(series: RecurringSeries): string {
  const { startTime, endTime, startDate, endDate, healthCareService } = series;
  const times = startTime && endTime ? `${formatSeriesTime(startTime)}–${formatSeriesTime(endTime)}` : '';
  const start = formatSeriesDate(startDate);
  const dates = endDate ? `${start} – ${formatSeriesDate(endDate)}` : `From ${start}`;
  // Empty and missing parts are dropped before joining, so no separator is left without a text
  // beside it.
  return [describeDays(series), times, healthCareService, dates].filter(Boolean).join(' · ');
}

function describeDays({ recurrencePattern, recurrenceDays, dayOfMonth }: RecurringSeries): string {
  if (recurrencePattern === 'monthly') return dayOfMonth ? `Day ${dayOfMonth} of each month` : '';
  // Filtering the fixed list of names, not the series' own days, gives the order of that list:
  // ["Wed", "Mon"] becomes "Mon, Wed".
  const days = WEEKDAY_SHORT_NAMES.filter((day) => recurrenceDays?.includes(day));
  if (days.length === 0) return '';
  return `${days.join(', ')} ${recurrencePattern === 'biweekly' ? 'every two weeks' : 'every week'}`;
}

/**
 * Cuts off a time part, so "2025-03-03T00:00:00" becomes "2025-03-03". A missing date becomes an
 * empty text, which sorts below every date and thus puts a series without a start last in its
 * group.
 */
const dayOf = (date: string | null | undefined) => date?.slice(0, 10) ?? '';
const compareTexts = (a: string, b: string) => (a < b ? -1 : Number(a > b));
