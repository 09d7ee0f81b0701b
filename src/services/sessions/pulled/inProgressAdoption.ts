// Which session runs on this device when no marker says so, for example after the account was opened on another one: the
// practitioner's own session of today that is in progress. A session that was left here once isn't taken up again.
import { endOfDay, startOfDay } from 'date-fns';
import { SESSION_STATUS_CODES } from '../../../config/optionSets';
import { registerDatabaseCollaborator } from '../../../database/base/databaseCollaborators';
import { ENCOUNTER_FROM } from '../../../database/base/sessionSqlFragments';
import type { SqlExecutor } from '../../../database/base/types';
import { databaseService } from '../../../database/databaseService';
import { IN_PROGRESS_SESSION, LocalVariables } from '../../../database/tables/localVariables';
import { logger } from '../../../ground/logger/logger';
import { idsEqual } from '../../../shared/targets/measures';
import { type StoredOption, toAssignmentStatusName } from '../../../shared/text/optionLabels';
import { sqlLowerIn, withOptionSetCodes } from '../../../shared/text/sqlText';
import { formatDateKey } from '../../../shared/time/calendarDates';
import {
  localDayRangeUtc,
  sqlDayRangeParams,
  sqlNormalizedDateTimeExpr,
  toLocalDateOnly,
} from '../../../shared/time/dates';
import { registerSyncCallbacks } from '../../sync/syncCallbacks';
import { hasSessionEnded } from '../status/sessionStatusRules';
import { pauseStopwatches } from '../stopwatchStorage';

const LEFT_HERE_PREFIX = 'SessionLeftHere:';

const log = logger.child('inProgressAdoption');

/** The local variable that marks a session which stopped running on this device; its value is the day. */
export const sessionLeftHereKey = (sessionId: string): string =>
  `${LEFT_HERE_PREFIX}${sessionId.toLowerCase()}`;

export const InProgressAdoption = {
  async find(practitionerId: string): Promise<string> {
    const { startUtc, endUtc } = localDayRangeUtc(today(), today());
    // Whole days of the stored text, in either of its forms: they let an index serve.
    const [firstDay, dayAfter] = sqlDayRangeParams(startOfDay(new Date()), endOfDay(new Date()));
    const periodStart = sqlNormalizedDateTimeExpr('ea.kvt_periodstart');
    const [session] = await databaseService.executeSql<{ id: string }>(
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
  },

  async markLeft(sessionId: string): Promise<void> {
    try {
      await databaseService.setLocalVariable(sessionLeftHereKey(sessionId), today());
      await databaseService.executeSql(
        `DELETE FROM AppLocalVariable WHERE variable_name LIKE '${LEFT_HERE_PREFIX}%' AND variable_value < ?`,
        [today()],
      );
    } catch (error) {
      log.warn('Could not record that a session left progress', error);
    }
  },
};

/** Follows what the server says of today's sessions with the markers of this device. */
export async function settlePulledSessions(
  db: SqlExecutor,
  rows: readonly Record<string, unknown>[],
  trackedSessionId: string | null,
  userId: string | null,
): Promise<void> {
  const variables = new LocalVariables(db);
  for (const row of rows) {
    const session = readPulledSession(row);
    const isTracked = idsEqual(session.id, trackedSessionId);
    const isOwn = idsEqual(session.practitionerId, userId);
    if (toLocalDateOnly(session.periodStart) !== today() || !(isTracked || isOwn)) continue;
    try {
      if (session.status === 'Scheduled') {
        await variables.deleteLocalVariable(sessionLeftHereKey(session.id));
      } else if (hasStoppedRunning(session, isTracked)) {
        void pauseStopwatches(session.id);
        const running = await variables.getLocalVariable(IN_PROGRESS_SESSION);
        if (running && idsEqual(running, session.id)) await variables.clearInProgressSessionId(running);
      }
    } catch (error) {
      log.warn('could not settle a pulled session', { sessionId: session.id }, error);
    }
  }
}

interface PulledSession {
  readonly id: string;
  readonly status: string | null;
  readonly practitionerId: string;
  readonly periodStart: string;
  readonly hasEnded: boolean;
}

/** The server may still hold the status from before a session was started here, which then has no end. */
function hasStoppedRunning({ status, hasEnded }: PulledSession, isTracked: boolean): boolean {
  if (!hasSessionEnded(status)) return false;
  if (status !== 'Incomplete' && status !== 'ReadytoSubmit') return true;
  return hasEnded && !isTracked;
}

function readPulledSession(row: Record<string, unknown>): PulledSession {
  const fields = new Map(Object.entries(row).map(([column, value]) => [column.toLowerCase(), value]));
  const text = (column: string) => String(fields.get(column) ?? '');
  return {
    id: text('id'),
    status: toAssignmentStatusName(fields.get('statuscode') as StoredOption),
    practitionerId: text('kvt_encounterpractitioner_id'),
    periodStart: text('kvt_periodstart'),
    hasEnded: text('kvt_actualperiodend') !== '',
  };
}

const today = () => formatDateKey(new Date());

registerDatabaseCollaborator('inProgressAdoption', InProgressAdoption);
registerSyncCallbacks({ settlePulledSessions });
