// The behaviours of a learner on which an ABC observation can be recorded, and the categories of those on the care plan.
import { BEHAVIOR_FOM_ABC_OBSERVATION_ID, RAW_LIFECYCLE_STATUS } from '../../config/clinicalIds';
import { CODE_SYSTEM_URLS } from '../../config/codeSystems';
import { IN_ID_LIST, idList } from '../../database/base/idList';
import { databaseService } from '../../database/databaseService';
import { ABC_OBJECTIVE_ORDER_SQL, isAbcObjectiveSql } from '../../queries/carePlan/objectives';
import {
  behaviorCodeSystemSql,
  behaviorFomCodesSql,
  codeSystemUrlSql,
  isCollectablePhaseSql,
  isPlanIntentSql,
  TARGET_ACHIEVEMENT_STATUS_SQL,
  TARGET_LIFECYCLE_STATUS_SQL,
} from '../../queries/clinicalSql';
import { conceptLabelSql } from '../../queries/codeSystems';
import { IS_QUEUED_FOR_REVIEW_SQL } from './abcReviewItems';

/**
 * One entry stands for one care plan. A plan in the organisation's behaviour list is offered even
 * without an ABC objective; another plan needs one that is not cancelled.
 */
export interface AbcBehaviorChoice {
  /** The behaviour's care plan. */
  readonly behaviorId: string;
  readonly name: string;
  readonly abcGoalId: string | null;
  readonly state: 'none' | 'collecting' | 'pending-review';
  /** Of its other objectives. */
  readonly objectiveNames: readonly string[];
  readonly onCarePlan: boolean;
}

export interface CategorizedBehavior {
  readonly behaviorId: string;
  readonly categoryCodeableConceptId: string;
  readonly categoryName: string;
}

/**
 * SQLite has no booleans, so both flags come as 0 or 1. A plan with several ABC objectives yields
 * a row for each of them.
 */
interface ChoiceRow {
  readonly behaviorId: string;
  readonly name: string;
  readonly abcGoalId: string | null;
  readonly lifecycleStatus: string;
  readonly isReviewQueued: number;
  readonly onCarePlan: number;
  /** JSON list: names are free text. */
  readonly objectiveNames: string;
}

/** The care plan `cp` has a category from the organisation's list itself. */
const IS_IN_BEHAVIOR_LIST = `EXISTS (SELECT 1 FROM msemr_careplancategory category
  JOIN kvtemr_codesystemconcept csc ON csc.kvt_codeableconcept_id = category.msemr_plancategoryidentifier_id
  JOIN kvtemr_codesystem cs ON cs.id = csc.kvtemr_codesystem_id
  WHERE category.msemr_careplan_id = cp.id AND ${codeSystemUrlSql('cs', CODE_SYSTEM_URLS.ABA_BEHAVIORS)})`;

/**
 * Expects an outer `cp`. Its own `g` hides that of an enclosing query, so conditions added with
 * AND speak of the objective inside the subquery.
 */
const OBJECTIVES_FROM = `FROM msemr_careplangoal link JOIN msemr_goal g ON g.id = link.kvtemr_goal_id
  WHERE link.msemr_careplan_id = cp.id`;

/**
 * Any objective of the plan counts, not just the ABC one: a single one in a collectable phase is
 * enough.
 */
const IS_IN_PROGRESS = `EXISTS (SELECT 1 ${OBJECTIVES_FROM}
  AND ${isCollectablePhaseSql(TARGET_LIFECYCLE_STATUS_SQL, TARGET_ACHIEVEMENT_STATUS_SQL)})`;

