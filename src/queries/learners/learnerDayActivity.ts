// What happened to a learner's targets on one day: created, changed, or with data. The note of a session lists it.
import {
  CONDITION_CHANGE_CODE_ID,
  OBSERVATION_CODE_IDS,
  TARGET_DATA_POINT_CODE_IDS,
} from '../../config/clinicalIds';
import { encounterNotCancelledSql } from '../../config/sessionCodes';
import { databaseService } from '../../database/databaseService';
import { sqlLowerIn } from '../../shared/text/sqlText';
import { sqlUtcDateTimeExpr } from '../../shared/time/dates';
import { behaviorCodeSystemSql, holdsDataSql, isActiveOrNewSql, isPlanIntentSql } from '../clinicalSql';
import { notExcludedSql } from '../observations/exclusionStatus';
import { recordedAtUtcSql } from '../observations/recordedAtSql';

/** Bounds in stored UTC form, the end excluded. */
export interface DayBounds {
  readonly startUtc: string;
  readonly endUtc: string;
}

export interface LearnerTarget {
  readonly id: string;
  readonly name: string;
  /** The goal or the behaviour that it belongs to. */
  readonly planTitle: string;
  readonly isBehavior: number;
  readonly isNew: number;
  /** Its phase or its condition changed, the latter maybe on the day before: the target's history tells. */
  readonly isChanged: number;
}

export interface TargetRecording {
  readonly targetId: string;
  readonly performerId: string | null;
  readonly sessionStart: string | null;
  readonly sessionEnd: string | null;
}

const TARGETS_FROM = `FROM msemr_careplan cp
  LEFT JOIN msemr_careplangoal cpg ON cpg.msemr_careplan_id = cp.id
  LEFT JOIN msemr_goal g ON g.id = cpg.kvtemr_goal_id`;

const IS_BEHAVIOR = `EXISTS (SELECT 1 FROM msemr_careplancategory cpc
  JOIN kvtemr_codesystemconcept category ON category.kvt_codeableconcept_id = cpc.msemr_plancategoryidentifier_id
  JOIN kvtemr_codesystem cs ON cs.id = category.kvtemr_codesystem_id
  WHERE cpc.msemr_careplan_id = cp.id AND ${behaviorCodeSystemSql('cs')})`;

const isOnDaySql = (column: string) => isMomentOnDaySql(sqlUtcDateTimeExpr(column));
const isMomentOnDaySql = (moment: string) => `(${moment} >= ? AND ${moment} < ?)`;

/** One that was entered for a day further east has that day's midnight, which here is still the day before. */
const hasConditionChangeAroundDaySql = (targetId: string) => {
  const moment = sqlUtcDateTimeExpr('o.msemr_effectivetypedatetime');
  return `EXISTS (SELECT 1 FROM msemr_observation o WHERE o.kvt_target_id = ${targetId}
    AND lower(o.msemr_code_id) = '${CONDITION_CHANGE_CODE_ID}' AND ${moment} >= datetime(?, '-1 day') AND ${moment} < ?)`;
};

const CREATED_ON = `COALESCE((SELECT MIN(first.kvt_changedon) FROM kvt_goallifecycleactivity first
  WHERE first.kvt_goal_id = g.id), g.CreatedAt, cp.CreatedAt)`;

const IS_DATA = `(lower(o.msemr_code_id) = '${OBSERVATION_CODE_IDS.AbcObservation}'
  OR ${sqlLowerIn('o.msemr_code_id', TARGET_DATA_POINT_CODE_IDS)} AND ${holdsDataSql('o')})`;

/** The learner's targets that are new on the day or changed on it. A behaviour without an objective stands for itself. */
export function listTargetsChangedOnDay(
  learnerId: string,
  { startUtc, endUtc }: DayBounds,
): Promise<LearnerTarget[]> {
  return databaseService.executeSql<LearnerTarget>(
    `SELECT * FROM (
       SELECT COALESCE(g.id, cp.id) AS id, COALESCE(g.msemr_name, cp.msemr_title, '') AS name,
         COALESCE(cp.msemr_title, '') AS planTitle,
         ${IS_BEHAVIOR} AS isBehavior, COALESCE(${isOnDaySql(CREATED_ON)}, 0) AS isNew,
         EXISTS (SELECT 1 FROM kvt_goallifecycleactivity a
           WHERE a.kvt_goal_id = g.id AND ${isOnDaySql('a.kvt_changedon')})
         OR ${hasConditionChangeAroundDaySql('g.id')} AS isChanged
       ${TARGETS_FROM} WHERE cp.msemr_patientidentifier_id = ? AND ${isPlanIntentSql('cp')}
         AND (g.id IS NOT NULL OR ${IS_BEHAVIOR})
       GROUP BY COALESCE(g.id, cp.id))
     WHERE isNew OR isChanged ORDER BY name COLLATE NOCASE, id`,
    [startUtc, endUtc, startUtc, endUtc, startUtc, endUtc, learnerId],
  );
}

/** Who recorded data on the learner's targets that day, and in which session. */
export function listRecordingsOfDay(
  learnerId: string,
  { startUtc, endUtc }: DayBounds,
): Promise<(TargetRecording & Pick<LearnerTarget, 'name' | 'planTitle' | 'isBehavior'>)[]> {
  return databaseService.executeSql(
    `SELECT g.id AS targetId, COALESCE(g.msemr_name, '') AS name, COALESCE(cp.msemr_title, '') AS planTitle,
       ${IS_BEHAVIOR} AS isBehavior, o.kvt_performer_id AS performerId, ea.kvt_periodstart AS sessionStart,
       ea.kvt_periodend AS sessionEnd
     ${TARGETS_FROM} JOIN msemr_observation o ON o.kvt_target_id = g.id
     LEFT JOIN kvt_encounterassignment ea ON ea.id = o.kvt_encounterservice_id
     WHERE cp.msemr_patientidentifier_id = ? AND ${isPlanIntentSql('cp')} AND ${notExcludedSql('o')}
       AND ${isActiveOrNewSql('o')} AND ${encounterNotCancelledSql('ea')} AND ${IS_DATA}
       AND ${isMomentOnDaySql(recordedAtUtcSql('o'))}
     ORDER BY name COLLATE NOCASE, g.id, o.id`,
    [learnerId, startUtc, endUtc],
  );
}
