// Behaviours that an analyst has to review: ones with a new ABC objective, and dismissed ones on which somebody has
// recorded again.
import { RAW_LIFECYCLE_STATUS } from '../../config/clinicalIds';
import { inAnyCaseSql } from '../../database/base/idList';
import type { SqlRunner } from '../../database/base/types';
import { databaseService } from '../../database/databaseService';
import { isAbcObjectiveSql } from '../../queries/carePlan/objectives';
import {
  CARE_TEAM_PARTICIPANT_ACTIVE_SQL,
  carePlanScopeParams,
  carePlanScopeSql,
  isPlanIntentSql,
  TARGET_LIFECYCLE_STATUS_SQL,
  TARGET_PHASE_CHANGED_ON_SQL,
} from '../../queries/clinicalSql';
import { CARE_TEAM_LEARNERS_FROM, IS_PRACTITIONER, todayBounds } from '../../queries/learners/learners';
import { sqlUtcDateTimeExpr } from '../../shared/time/dates';
import { abcObservedAt, isAbcObservationSql } from './abcRows';
import { isCategorizedBehaviorSql } from './behaviorPlans';

export interface AbcReviewItem {
  /** The behaviour's care plan. */
  readonly behaviorId: string;
  readonly behaviorName: string;
  readonly abcGoalId: string;
  readonly observationCount: number;
  readonly lastObservedAtIso: string | null;
  readonly lastPerformerName: string;
  readonly onCarePlan: boolean;
}

export interface AbcReviewQueueItem extends AbcReviewItem {
  readonly patientId: string;
  readonly patientName: string;
  /** The behaviour's own episode, else those through which the practitioner treats the learner. */
  readonly episodeOfCareIds: readonly string[];
}

/** The ABC observations of the objective `g`. */
const OBSERVATIONS_FROM = `FROM msemr_observation o WHERE o.kvt_target_id = g.id AND ${isAbcObservationSql('o')}`;
const OBSERVED_AT = sqlUtcDateTimeExpr('o.msemr_effectivetypedatetime');

/** Someone recorded on the dismissed objective after it was dismissed, or nobody has decided about it yet. */
const IS_REVIEW_PENDING = `(${TARGET_LIFECYCLE_STATUS_SQL} = '${RAW_LIFECYCLE_STATUS.Proposed}' OR (
  ${TARGET_LIFECYCLE_STATUS_SQL} = '${RAW_LIFECYCLE_STATUS.Cancelled}'
  AND EXISTS (SELECT 1 ${OBSERVATIONS_FROM} AND ${OBSERVED_AT} > ${TARGET_PHASE_CHANGED_ON_SQL})))`;

/** The objective `g` of the behaviour `cp` waits for a review. */
export const IS_QUEUED_FOR_REVIEW_SQL = `(${IS_REVIEW_PENDING} AND (
  NOT ${isCategorizedBehaviorSql} OR EXISTS (SELECT 1 ${OBSERVATIONS_FROM})))`;

/**
 * One value of the objective's newest ABC observation. The comparable time ends with the second; the stored text tells
 * the order within it.
 */
const latestAbcObservation = (value: string): string =>
  `(SELECT ${value} ${OBSERVATIONS_FROM}
    ORDER BY ${OBSERVED_AT} DESC, o.msemr_effectivetypedatetime DESC, o.id DESC LIMIT 1)`;

const PERFORMER_NAME = `(SELECT performer.fullname FROM contact performer WHERE performer.id ${inAnyCaseSql('o.kvt_performer_id')})`;

const ITEM_COLUMNS = `cp.id AS behaviorId, COALESCE(cp.msemr_title, '') AS behaviorName, g.id AS abcGoalId,
  (SELECT count(*) ${OBSERVATIONS_FROM}) AS observationCount,
  ${latestAbcObservation('o.msemr_effectivetypedatetime')} AS lastObservedAtIso,
  ${latestAbcObservation("COALESCE(o.kvt_encounterservice_id, '') = ''")} AS isLastManual,
  COALESCE(${latestAbcObservation(PERFORMER_NAME)}, '') AS lastPerformerName,
  ${isCategorizedBehaviorSql} AS onCarePlan`;

