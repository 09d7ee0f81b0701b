// One time frame of a learner's care plan as a list: problem behaviours with their objectives, then the goals of each domain
// with their targets.
import {
  ACHIEVEMENT_STATUS_GENERALIZING_ID,
  ACHIEVEMENT_STATUS_SUSTAINING_ID,
} from '../../config/clinicalIds';
import { databaseService } from '../../database/databaseService';
import { sortByText } from '../../shared/text/sortByText';
import { sqlLowerIn } from '../../shared/text/sqlText';
import {
  BEHAVIOR_CONFIG_SQL,
  behaviorCodeSystemSql,
  carePlanScopeParams,
  carePlanScopeSql,
  codeSystemUrlSql,
  LATEST_ACHIEVEMENT_STATUS_COLUMN,
  LATEST_LIFECYCLE_STATUS_SQL,
  patientLatestLifecycleJoinSql,
  TARGET_CONFIG_SQL,
  TARGET_LIFECYCLE_STATUS_SQL,
  todayDateRange,
} from '../clinicalSql';
import { conceptLabelSql } from '../codeSystems';
import { getEpisodeOfCareIdForPatient, resolveSubDomainUrl } from '../learners/authorizations';
import {
  type BehaviorConfigColumns,
  behaviorTargetStatus,
  type LifecycleColumns,
  skillTargetStatus,
  type TargetConfigColumns,
} from '../targets/targetStatus';
import { type CarePlanTimeFrame, carePlanBucketSql } from './carePlanTimeFrame';
import { isMatchedAbcObjectiveSql } from './objectives';

/**
 * A heading. The goals and targets under it carry its `id` as their `groupId`; the list itself is
 * flat.
 */
export interface CarePlanGroupRow {
  readonly type: 'groupHeader';
  readonly id: string;
  readonly label: string;
}

export interface CarePlanGoalRow {
  readonly type: 'goalHeader';
  /** "behavior-…" or "goal-…". */
  readonly id: string;
  /**
   * "Behavior" or "Goal" when the care plan has no title.
   */
  readonly label: string;
  /** A behaviour's category, a goal's sub-domain. */
  readonly subtitle: string;
  /** Of all its targets but the deactivated ones, in whichever time frame. */
  readonly childCount: number;
  /** The care plan that is the behaviour or goal. */
  readonly goalId: string;
  readonly groupId: string;
}

export interface CarePlanTargetRow {
  readonly type: 'target';
  /** "target-…". */
  readonly id: string;
  /**
   * Empty when the target has no name.
   */
  readonly label: string;
  /**
   * Worked out from phase and settings, so a target without settings can be "future-unconfigured"
   * in the list of what is in progress.
   */
  readonly status: string;
  readonly goalId: string;
  readonly groupId: string;
  /** An objective of a behaviour. */
  readonly isBehaviorChild?: boolean;
}

export type CarePlanTreeRow = CarePlanGroupRow | CarePlanGoalRow | CarePlanTargetRow;

export interface CarePlanScope {
  /**
   * Null when none was given and none was found for the learner.
   */
  readonly episodeOfCareId: string | null;
  /** Code system of the sub-domains that the learner follows today. */
  readonly subDomainUri: string;
}

/**
 * One row of the join. The plan's columns repeat for each of its targets, and the target's columns
 * are null when the plan has none.
 */
interface PlanRow extends LifecycleColumns {
  planId: string;
  planName: string | null;
  /** Category of a behaviour, sub-domain of a goal. */
  categoryName: string;
  targetCount: number;
  targetId: string | null;
  targetName: string | null;
}

type BehaviorRow = PlanRow & BehaviorConfigColumns;
/**
 * `statusOrder` serves only the sorting; the status that is shown comes from `skillTargetStatus`.
 */
type SkillRow = PlanRow & TargetConfigColumns & { domainName: string; statusOrder: number };

interface Plan<Row extends PlanRow> {
  /** Decides the names. */
  readonly first: Row;
  /**
   * By target id. A Map keeps the order of insertion, so the targets stay sorted as the rows were.
   */
  readonly targets: Map<string, Row>;
}

const PROBLEM_BEHAVIORS = 'domain-problem-behaviors';

/**
 * Counts apart from the joined rows, because those hold only the targets of one time frame.
 * DISTINCT keeps a target linked twice from counting twice. The inner `g` hides the outer one on
 * purpose: the status expression is written for that alias.
 */
const CARE_PLAN_TARGET_COUNT_SQL = `(SELECT count(DISTINCT g.id) FROM msemr_careplangoal counted
  JOIN msemr_goal g ON g.id = counted.kvtemr_goal_id
  WHERE counted.msemr_careplan_id = cp.id AND ${TARGET_LIFECYCLE_STATUS_SQL} <> 'Cancelled')`;

const isAchievement = (id: string): string => sqlLowerIn(LATEST_ACHIEVEMENT_STATUS_COLUMN, [id]);

/**
 * Rank of a target within its goal, lowest first: Accepted 1, Active 2, sustained 3. Completed
 * without an achievement status ranks 6 with the planned ones, as it counts as future. That case
 * is tested first, since a null would otherwise match nothing and fall to 7.
 */
