// Which sessions wait for the server's verdict.
import { SESSION_STATUS_CODES, VALIDATION_STATUS_CODES } from '../../../config/optionSets';
import { databaseService } from '../../../database/databaseService';
import { sqlLowerIn, sqlLowerNotIn, withOptionSetCodes } from '../../../shared/text/sqlText';
import { CLOSED_ASSIGNMENT_STATUSES } from '../status/sessionStatusRules';

const AWAITED_STATUSES: readonly string[] = ['Pending', 'Validating', 'Generating'];

/** The server has yet to decide. */
export const isAwaitedStatus = (validationStatus: string | undefined): boolean =>
  AWAITED_STATUSES.includes(validationStatus ?? '');

/** Neither closed sessions nor encounters that stand for a whole series get a verdict. */
const AWAITING_SESSIONS_SQL = `SELECT ea.id FROM kvt_encounterassignment ea
  LEFT JOIN msemr_encounter e ON e.id = ea.kvt_encounter_id
  WHERE ${sqlLowerIn('ea.kvt_validationstatus', withOptionSetCodes(VALIDATION_STATUS_CODES, AWAITED_STATUSES))}
    AND (ea.statuscode IS NULL
      OR ${sqlLowerNotIn('ea.statuscode', withOptionSetCodes(SESSION_STATUS_CODES, CLOSED_ASSIGNMENT_STATUSES))})
    AND COALESCE(CAST(e.kvt_scheduletype AS TEXT), '') NOT IN ('RecurringEncounter', '606210000')`;

export async function listAwaitingSessions(): Promise<string[]> {
  const rows = await databaseService.executeSql<{ id: string }>(AWAITING_SESSIONS_SQL);
  return rows.map(({ id }) => id);
}
