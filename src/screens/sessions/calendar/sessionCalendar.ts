// The days, titles and day lists of the session calendar. Days are local.

import {
  type Day,
  eachDayOfInterval,
  endOfMonth,
  endOfWeek,
  format,
  isSameMonth,
  isValid,
  parseISO,
  startOfDay,
  startOfMonth,
  startOfWeek,
} from 'date-fns';
import { LONG_DATE_FORMAT } from '../../../config/constants';
import { logger } from '../../../ground/logger/logger';
import { describeDateShape } from '../../../shared/time/dates';

export type CalendarView = 'day' | 'week' | 'month' | 'agenda';

/**
 * The least a session must have to be placed on a day; the functions below stay generic and hand
 * back the caller's own type.
 */
export interface CalendarSession {
  startDate?: string | null;
}

/** Stands in the list of a day without sessions. */
export const EMPTY_DAY = 'empty';

export interface DaySection<Session> {
  /** "yyyy-MM-dd" */
  date: string;
  /**
   * From agendaSections this is never an empty list: it holds the day's sessions, or EMPTY_DAY as
   * its single entry.
   */
  data: (Session | typeof EMPTY_DAY)[];
}

const MONDAY: Day = 1;
const DAY_KEY_FORMAT = 'yyyy-MM-dd';

const log = logger.child('index');

/**
 * The agenda spans one day, just as the day view does. A month gives its own days only, without
 * the neighbouring ones that would fill up whole weeks.
 */
export function calendarDaysForView(date: Date, view: CalendarView, weekStartsOn: Day = MONDAY): Date[] {
  if (view === 'day' || view === 'agenda') return [startOfDay(date)];
  return view === 'week'
    ? eachDayOfInterval({
        start: startOfWeek(date, { weekStartsOn }),
        end: endOfWeek(date, { weekStartsOn }),
      })
    : eachDayOfInterval({ start: startOfMonth(date), end: endOfMonth(date) });
}

/**
 * A week within one month names it once, as in "Jun 3 – 9, 2024"; one across two months names
 * both, as in "Jul 29 – Aug 4, 2024". The year is that of the last day.
 */
export function calendarTitle(date: Date, view: CalendarView, weekStartsOn: Day = MONDAY): string {
  if (view === 'day' || view === 'agenda') return format(date, LONG_DATE_FORMAT);
  if (view === 'month') return format(date, 'MMMM, yyyy');
  const first = startOfWeek(date, { weekStartsOn });
  const last = endOfWeek(date, { weekStartsOn });
  return `${format(first, 'MMM d')} – ${format(last, isSameMonth(first, last) ? 'd, yyyy' : 'MMM d, yyyy')}`;
}

/** Sessions by day key "yyyy-MM-dd", earliest first; those without a readable start are left out. */
export function groupSessionsByDay<Session extends CalendarSession>(
  sessions: readonly Session[],
): Map<string, Session[]> {
  // Each start is parsed once and kept beside its session, for both the sorting and the day key.
  const timed = sessions.flatMap((session) => {
    if (!session.startDate) return [];
    const start = parseISO(session.startDate);
    if (isValid(start)) return { session, start };
    // The session is left out, but not silently; the note gets a description of the text's shape
    // instead of the text.
    log.note('groupSessionsByDay: unparseable start date', {
      dateShape: describeDateShape(session.startDate),
    });
    return [];
  });
  // Sorts the new list, so the caller's array keeps its order. Since the days are filled in this
  // order, each day's sessions come out sorted too.
  timed.sort((first, second) => first.start.getTime() - second.start.getTime());

  const days = new Map<string, Session[]>();
  for (const { session, start } of timed) {
    // The key is the local day of the start: a text ending in 23:30Z falls on the next day where
    // local time is two hours ahead.
    const key = format(start, DAY_KEY_FORMAT);
    const day = days.get(key);
    if (day) day.push(session);
    else days.set(key, [session]);
  }
  return days;
}

/** One section for each day of the view, in order. */
export function agendaSections<Session extends CalendarSession>(
  sessions: readonly Session[],
  date: Date,
  view: CalendarView,
  weekStartsOn: Day = MONDAY,
): DaySection<Session>[] {
  // Sessions outside the view's days are grouped too, but no day asks for them, so they drop out
  // here.
  const byDay = groupSessionsByDay(sessions);
  return calendarDaysForView(date, view, weekStartsOn).map((day) => {
    const key = format(day, DAY_KEY_FORMAT);
    return { date: key, data: byDay.get(key) ?? [EMPTY_DAY] };
  });
}