const STATUS_ORDER_SQL = `CASE ${LATEST_LIFECYCLE_STATUS_SQL}
  WHEN 'Accepted' THEN 1 WHEN 'Active' THEN 2 WHEN 'OnHold' THEN 4 WHEN 'Proposed' THEN 5
  WHEN 'Planned' THEN 6 WHEN 'EnteredInError' THEN 6 WHEN 'Rejected' THEN 6 WHEN 'Cancelled' THEN 8
  WHEN 'Completed' THEN CASE
    WHEN COALESCE(${LATEST_ACHIEVEMENT_STATUS_COLUMN}, '') = '' THEN 6
    WHEN ${isAchievement(ACHIEVEMENT_STATUS_SUSTAINING_ID)} THEN 3
    WHEN ${isAchievement(ACHIEVEMENT_STATUS_GENERALIZING_ID)} THEN 9
    ELSE 7 END
  ELSE 9 END`;

export async function resolveCarePlanScope(
  learnerId: string,
  episodeOfCareId?: string | null,
): Promise<CarePlanScope> {
  // An empty id counts as not given, too.
  const episode = episodeOfCareId || (await getEpisodeOfCareIdForPatient(learnerId));
  return {
    episodeOfCareId: episode,
    subDomainUri: await resolveSubDomainUrl(learnerId, todayDateRange(), episode),
  };
}

/** Rejects when the care plan can't be read. */
export async function loadCarePlanTree(
  learnerId: string,
  timeFrame: CarePlanTimeFrame,
  activeOnly: boolean,
  episodeOfCareId?: string | null,
): Promise<CarePlanTreeRow[]> {
  // Must come before the reads: both need the episode, and the goals also need the code system.
  const scope = await resolveCarePlanScope(learnerId, episodeOfCareId);
  // The form "carePlan" lets plans without targets through in the future. The text refers to `cp`,
  // `g` and `gla_latest`, so it fits only a query with those aliases, as in `readPlans`.
  const condition = carePlanBucketSql(timeFrame, activeOnly, 'carePlan');
  // If either read fails, the whole tree rejects; half a care plan is never returned.
  const [behaviors, skills] = await Promise.all([
    readBehaviors(learnerId, scope, condition),
    readSkills(learnerId, scope, condition),
  ]);
  return [...behaviorRows(groupByPlan(behaviors), timeFrame), ...skillRows(groupByPlan(skills))];
}

function readBehaviors(learnerId: string, scope: CarePlanScope, condition: string): Promise<BehaviorRow[]> {
  // The bucket condition comes in its own parentheses, so the added AND applies to all of it,
  // including its OR branches.
  return readPlans<BehaviorRow>(learnerId, scope, {
    condition: `${condition} AND NOT ${isMatchedAbcObjectiveSql('cp.id')}`,
    fields: BEHAVIOR_CONFIG_SQL.fields,
    isCategorySystem: behaviorCodeSystemSql('cs'),
    order: ['planName', 'targetName'],
  });
}

function readSkills(learnerId: string, scope: CarePlanScope, condition: string): Promise<SkillRow[]> {
  // The domain must sort first, because `skillRows` writes a heading wherever it changes. The
  // status comes before the name, so a maintained target follows those being taught whatever its
  // name.
  return readPlans<SkillRow>(learnerId, scope, {
    condition,
    fields: `${conceptLabelSql('domain')} AS domainName, ${STATUS_ORDER_SQL} AS statusOrder,
      ${TARGET_CONFIG_SQL.fields}`,
    isCategorySystem: codeSystemUrlSql('cs', scope.subDomainUri),
    order: ['domainName', 'categoryName', 'planName', 'statusOrder', 'targetName'],
  });
}

interface PlanSelection<Row> {
  /**
   * SQL put into the WHERE clause as it stands, so it can't bring placeholders of its own.
   */
  readonly condition: string;
  readonly fields: string;
  /** The code system `cs` makes a plan a behaviour, or a goal of the learner's programme. */
  readonly isCategorySystem: string;
  /**
   * The first column weighs most; later ones decide between equals.
   */
  readonly order: readonly (keyof Row)[];
}

