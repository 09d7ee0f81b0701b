// Scores the rates over a whole session anew once its length has changed. Never rejects: the new times are stored
// already.
import { SESSION_STATUS_CODES } from '../../../config/optionSets';
import { databaseService } from '../../../database/databaseService';
import { combineGuids } from '../../../ground/ids/ids';
import { logger } from '../../../ground/logger/logger';
import { idsEqual } from '../../../shared/ids/idsEqual';
import { RATE_CODE_IDS } from '../../../shared/measures/MEASURES';
import { isTrueLike } from '../../../shared/text/lenientBoolean';
import { sqlLowerIn, withOptionSetCodes } from '../../../shared/text/sqlText';
import { observationUpdateCommands } from '../../observations/observationUpdateCommands';

/** A running session is scored when it ends, and a submitted one is final. */
const KEEPS_RATES = sqlLowerIn(
  'ea.statuscode',
  withOptionSetCodes(SESSION_STATUS_CODES, ['InProgress', 'Submitted']),
);

const log = logger.child('scoreSessionRates');

export async function scoreSessionRates(sessionId: string): Promise<void> {
  try {
    const targetIds = await readRatedTargets(sessionId);
    if (targetIds.length > 0) {
      await observationUpdateCommands.updateRateObservationDetails(sessionId, targetIds);
    }
  } catch (error) {
    log.warn('the rates of a session could not follow its new length', { sessionId }, error);
  }
}

/** A summary without entries of its own stays as another client scored it. */
async function readRatedTargets(sessionId: string): Promise<string[]> {
  const rows = await databaseService.executeSql<{ id: string; targetId: string; isOverSession: unknown }>(
    `SELECT o.id, o.kvt_target_id AS targetId, o.msemr_valueboolean AS isOverSession
     FROM msemr_observation o JOIN kvt_encounterassignment ea ON ea.id = o.kvt_encounterservice_id
     WHERE o.kvt_encounterservice_id = ? AND o.kvt_target_id IS NOT NULL
       AND ${sqlLowerIn('o.msemr_code_id', RATE_CODE_IDS)}
       AND NOT COALESCE(${KEEPS_RATES}, 0)
       AND EXISTS (SELECT 1 FROM msemr_observationcomponent c WHERE c.msemr_observation_id = o.id)`,
    [sessionId],
  );
  return rows
    .filter(
      ({ id, targetId, isOverSession }) =>
        isTrueLike(isOverSession) && idsEqual(id, combineGuids(targetId, sessionId)),
    )
    .map(({ targetId }) => targetId);
}