const OBJECTIVE_JOIN = `JOIN msemr_careplangoal cpg ON cpg.msemr_careplan_id = cp.id
  JOIN msemr_goal g ON g.id = cpg.kvtemr_goal_id AND ${isAbcObjectiveSql('g')}`;

export async function isAbcReviewPending(goalId: string, db: SqlRunner = databaseService): Promise<boolean> {
  const rows = await db.executeSql(`SELECT 1 FROM msemr_goal g WHERE g.id = ? AND ${IS_REVIEW_PENDING}`, [
    goalId,
  ]);
  return rows.length > 0;
}

/** Of one learner, by the behaviour's name. */
export async function fetchAbcReviewItems(
  patientId: string,
  episodeOfCareId?: string | null,
): Promise<AbcReviewItem[]> {
  const rows = await databaseService.executeSql<StoredItem>(
    `SELECT ${ITEM_COLUMNS} FROM msemr_careplan cp ${OBJECTIVE_JOIN}
     WHERE ${carePlanScopeSql(episodeOfCareId)} AND ${IS_QUEUED_FOR_REVIEW_SQL}
     GROUP BY cp.id, g.id ORDER BY cp.msemr_title COLLATE NOCASE, cp.id, g.id`,
    carePlanScopeParams(patientId, episodeOfCareId),
  );
  return rows.map(toReviewItem);
}

/** Of the learners whom the practitioner treats today; most recently observed first, in an order without ties. */
export async function listAbcReviewQueue(practitionerId: string): Promise<AbcReviewQueueItem[]> {
  const rows = await databaseService.executeSql<StoredItem & QueueColumns>(
    `WITH caseload AS (
       SELECT DISTINCT eoc.id AS episodeId, c.id AS patientId, COALESCE(NULLIF(c.fullname, ''),
         trim(COALESCE(c.firstname || ' ', '') || COALESCE(c.middlename || ' ', '') || COALESCE(c.lastname, '')))
         AS patientName
       ${CARE_TEAM_LEARNERS_FROM} WHERE ${IS_PRACTITIONER} AND ${CARE_TEAM_PARTICIPANT_ACTIVE_SQL}),
     learner AS (
       SELECT patientId, patientName, json_group_array(episodeId) AS episodeIds FROM caseload GROUP BY patientId)
     SELECT ${ITEM_COLUMNS}, learner.patientId, learner.patientName,
       CASE WHEN COALESCE(cp.msemr_EpisodeOfCare_id, '') = '' THEN learner.episodeIds
         ELSE json_array(cp.msemr_EpisodeOfCare_id) END AS episodeIds
     FROM learner JOIN msemr_careplan cp ON cp.msemr_patientidentifier_id = learner.patientId
     ${OBJECTIVE_JOIN}
     WHERE ${isPlanIntentSql('cp')} AND ${IS_QUEUED_FOR_REVIEW_SQL}
       AND (COALESCE(cp.msemr_EpisodeOfCare_id, '') = '' OR cp.msemr_EpisodeOfCare_id IN (
         SELECT episodeId FROM caseload WHERE caseload.patientId = learner.patientId))
     GROUP BY cp.id, g.id
     ORDER BY ${latestAbcObservation(OBSERVED_AT)} DESC, lastObservedAtIso DESC, cp.msemr_title COLLATE NOCASE, cp.id,
       g.id`,
    [practitionerId, ...todayBounds()],
  );
  return rows.map(({ patientId, patientName, episodeIds, ...item }) => ({
    ...toReviewItem(item),
    patientId,
    patientName,
    episodeOfCareIds: (JSON.parse(episodeIds) as string[]).sort(),
  }));
}

type StoredItem = Omit<AbcReviewItem, 'onCarePlan'> & {
  readonly onCarePlan: number;
  readonly isLastManual: number | null;
};

interface QueueColumns {
  readonly patientId: string;
  readonly patientName: string;
  /** JSON list. */
  readonly episodeIds: string;
}

const toReviewItem = ({ isLastManual, ...row }: StoredItem): AbcReviewItem => ({
  ...row,
  lastObservedAtIso: abcObservedAt(row.lastObservedAtIso, Boolean(isLastManual)),
  onCarePlan: Boolean(row.onCarePlan),
});
