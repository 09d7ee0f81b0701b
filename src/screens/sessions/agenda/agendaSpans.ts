// How many days the agenda's time grid shows, and the days before and after them.
import { addDays, addWeeks, type Day, isSameWeek, startOfWeek, subDays } from 'date-fns';

export type AgendaSpan = '1day' | '3day' | 'workweek' | 'week';

export const AGENDA_SPANS: readonly { readonly span: AgendaSpan; readonly label: string }[] = [
  { span: '1day', label: '1 Day' },
  { span: '3day', label: '3 Day' },
  { span: 'workweek', label: 'Work Wk' },
  { span: 'week', label: 'Week' },
];

const DAY_COUNTS: Readonly<Record<AgendaSpan, number>> = { '1day': 1, '3day': 3, workweek: 5, week: 7 };
const MONDAY: Day = 1;

const workweekStart = (date: Date): Date => startOfWeek(date, { weekStartsOn: MONDAY });

export function daysForSpan(span: AgendaSpan, date: Date, weekStartsOn: Day = MONDAY): Date[] {
  const first =
    span === 'workweek' ? workweekStart(date) : span === 'week' ? startOfWeek(date, { weekStartsOn }) : date;
  return Array.from({ length: DAY_COUNTS[span] }, (_, index) => addDays(first, index));
}

/** The date of the period beside the shown one. */
export function stepSpan(span: AgendaSpan, date: Date, direction: 1 | -1): Date {
  const next = addDays(date, direction * DAY_COUNTS[span]);
  if (span !== 'workweek' || !isSameWeek(next, date, { weekStartsOn: MONDAY })) return next;
  // Five days on from a Monday, or back from a weekend, is still the week that is shown.
  return direction === 1 ? addWeeks(date, 1) : subDays(workweekStart(date), 3);
}
