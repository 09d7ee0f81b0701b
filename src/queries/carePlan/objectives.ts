// The objectives of a learner's behaviours as their screens show them: those of one behaviour, and one with its place in the
// care plan.
import { BEHAVIOR_FOM_ABC_OBSERVATION_ID, RAW_LIFECYCLE_STATUS } from '../../config/clinicalIds';
import { databaseService } from '../../database/databaseService';
import type { MeasureForm } from '../../shared/measures/Measure';
import type { GoalStatus } from '../../shared/targets/goalStatus';
import { sqlQuote } from '../../shared/text/sqlText';
import {
  BEHAVIOR_CONFIG_SQL,
  behaviorFomCodesSql,
  LATEST_ACHIEVEMENT_STATUS_COLUMN,
  LATEST_LIFECYCLE_JOIN_SQL,
  LATEST_LIFECYCLE_STATUS_SQL,
  type SqlFragment,
  TARGET_ACHIEVEMENT_STATUS_SQL,
  TARGET_LIFECYCLE_STATUS_SQL,
  targetDetailByConceptSql,
} from '../clinicalSql';
import {
  type BehaviorConfigColumns,
  behaviorTargetStatus,
  type LifecycleColumns,
} from '../targets/targetStatus';

export interface BehaviorObjectiveRow {
  id: string;
  name: string;
  displayStatus: GoalStatus | (string & {});
}

export interface ObjectiveRecord {
  id: string;
  name: string;
  behaviorName: string;
  categoryName: string;
  patientName: string;
  /** Empty when the objective has none. */
  formOfMeasure: MeasureForm | '';
  lifecycleStatus: string;
  achievementStatusId: string | null;
}

type ObjectiveColumns = LifecycleColumns &
  BehaviorConfigColumns & { goalId: string | null; goalName: string | null };

/** The objective under the alias is measured by ABC observations. */
export const isAbcObjectiveSql = (alias: string): string =>
  `EXISTS (SELECT 1 FROM kvtemr_goaltarget measured WHERE measured.kvtemr_goalid_id = ${alias}.id
     AND lower(measured.kvtemr_measure_id) = ${sqlQuote(BEHAVIOR_FOM_ABC_OBSERVATION_ID)})`;

/** Of several ABC objectives `g` of a behaviour, the one on which its observations are recorded comes first. */
export const ABC_OBJECTIVE_ORDER_SQL = `${TARGET_LIFECYCLE_STATUS_SQL} = '${RAW_LIFECYCLE_STATUS.Cancelled}',
  g.CreatedAt, g.id`;

/**
 * The objective `g` came with a captured behaviour that was matched to this one. Its observations are shown with those of the
 * behaviour's own ABC objective. Needs the newest activity `gla_latest`.
 */
export const isMatchedAbcObjectiveSql = (behaviorId: string): string =>
  `(${LATEST_LIFECYCLE_STATUS_SQL} = '${RAW_LIFECYCLE_STATUS.Cancelled}' AND ${isAbcObjectiveSql('g')} AND g.id <> (
     SELECT g.id FROM msemr_careplangoal place JOIN msemr_goal g ON g.id = place.kvtemr_goal_id
     WHERE place.msemr_careplan_id = ${behaviorId} AND ${isAbcObjectiveSql('g')}
     ORDER BY ${ABC_OBJECTIVE_ORDER_SQL} LIMIT 1))`;

/** By name. */
export async function listBehaviorObjectives(behaviorId: string): Promise<BehaviorObjectiveRow[]> {
  const rows = await databaseService.executeSql<ObjectiveColumns>(
    `SELECT g.id AS goalId, g.msemr_name AS goalName, ${LATEST_LIFECYCLE_STATUS_SQL} AS effectiveStatus,
       ${LATEST_ACHIEVEMENT_STATUS_COLUMN} AS achievementStatusId, ${BEHAVIOR_CONFIG_SQL.fields}
     FROM msemr_goal g ${LATEST_LIFECYCLE_JOIN_SQL} ${BEHAVIOR_CONFIG_SQL.joins}
     WHERE g.id IN (SELECT kvtemr_goal_id FROM msemr_careplangoal WHERE msemr_careplan_id = ?)
       AND NOT ${isMatchedAbcObjectiveSql('?')}
     ORDER BY g.msemr_name COLLATE NOCASE, g.id`,
    [behaviorId, behaviorId],
  );
  return rows.map((row) => ({
    id: row.goalId ?? '',
    name: row.goalName ?? '',
    displayStatus: behaviorTargetStatus(row),
  }));
}

/** Where the objective `g` stands in the care plan, and its newest phase. */
export const OBJECTIVE_PLACE_SQL: SqlFragment = {
  joins: `LEFT JOIN msemr_careplan cp ON cp.id = (
       SELECT cpg.msemr_careplan_id FROM msemr_careplangoal cpg WHERE cpg.kvtemr_goal_id = g.id ORDER BY cpg.id LIMIT 1)
     LEFT JOIN msemr_episodeofcare episode ON episode.id = cp.msemr_EpisodeOfCare_id
     LEFT JOIN contact learner
       ON learner.id = COALESCE(NULLIF(cp.msemr_patientidentifier_id, ''), episode.msemr_patient_id)`,
  fields: `COALESCE(learner.fullname, '') AS patientName, COALESCE(cp.msemr_title, '') AS behaviorName,
       COALESCE((SELECT concept.msemr_text FROM msemr_careplancategory category
         JOIN msemr_codeableconcept concept ON concept.id = category.msemr_plancategoryidentifier_id
         WHERE category.msemr_careplan_id = cp.id ORDER BY category.CreatedAt, category.id LIMIT 1), '') AS categoryName,
       ${TARGET_LIFECYCLE_STATUS_SQL} AS lifecycleStatus, ${TARGET_ACHIEVEMENT_STATUS_SQL} AS achievementStatusId`,
};

/** The code of the objective's form of measure in lower case. */
export const objectiveFomCodeSql = (): string =>
  targetDetailByConceptSql('lower(measure.msemr_code)', behaviorFomCodesSql('measure.msemr_code'));

export async function loadObjective(objectiveId: string): Promise<ObjectiveRecord | null> {
  const [objective] = await databaseService.executeSql<ObjectiveRecord>(
    `SELECT g.id, COALESCE(g.msemr_name, '') AS name, ${OBJECTIVE_PLACE_SQL.fields},
       COALESCE(${objectiveFomCodeSql()}, '') AS formOfMeasure
     FROM msemr_goal g ${OBJECTIVE_PLACE_SQL.joins} WHERE g.id = ?`,
    [objectiveId],
  );
  return objective ?? null;
}
