// Which hour of the day stands at the top of the time grid when it opens.
import { isToday, parseISO } from 'date-fns';
import type { Session } from '../../../services/sessions/list/Session';
import { formatDateKey } from '../../../shared/time/calendarDates';
import { groupSessionsByDay } from '../calendar/sessionCalendar';

/** Where a day without sessions opens. */
export const MORNING = 6;

export const sessionsOfDay = (sessions: readonly Session[], day: Date): readonly Session[] =>
  groupSessionsByDay(sessions).get(formatDateKey(day)) ?? [];

/** Leaves some room above the session. */
export const hourAbove = ({ startDate }: Session): number => parseISO(startDate).getHours() - 0.5;

/** May be below 0 just after midnight; null when nothing tells. */
export function firstScrollHour(
  sessions: readonly Session[],
  selectedDate: Date,
  visibleDays: readonly Date[],
): number | null {
  if (visibleDays.some((day) => isToday(day))) return new Date().getHours() - 1;
  const [first] = sessionsOfDay(sessions, selectedDate);
  return first ? hourAbove(first) : null;
}
