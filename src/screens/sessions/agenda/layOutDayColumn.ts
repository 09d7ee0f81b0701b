// What one day of the agenda's time grid shows: at most three of the sessions that start within an hour, and a note of the rest.
import { getHours, parseISO } from 'date-fns';
import { TIMELINE_HOUR_HEIGHT } from '../../../ground/theme/timelineGeometry';
import type { Session } from '../../../services/sessions/list/Session';
import { formatDateKey } from '../../../shared/time/calendarDates';
import { groupSessionsByDay } from '../calendar/sessionCalendar';
import { layoutOverlapColumns, type PlacedSession } from './layoutOverlapColumns';

export interface HourOverflow {
  readonly hour: number;
  /** Sessions that are not drawn. */
  readonly count: number;
  /**
   * Measured from the top of the day's column, like the minutes of the placed sessions.
   */
  readonly top: number;
}

export interface DayColumnLayout {
  readonly placed: readonly PlacedSession[];
  readonly overflows: readonly HourOverflow[];
}

const MAX_PER_HOUR = 3;
const CALLOUT_GAP = 3;
const CALLOUT_FROM_HOUR = 4;

/**
 * Picks the sessions before it assigns columns, so those left out don't make the drawn ones
 * narrower.
 */
export function layOutDayColumn(sessions: readonly Session[], day: Date): DayColumnLayout {
  const byHour = new Map<number, Session[]>();
  const taken: Session[] = [];
  // Relies on the order by start: it decides which three of an hour are kept, and
  // layoutOverlapColumns needs it too.
  for (const session of groupSessionsByDay(sessions).get(formatDateKey(day)) ?? []) {
    const hour = startHour(session);
    const started = byHour.get(hour) ?? [];
    if (started.length < MAX_PER_HOUR) taken.push(session);
    // Also holds the sessions that aren't drawn, as the count comes from this list: five started
    // gives 2.
    byHour.set(hour, [...started, session]);
  }
  const placed = layoutOverlapColumns(taken);
  const overflows = [...byHour].flatMap(([hour, started]) => {
    const count = started.length - MAX_PER_HOUR;
    if (count <= 0) return [];
    // Only sessions that start in this hour count, but one that runs past it pushes the note down
    // with its end.
    const ends = placed.filter(({ session }) => startHour(session) === hour).map(({ endMin }) => endMin);
    return {
      hour,
      count,
      top: Math.max(hour * TIMELINE_HOUR_HEIGHT + CALLOUT_FROM_HOUR, ...ends) + CALLOUT_GAP,
    };
  });
  return { placed, overflows };
}

/**
 * The local hour, used for both grouping and finding the ends, so the two agree.
 */
const startHour = ({ startDate }: Session): number => getHours(parseISO(startDate));
