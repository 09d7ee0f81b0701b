// Which session runs on this device when no marker says so, for example after the account was opened on another one: the
// practitioner's own session of today that is in progress. A session that was left here once isn't taken up again.
import { endOfDay, startOfDay } from 'date-fns';
import { SESSION_STATUS_CODES } from '../../config/optionSets';
import { logger } from '../../ground/logger/logger';
import { sqlLowerIn, withOptionSetCodes } from '../../shared/text/sqlText';
import { formatDateKey } from '../../shared/time/calendarDates';
import { localDayRangeUtc, sqlDayRangeParams, sqlNormalizedDateTimeExpr } from '../../shared/time/dates';
import { ENCOUNTER_FROM } from '../base/sessionSqlFragments';
import type { SqlRunner } from '../base/types';

const LEFT_HERE_PREFIX = 'SessionLeftHere:';

const log = logger.child('inProgressAdoption');

/** The local variable that marks a session which stopped running on this device; its value is the day. */
export const sessionLeftHereKey = (sessionId: string): string =>
  `${LEFT_HERE_PREFIX}${sessionId.toLowerCase()}`;

export class InProgressAdoption {
  constructor(private readonly db: SqlRunner) {}

  /** An empty text when there is none. */
  async find(practitionerId: string): Promise<string> {
    const { startUtc, endUtc } = localDayRangeUtc(today(), today());
    // Whole days of the stored text, in either of its forms: they let an index serve.
    const [firstDay, dayAfter] = sqlDayRangeParams(startOfDay(new Date()), endOfDay(new Date()));
    const periodStart = sqlNormalizedDateTimeExpr('ea.kvt_periodstart');
    const [session] = await this.db.executeSql<{ id: string }>(
      `SELECT ea.id ${ENCOUNTER_FROM}
       WHERE ${sqlLowerIn('ea.statuscode', withOptionSetCodes(SESSION_STATUS_CODES, ['InProgress']))}
         AND lower(ea.kvt_encounterpractitioner_id) = lower(?)
         AND ea.kvt_periodstart >= ? AND ea.kvt_periodstart < ?
         AND ${periodStart} >= ? AND ${periodStart} < ? AND COALESCE(ea.kvt_actualperiodend, '') = ''
         AND NOT EXISTS (SELECT 1 FROM AppLocalVariable
           WHERE variable_name = '${LEFT_HERE_PREFIX}' || lower(ea.id))
       ORDER BY ${sqlNormalizedDateTimeExpr('ea.kvt_actualperiodstart')} DESC, ea.id LIMIT 1`,
      [practitionerId, firstDay, dayAfter, startUtc, endUtc],
    );
    return session?.id ?? '';
  }

  async markLeft(sessionId: string): Promise<void> {
    try {
      await this.db.executeSql(
        'INSERT OR REPLACE INTO AppLocalVariable (variable_name, variable_value) VALUES (?, ?)',
        [sessionLeftHereKey(sessionId), today()],
      );
      await this.db.executeSql(
        `DELETE FROM AppLocalVariable WHERE variable_name LIKE '${LEFT_HERE_PREFIX}%' AND variable_value < ?`,
        [today()],
      );
    } catch (error) {
      log.warn('Could not record that a session left progress', error);
    }
  }
}

const today = () => formatDateKey(new Date());