/** By name. `inProgressOnly` leaves out behaviours of the care plan on which no data are taken now. */
export async function listAbcBehaviorChoices(
  patientId: string,
  episodeOfCareIds?: readonly string[] | null,
  { inProgressOnly = false }: { readonly inProgressOnly?: boolean } = {},
): Promise<AbcBehaviorChoice[]> {
  // The stored id is lowercased before the comparison, so the constant has to be in lower case.
  // One fitting detail is enough for the objective to be named.
  const isMeasuredOtherwise = `EXISTS (SELECT 1 FROM kvtemr_goaltarget detail
    JOIN msemr_codeableconcept measure ON measure.id = detail.kvtemr_measure_id
    WHERE detail.kvtemr_goalid_id = g.id AND ${behaviorFomCodesSql('measure.msemr_code')}
      AND lower(detail.kvtemr_measure_id) <> '${BEHAVIOR_FOM_ABC_OBSERVATION_ID}')`;
  // The left join keeps plans without an ABC objective, with nulls in the columns of `g`. AND
  // binds before OR: the progress test applies to plans in the behaviour list, while a plan
  // outside it still comes through with `inProgressOnly`.
  const rows = await databaseService.executeSql<ChoiceRow>(
    `SELECT cp.id AS behaviorId, COALESCE(cp.msemr_title, '') AS name, g.id AS abcGoalId,
       ${TARGET_LIFECYCLE_STATUS_SQL} AS lifecycleStatus,
       g.id IS NOT NULL AND ${IS_QUEUED_FOR_REVIEW_SQL} AS isReviewQueued, ${IS_IN_BEHAVIOR_LIST} AS onCarePlan,
       (SELECT json_group_array(g.msemr_name) ${OBJECTIVES_FROM} AND ${isMeasuredOtherwise}) AS objectiveNames
     FROM msemr_careplan cp
     LEFT JOIN msemr_goal g ON g.id IN (SELECT g.id ${OBJECTIVES_FROM} AND ${isAbcObjectiveSql('g')})
     WHERE ${plansOfLearnerSql(episodeOfCareIds)}
       AND (${IS_IN_BEHAVIOR_LIST} ${inProgressOnly ? `AND ${IS_IN_PROGRESS}` : ''}
         OR NOT ${IS_IN_BEHAVIOR_LIST} AND g.id IS NOT NULL
           AND ${TARGET_LIFECYCLE_STATUS_SQL} <> '${RAW_LIFECYCLE_STATUS.Cancelled}')
     ORDER BY cp.msemr_title COLLATE NOCASE, cp.id, ${ABC_OBJECTIVE_ORDER_SQL}`,
    planParams(patientId, episodeOfCareIds),
  );
  // Rows are sorted by title, plan and rank of the ABC objective. Keeping the first row of a plan
  // thus picks its preferred objective, and the map hands the plans back in the order of the
  // query.
  const choices = new Map<string, AbcBehaviorChoice>();
  for (const row of rows) {
    if (!choices.has(row.behaviorId)) choices.set(row.behaviorId, toChoice(row));
  }
  return [...choices.values()];
}

/** The behaviours that are on the care plan, by name. */
export function listCategorizedBehaviors(
  patientId: string,
  episodeOfCareIds?: readonly string[] | null,
): Promise<CategorizedBehavior[]> {
  return databaseService.executeSql<CategorizedBehavior>(
    `SELECT DISTINCT cp.id AS behaviorId, csc.kvt_codeableconcept_id AS categoryCodeableConceptId,
       ${conceptLabelSql('csc')} AS categoryName
     FROM msemr_careplan cp JOIN msemr_careplancategory category ON category.msemr_careplan_id = cp.id
     JOIN kvtemr_codesystemconcept csc ON csc.kvt_codeableconcept_id = category.msemr_plancategoryidentifier_id
     JOIN kvtemr_codesystem cs ON cs.id = csc.kvtemr_codesystem_id AND ${behaviorCodeSystemSql('cs')}
     WHERE ${plansOfLearnerSql(episodeOfCareIds)}
     ORDER BY cp.msemr_title COLLATE NOCASE, cp.id, categoryName`,
    planParams(patientId, episodeOfCareIds),
  );
}

/** An empty list of episodes admits only plans without an episode. */
function plansOfLearnerSql(episodeOfCareIds: readonly string[] | null | undefined): string {
  const episode = episodeOfCareIds
    ? `AND (COALESCE(cp.msemr_EpisodeOfCare_id, '') = '' OR cp.msemr_EpisodeOfCare_id ${IN_ID_LIST})`
    : '';
  return `cp.msemr_patientidentifier_id = ? ${episode} AND ${isPlanIntentSql('cp')}`;
}

/**
 * Tests the same value in the same way as `plansOfLearnerSql`, so that the ids are bound exactly
 * when the SQL asks for them. An empty array is truthy and is bound too.
 */
const planParams = (patientId: string, episodeOfCareIds: readonly string[] | null | undefined): string[] =>
  episodeOfCareIds ? [patientId, idList(episodeOfCareIds)] : [patientId];

function toChoice(row: ChoiceRow): AbcBehaviorChoice {
  let state: AbcBehaviorChoice['state'] = 'none';
  // An active objective wins over a queued review. Without an ABC objective both tests fail, and
  // the state stays `none`.
  if (row.abcGoalId && row.lifecycleStatus === RAW_LIFECYCLE_STATUS.Active) state = 'collecting';
  else if (row.isReviewQueued) state = 'pending-review';
  // An aggregate over no rows is `[]`, so there is text to parse even then. Null and empty names
  // fall out: ['Rate', null, 'Rate', ''] becomes ['Rate', 'Rate'] here and ['Rate'] in the result.
  const names = (JSON.parse(row.objectiveNames) as (string | null)[]).flatMap((name) => name || []);
  return {
    behaviorId: row.behaviorId,
    name: row.name,
    abcGoalId: row.abcGoalId,
    state,
    objectiveNames: [...new Set(names)].sort(),
    onCarePlan: Boolean(row.onCarePlan),
  };
}
