// The office may move a session to a later day without knowing that it has begun, as on a device without a connection. Nobody
// but whoever holds it can tell, and what was recorded is dated to a day that is still to come.
import { endOfDay } from 'date-fns';
import { databaseService } from '../../../database/databaseService';
import { formatDate, formatDayAndTime } from '../../../ground/dates/formatDates';
import { logger } from '../../../ground/logger/logger';
import { presentTime } from '../../../ground/platform/serverClock';
import { IS_NOT_HANDED_IN_SQL } from '../../../queries/sessions/sessionListSql';
import { signedInUserId } from '../../../queries/signedInUser';
import { sqlNormalizedDateTimeExpr, toSqlUtcDateTime } from '../../../shared/time/dates';
import { postRefusalNotice } from '../../sync/status/syncNotices';

interface MovedSession {
  readonly id: string;
  readonly begunAt: string;
  readonly startsAt: string;
}

const DAY = 'EEEE, MMM d';

const log = logger.child('MovedSessions');
const told = new Set<string>();

/** Once for each move while the app runs. Never rejects. */
export async function tellOfMovedSessions(): Promise<void> {
  const practitionerId = signedInUserId();
  if (!practitionerId) return;
  try {
    const moved = await databaseService.executeSql<MovedSession>(
      `SELECT ea.id, ea.kvt_actualperiodstart AS begunAt, ea.kvt_periodstart AS startsAt
       FROM kvt_encounterassignment ea
       WHERE ea.kvt_periodstart > ? AND ${sqlNormalizedDateTimeExpr('ea.kvt_periodstart')} > ?
         AND COALESCE(ea.kvt_actualperiodstart, '') <> '' AND ${IS_NOT_HANDED_IN_SQL}
         AND lower(ea.kvt_encounterpractitioner_id) = lower(?)`,
      [...endOfToday(), practitionerId],
    );
    for (const { id, begunAt, startsAt } of moved) {
      const move = `${id} ${startsAt}`;
      if (told.has(move)) continue;
      told.add(move);
      postRefusalNotice(
        `Your session of ${formatDayAndTime(begunAt)} has been moved to ${formatDate(startsAt, DAY)}, although it had begun. ` +
          'What you recorded is kept. Please put its date right before it is submitted, or ask your agency to.',
      );
    }
  } catch (error) {
    log.note('could not look for sessions that were moved after they had begun', error);
  }
}

/** The day alone lets an index serve, whichever form the stored text has. */
function endOfToday(): [day: string, time: string] {
  const end = toSqlUtcDateTime(endOfDay(presentTime()));
  return [end.slice(0, 10), end];
}
