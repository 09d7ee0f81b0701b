// The office may give a session to a colleague without knowing that it has begun, as on a device without a connection. It then
// leaves the calendar of whoever held it, with a note that only the colleague can finish.
import { inAnyCaseSql } from '../../../database/base/idList';
import { databaseService } from '../../../database/databaseService';
import { sessionLeftHereKey } from '../../../database/tables/InProgressAdoption';
import { IN_PROGRESS_SESSION } from '../../../database/tables/localVariables';
import { formatDayAndTime } from '../../../ground/dates/formatDates';
import { logger } from '../../../ground/logger/logger';
import { IS_NOT_HANDED_IN_SQL } from '../../../queries/sessions/sessionListSql';
import { signedInUserId } from '../../../queries/signedInUser';
import { postRefusalNotice } from '../../sync/status/syncNotices';

interface GivenSession {
  readonly id: string;
  readonly startsAt: string;
  readonly providerId: string;
  readonly providerName: string | null;
}

const LEFT_HERE = sessionLeftHereKey('');
const MARKED_ID_SQL = `CASE WHEN mark.variable_name = '${IN_PROGRESS_SESSION}'
  THEN mark.variable_value ELSE substr(mark.variable_name, ${LEFT_HERE.length + 1}) END`;

const log = logger.child('GivenSessions');
const told = new Set<string>();

/** Of those that run on this device or ran here lately; once for each colleague while the app runs. Never rejects. */
export async function tellOfGivenSessions(): Promise<void> {
  const userId = signedInUserId();
  if (!userId) return;
  try {
    const given = await databaseService.executeSql<GivenSession>(
      `SELECT ea.id, ea.kvt_periodstart AS startsAt, ea.kvt_encounterpractitioner_id AS providerId,
         provider.fullname AS providerName
       FROM AppLocalVariable mark CROSS JOIN kvt_encounterassignment ea ON ea.id ${inAnyCaseSql(MARKED_ID_SQL)}
       LEFT JOIN contact provider ON provider.id ${inAnyCaseSql('ea.kvt_encounterpractitioner_id')}
       WHERE (mark.variable_name = '${IN_PROGRESS_SESSION}' OR substr(mark.variable_name, 1, ?) = ?)
         AND COALESCE(ea.kvt_encounterpractitioner_id, '') <> ''
         AND lower(ea.kvt_encounterpractitioner_id) <> lower(?) AND ${IS_NOT_HANDED_IN_SQL}`,
      [LEFT_HERE.length, LEFT_HERE, userId],
    );
    for (const { id, startsAt, providerId, providerName } of given) {
      const gift = `${id} ${providerId}`;
      if (told.has(gift)) continue;
      told.add(gift);
      postRefusalNotice(
        `Your session of ${formatDayAndTime(startsAt)} has been given to ${providerName ?? 'a colleague'}, although it had ` +
          'begun. What you recorded stays in it. If it is still yours, please tell your agency: only its provider can finish ' +
          'its note and submit it.',
      );
    }
  } catch (error) {
    log.note('could not look for sessions that were given away after they had begun', error);
  }
}
