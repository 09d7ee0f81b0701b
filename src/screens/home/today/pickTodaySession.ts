// Chooses the session that the home screen puts first: the one that runs, else the one to go to next.
import { isSameDay, parseISO } from 'date-fns';
import type { Session } from '../../../services/sessions/list/Session';
import { resolveDisplayStatus } from '../../../services/sessions/status/sessionStatusRules';
import type { SessionStatus } from '../../../shared/sessions/sessionStatusTypes';

export interface TodaySession {
  readonly session: Session | null;
  readonly state: 'in-progress' | 'up-next' | null;
  /** The other sessions of today. */
  readonly restCount: number;
}

/** Nobody goes to these. */
const NOT_HELD: readonly SessionStatus[] = ['canceled', 'draft', 'inactive'];

export function pickTodaySession(sessions: readonly Session[], now: Date): TodaySession {
  const todays = sessions.filter(
    (session) =>
      isSameDay(parseISO(session.startDate), now) && !NOT_HELD.includes(resolveDisplayStatus(session)),
  );
  const running = sessions.find((session) => resolveDisplayStatus(session) === 'in-progress');
  const session = running ?? findNext(todays, now.toISOString());
  const restCount = todays.length - (session && todays.includes(session) ? 1 : 0);
  return { session, state: session && (running ? 'in-progress' : 'up-next'), restCount };
}

/** Times are ISO texts in UTC. The latest of those that should have begun comes before all that are still to come. */
function findNext(todays: readonly Session[], now: string): Session | null {
  const waiting = todays
    .filter((session) => resolveDisplayStatus(session) === 'scheduled')
    .filter(({ startDate, endDate }) => (endDate ?? startDate) > now)
    .sort((first, second) => (sortKey(first) < sortKey(second) ? -1 : 1));
  const latestStart = waiting.findLast(({ startDate }) => startDate <= now)?.startDate;
  return waiting.find(({ startDate }) => startDate === latestStart || startDate > now) ?? null;
}

const sortKey = ({ startDate, id }: Session): string => `${startDate}|${id}`;
