// The days that each view of the calendar loads, and the step to the next or the previous period. Days are local.
import {
  addDays,
  addMonths,
  type Day,
  endOfDay,
  endOfMonth,
  endOfWeek,
  isSameMonth,
  isSameWeek,
  startOfDay,
  startOfMonth,
  startOfWeek,
} from 'date-fns';

export type SessionsViewMode = 'day' | 'week' | 'month' | 'agenda';

export interface ViewRange {
  readonly start: Date;
  readonly end: Date;
}

const MONDAY = 1;
const DAYS_PER_WEEK = 7;

/** A month shown as a grid also shows the days that complete its first and its last week. */
export function getViewRange(
  date: Date,
  viewMode: SessionsViewMode,
  firstDayOfWeek: number = MONDAY,
  isMonthGrid = false,
): ViewRange {
  const week = { weekStartsOn: firstDayOfWeek as Day };
  const month = { start: startOfMonth(date), end: endOfMonth(date) };
  switch (viewMode) {
    case 'day':
      return { start: startOfDay(date), end: endOfDay(date) };
    case 'week':
      return { start: startOfWeek(date, week), end: endOfWeek(date, week) };
    case 'agenda':
      // A swipe shows the weeks beside it at once.
      return {
        start: addDays(startOfWeek(date, week), -DAYS_PER_WEEK),
        end: addDays(endOfWeek(date, week), DAYS_PER_WEEK),
      };
    case 'month':
      return isMonthGrid ? { start: startOfWeek(month.start, week), end: endOfWeek(month.end, week) } : month;
  }
}

/** A step into the current week or month lands on today. */
export function stepPeriod(
  date: Date,
  viewMode: SessionsViewMode,
  direction: 1 | -1,
  firstDayOfWeek: number = MONDAY,
): Date {
  const today = startOfDay(new Date());
  if (viewMode === 'month') {
    const month = addMonths(startOfMonth(date), direction);
    return isSameMonth(month, today) ? today : month;
  }
  if (viewMode !== 'week') return addDays(date, direction);
  const options = { weekStartsOn: firstDayOfWeek as Day };
  const week = startOfWeek(addDays(date, direction * DAYS_PER_WEEK), options);
  return isSameWeek(week, today, options) ? today : week;
}
