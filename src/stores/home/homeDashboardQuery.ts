// The sessions behind the home screens: the practitioner's own of the last weeks, and who else works with the same learner at
// the same time.
import { endOfDay, startOfDay, subDays } from 'date-fns';
import { IN_ID_LIST, idList } from '../../database/base/idList';
import { databaseService } from '../../database/databaseService';
import { logger } from '../../ground/logger/logger';
import { presentTime } from '../../ground/platform/serverClock';
import { readSessionRows } from '../../services/sessions/list/readSessionRows';
import type { ListedSession, Session } from '../../services/sessions/list/Session';
import { isListableSession, toSession } from '../../services/sessions/list/toSession';
import type { SessionStatus } from '../../shared/sessions/sessionStatusTypes';
import { isoToSqlDateTime, sqlNormalizedDateTimeExpr } from '../../shared/time/dates';
import { loadMySessionsInRange } from '../sessions/useSessionsStore';

const DAYS_SHOWN = 30;
/** Nobody works in these. */
const NOT_HELD: readonly SessionStatus[] = ['canceled', 'draft', 'inactive'];

const log = logger.child('HomeDashboardQuery');

/** Null when they can't be read. */
export async function loadHomeSessions(): Promise<Session[] | null> {
  const now = presentTime();
  try {
    return await loadMySessionsInRange(startOfDay(subDays(now, DAYS_SHOWN)), endOfDay(now));
  } catch (error) {
    log.note('Home dashboard session load failed:', error);
    return null;
  }
}

type TimedSession = ListedSession & Required<Pick<ListedSession, 'endDate' | 'patientId'>>;

/** The names of the other providers by session id; empty when they can't be read. */
export async function loadOverlappingProviders(
  sessions: readonly ListedSession[],
): Promise<Map<string, string[]>> {
  const timed = sessions.filter(
    (session): session is TimedSession => Boolean(session.patientId) && Boolean(session.endDate),
  );
  if (timed.length === 0 || !databaseService.isReady()) return new Map();
  try {
    const others = await readSessionsAround(timed);
    return new Map(timed.map((session) => [session.id, otherProvidersOf(session, others)]));
  } catch (error) {
    log.note('Home overlapping-provider lookup failed:', error);
    return new Map();
  }
}

/** Every session of these learners between the first start and the last end. */
async function readSessionsAround(sessions: readonly TimedSession[]): Promise<ListedSession[]> {
  const [firstStart = ''] = sessions.map(({ startDate }) => startDate).sort();
  const lastEnd =
    sessions
      .map(({ endDate }) => endDate)
      .sort()
      .at(-1) ?? '';
  const rows = await readSessionRows(
    // The first condition lets an index serve.
    ` AND ea.kvt_periodend >= ? AND c.id ${IN_ID_LIST}
      AND ${sqlNormalizedDateTimeExpr('ea.kvt_periodstart')} < ?
      AND ${sqlNormalizedDateTimeExpr('ea.kvt_periodend')} > ?`,
    [
      firstStart.slice(0, 10),
      idList(new Set(sessions.map(({ patientId }) => patientId))),
      isoToSqlDateTime(lastEnd),
      isoToSqlDateTime(firstStart),
    ],
  );
  return rows
    .map(toSession)
    .filter(
      (session) =>
        !NOT_HELD.includes(session.status) && Boolean(session.providerName) && isListableSession(session),
    );
}

function otherProvidersOf(session: TimedSession, others: readonly ListedSession[]): string[] {
  const practitionerOf = ({ practitionerId }: ListedSession) => practitionerId?.toLowerCase() ?? '';
  const overlapping = others.filter(
    (other) =>
      other.id !== session.id &&
      other.patientId === session.patientId &&
      practitionerOf(other) !== practitionerOf(session) &&
      other.endDate !== undefined &&
      other.startDate < session.endDate &&
      other.endDate > session.startDate,
  );
  return [...new Set(overlapping.flatMap(({ providerName }) => providerName ?? []))];
}
