// Which sessions fall under electronic visit verification: the payer asks for it, the learner is there in person, and
// the session takes place at home or in the community.
import { LOCATION_TYPE_CODES } from '../../config/optionSets';
import { settings } from '../../config/settings';
import { IN_ID_LIST, idList } from '../../database/base/idList';
import { databaseService } from '../../database/databaseService';
import { logger } from '../../ground/logger/logger';
import { sqlLowerIn, withOptionSetCodes } from '../../shared/text/sqlText';

/** The billing rule of a plan that asks for visit verification. */
export const EVV_BILLING_RULE_ID = settings.evvBillingRuleId.toLowerCase();

const log = logger.child('evvSessions');

const VERIFIED_LOCATIONS = withOptionSetCodes(LOCATION_TYPE_CODES, ['Home', 'Other']);

/** Null when the read fails: callers then treat the session as one that needs verification. */
export async function isEvvSession(sessionId: string): Promise<boolean | null> {
  try {
    return (await readAnswers([sessionId])).get(sessionId) ?? false;
  } catch (error) {
    log.warn('isEvvSession failed', error);
    return null;
  }
}

/** Holds the sessions whose plan has billing rules at all; none when the read fails. */
export async function isEvvSessionBatch(sessionIds: readonly string[]): Promise<Map<string, boolean>> {
  if (sessionIds.length === 0) return new Map();
  try {
    return await readAnswers(sessionIds);
  } catch (error) {
    log.warn('isEvvSessionBatch failed', error);
    return new Map();
  }
}

async function readAnswers(sessionIds: readonly string[]): Promise<Map<string, boolean>> {
  const rows = await databaseService.executeSql<{ sessionId: string; isEvv: number }>(
    `SELECT ea.id AS sessionId, MAX(lower(requirement.kvt_rule_id) = ?
         AND COALESCE(ea.kvt_bcbasupervisionviatelehealth, 1) = 0 AND COALESCE(ipb.kvt_requirespatientpresent, 0) = 1
         AND COALESCE(${sqlLowerIn('l.kvt_locationtype', VERIFIED_LOCATIONS)}, 0)) AS isEvv
     FROM kvt_encounterassignment ea
     JOIN kvtemr_authorizationservice aus ON aus.id = ea.kvt_authorizationservice_id
     JOIN kvtemr_authorization auth ON auth.id = aus.kvtemr_authorization_id
     JOIN msemr_coverage coverage ON coverage.id = auth.kvt_coverage_id
     JOIN kvt_insuranceplanbillingrequirement requirement
       ON requirement.kvt_insuranceplan_id = coverage.kvt_insuranceplan_id
     LEFT JOIN kvt_insuranceplanbenefit ipb ON ipb.id = aus.kvt_servicecode_id
     LEFT JOIN msemr_encounter e ON e.id = ea.kvt_encounter_id
     LEFT JOIN msemr_location l ON l.id = e.kvt_location_id
     WHERE ea.id ${IN_ID_LIST} GROUP BY ea.id`,
    [EVV_BILLING_RULE_ID, idList(sessionIds)],
  );
  return new Map(rows.map(({ sessionId, isEvv }) => [sessionId, isEvv === 1]));
}
