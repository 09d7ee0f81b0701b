// What was recorded for targets on the last day before a session on which anything was.
import { CONDITION_CHANGE_CODE_ID, OBSERVATION_CODE_IDS } from '../../../config/clinicalIds';
import { encounterNotCancelledSql } from '../../../config/sessionCodes';
import { IN_ID_LIST, idList } from '../../../database/base/idList';
import { databaseService } from '../../../database/databaseService';
import { holdsDataSql, isActiveOrNewSql } from '../../../queries/clinicalSql';
import { notExcludedSql } from '../../../queries/observations/exclusionStatus';
import { hasComponentStatusSql } from '../../../queries/observations/taskAnalysisTrials';
import { trialCountSql } from '../../../queries/observations/trialSql';
import { isTrueLike } from '../../../shared/text/lenientBoolean';
import { sqlLowerIn } from '../../../shared/text/sqlText';
import { sqlNormalizedDateTimeExpr, sqlUtcDateTimeExpr, toLocalDateOnly } from '../../../shared/time/dates';

export interface EarlierComponent {
  readonly answerId: string | null;
  readonly score: number | null;
  /** The length of the period in which a rate was counted. */
  readonly seconds: number | null;
}

export interface EarlierObservation {
  readonly targetId: string;
  /** The session in which it was recorded; an entry made by hand stands for itself. */
  readonly sessionKey: string;
  readonly codeId: string;
  readonly quantity: number | null;
  readonly numerator: number | null;
  readonly denominator: number | null;
  /** A rate over the whole session. */
  readonly isOverSession: boolean;
  /** The completed ones. */
  readonly components: readonly EarlierComponent[];
}

interface EarlierRow extends EarlierComponent, Omit<EarlierObservation, 'isOverSession' | 'components'> {
  readonly id: string;
  readonly isOverSession: unknown;
  readonly componentId: string | null;
}

const RECORDED_CODES = [...Object.values(OBSERVATION_CODE_IDS), CONDITION_CHANGE_CODE_ID];

const SESSION_START = sqlNormalizedDateTimeExpr('ea.kvt_periodstart');
const ENTERED_AT = sqlUtcDateTimeExpr('o.msemr_effectivetypedatetime');
/**
 * Days are local. Data entered by hand are dated with the midnight of their day, maybe in another time zone; a change of the
 * conditions has a time of its own.
 */
const DAY = `CASE WHEN ea.id IS NOT NULL THEN date(${SESSION_START}, 'localtime')
  WHEN time(${ENTERED_AT}, 'localtime') = '00:00:00' OR lower(o.msemr_code_id) = '${CONDITION_CHANGE_CODE_ID}' THEN date(${ENTERED_AT}, 'localtime')
  ELSE date(${ENTERED_AT}, '+12 hours') END`;

/** A comment alone tells nothing of how it went, and neither does a task analysis whose trials were all broken off. */
const IS_SCORED = `CASE lower(o.msemr_code_id) WHEN '${OBSERVATION_CODE_IDS.TaskAnalysis}'
  THEN COALESCE(o.msemr_valuetypequantityvalue, NULLIF(o.msemr_valueratiodenominatorvalue, 0)) IS NOT NULL
  ELSE ${holdsDataSql('o')} END`;

/** An observation without a session counts by its day, any other one by the start of its session. */
const EARLIER_SQL = `WITH earlier AS (
    SELECT o.id, o.kvt_target_id AS targetId, lower(o.msemr_code_id) AS codeId,
      COALESCE(NULLIF(o.kvt_encounterservice_id, ''), o.id) AS sessionKey,
      o.msemr_valuetypequantityvalue AS quantity, o.msemr_valuerationumeratorvalue AS numerator,
      ${trialCountSql('o')} AS denominator, o.msemr_valueboolean AS isOverSession,
      ${DAY} AS day, MAX(${DAY}) OVER (PARTITION BY o.kvt_target_id) AS lastDay
    FROM msemr_observation o LEFT JOIN kvt_encounterassignment ea ON ea.id = o.kvt_encounterservice_id
    WHERE o.kvt_target_id ${IN_ID_LIST} AND ${sqlLowerIn('o.msemr_code_id', RECORDED_CODES)}
      AND ${isActiveOrNewSql('o')} AND ${notExcludedSql('o')} AND ${encounterNotCancelledSql('ea')}
      AND COALESCE(o.msemr_effectivetypedatetime, '') <> ''
      AND (lower(o.msemr_code_id) = '${CONDITION_CHANGE_CODE_ID}' OR ${IS_SCORED})
      AND EXISTS (SELECT 1 FROM msemr_careplangoal cpg JOIN msemr_careplan cp ON cp.id = cpg.msemr_careplan_id
        WHERE cpg.kvtemr_goal_id = o.kvt_target_id AND cp.msemr_patientidentifier_id = ?)
      AND CASE WHEN ea.id IS NULL THEN ${DAY} < ? ELSE ${SESSION_START} < ? END)
  SELECT earlier.*, c.id AS componentId, lower(c.msemr_obscomponentcode_id) AS answerId,
    c.msemr_valuequantityvalue AS score, c.msemr_valuerationumerator AS seconds
  FROM earlier LEFT JOIN msemr_observationcomponent c
    ON c.msemr_observation_id = earlier.id AND ${hasComponentStatusSql('c', ['Completed'])}
  WHERE earlier.day = earlier.lastDay ORDER BY earlier.id, c.id`;

/** By target, before the start of a session in its comparable form. */
export async function loadEarlierObservations(
  learnerId: string,
  sessionStart: string,
  targetIds: readonly string[],
): Promise<Map<string, EarlierObservation[]>> {
  const rows = await databaseService.executeSql<EarlierRow>(EARLIER_SQL, [
    idList(targetIds),
    learnerId,
    toLocalDateOnly(sessionStart),
    sessionStart,
  ]);
  const byObservation = new Map<string, EarlierObservation & { components: EarlierComponent[] }>();
  for (const { id, componentId, answerId, score, seconds, ...values } of rows) {
    const observation = byObservation.get(id) ?? {
      ...values,
      isOverSession: isTrueLike(values.isOverSession),
      components: [],
    };
    if (componentId !== null) observation.components.push({ answerId, score, seconds });
    byObservation.set(id, observation);
  }
  const byTarget = new Map<string, EarlierObservation[]>();
  for (const observation of byObservation.values()) {
    const ofTarget = byTarget.get(observation.targetId) ?? [];
    byTarget.set(observation.targetId, ofTarget);
    ofTarget.push(observation);
  }
  return byTarget;
}