/** A row for each target and category of each plan. */
async function readPlans<Row extends PlanRow>(
  learnerId: string,
  { episodeOfCareId }: CarePlanScope,
  { condition, fields, isCategorySystem, order }: PlanSelection<Row>,
): Promise<Row[]> {
  // The joins to category and code system are strict: a plan without a category in the wanted
  // system gives no row. Those to targets are left joins, so that a plan without targets survives.
  // Parameters are bound by position: the learner's id comes first for the join of the newest
  // activity, which stands before the WHERE clause, then those of the scope.
  const rows = await databaseService.executeSql<Row>(
    `SELECT cp.id AS planId, trim(cp.msemr_title) AS planName, trim(${conceptLabelSql('category')}) AS categoryName,
       ${CARE_PLAN_TARGET_COUNT_SQL} AS targetCount, g.id AS targetId, trim(g.msemr_name) AS targetName,
       ${LATEST_LIFECYCLE_STATUS_SQL} AS effectiveStatus,
       NULLIF(${LATEST_ACHIEVEMENT_STATUS_COLUMN}, '') AS achievementStatusId, ${fields}
     FROM msemr_careplan cp
     JOIN msemr_careplancategory link ON link.msemr_careplan_id = cp.id
     JOIN kvtemr_codesystemconcept category
       ON category.kvt_codeableconcept_id = link.msemr_plancategoryidentifier_id
     JOIN kvtemr_codesystem cs ON cs.id = category.kvtemr_codesystem_id AND ${isCategorySystem}
     LEFT JOIN kvtemr_codesystemconcept domain ON domain.id = category.kvtemr_parentcodesystemconcept_id
     LEFT JOIN msemr_careplangoal cpg ON cpg.msemr_careplan_id = cp.id
     LEFT JOIN msemr_goal g ON g.id = cpg.kvtemr_goal_id
     ${patientLatestLifecycleJoinSql()}
     WHERE ${carePlanScopeSql(episodeOfCareId)} AND ${condition}`,
    [learnerId, ...carePlanScopeParams(learnerId, episodeOfCareId)],
  );
  // Sorted here and not in SQL, so that accented names fall among those of their letter. Null
  // compares as empty text. Ranks are compared as text as well, which fits while they have one
  // digit; a 10 could land before a 2.
  return sortByText(rows, ...order.map((column) => (row: Row) => String(row[column] ?? '')));
}

/** In the order of the rows; a target that comes back with a second category counts once. */
function groupByPlan<Row extends PlanRow>(rows: readonly Row[]): Plan<Row>[] {
  const plans = new Map<string, Plan<Row>>();
  for (const row of rows) {
    // The first row seen gives the plan its names, and through the order of first rows the plans
    // stay sorted.
    const plan = plans.get(row.planId) ?? { first: row, targets: new Map<string, Row>() };
    plans.set(row.planId, plan);
    // A plan without targets has one row with a null id and keeps an empty map. Of repeated rows
    // for a target, the first stays.
    if (row.targetId && !plan.targets.has(row.targetId)) plan.targets.set(row.targetId, row);
  }
  return [...plans.values()];
}

function behaviorRows(plans: readonly Plan<BehaviorRow>[], timeFrame: CarePlanTimeFrame): CarePlanTreeRow[] {
  // A behaviour without targets belongs to the future only.
  const shown = plans.filter(({ targets }) => timeFrame === 'future' || targets.size > 0);
  // Without this, the heading would stand alone over an empty group.
  if (shown.length === 0) return [];
  return [
    { type: 'groupHeader', id: PROBLEM_BEHAVIORS, label: 'Problem Behaviors' },
    ...shown.flatMap(({ first, targets }): CarePlanTreeRow[] => {
      const place = { goalId: first.planId, groupId: PROBLEM_BEHAVIORS };
      return [
        goalHeader(`behavior-${first.planId}`, first.planName || 'Behavior', first, place),
        ...[...targets].map(([id, row]) => ({
          ...targetRow(id, row, behaviorTargetStatus(row), place),
          isBehaviorChild: true,
        })),
      ];
    }),
  ];
}

/**
 * Relies on rows sorted by domain. If a domain came back after another one, its heading would
 * appear twice with the same id.
 */
function skillRows(plans: readonly Plan<SkillRow>[]): CarePlanTreeRow[] {
  // Starts empty, so goals whose domain has no name get no heading; they sort first and would
  // match this value.
  let shownDomain = '';
  return plans.flatMap(({ first, targets }): CarePlanTreeRow[] => {
    const domain = first.domainName.trim();
    const place = { goalId: first.planId, groupId: `domain-${domain}` };
    // Has to be compared before `shownDomain` is overwritten, or no heading would ever be written.
    const isNewDomain = domain !== shownDomain;
    shownDomain = domain;
    return [
      ...(isNewDomain ? [{ type: 'groupHeader' as const, id: place.groupId, label: domain }] : []),
      goalHeader(`goal-${first.planId}`, first.planName || 'Goal', first, place),
      ...[...targets].map(([id, row]) => targetRow(id, row, skillTargetStatus(row), place)),
    ];
  });
}

/**
 * What a goal's row and the rows of its targets share, so that a list can tell which belong
 * together.
 */
type Place = Pick<CarePlanGoalRow, 'goalId' | 'groupId'>;

/**
 * Any row of the plan would give the same count; the subtitle is the category of the first one,
 * also when the plan has several.
 */
const goalHeader = (id: string, label: string, row: PlanRow, place: Place): CarePlanGoalRow => ({
  type: 'goalHeader',
  id,
  label,
  subtitle: row.categoryName,
  childCount: row.targetCount,
  ...place,
});

/**
 * The id is passed apart from the row because it is the map's key and can't be null, unlike
 * `row.targetId`.
 */
const targetRow = (id: string, row: PlanRow, status: string, place: Place): CarePlanTargetRow => ({
  type: 'target',
  id: `target-${id}`,
  label: row.targetName ?? '',
  status,
  ...place,
});
