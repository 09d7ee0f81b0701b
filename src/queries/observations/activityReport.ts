// What a learner's activity report tells of a range of days: sessions held, targets with their data and phases, and data
// points per session. Each is one statement over the learner's care plan.
import {
  CONDITION_CHANGE_CODE_ID,
  OBSERVATION_CODE_IDS,
  RAW_LIFECYCLE_STATUS,
  TARGET_DATA_POINT_CODE_IDS,
} from '../../config/clinicalIds';
import { GOALTARGET_MEASURE_RATE_PERIOD } from '../../config/measures';
import { LIFECYCLE_STATUS_OPTIONS, SERVICE_TYPE_CODES, SESSION_STATUS_CODES } from '../../config/optionSets';
import { encounterNotCancelledSql } from '../../config/sessionCodes';
import { inAnyCaseSql } from '../../database/base/idList';
import { ENCOUNTER_FROM, HS_SVC_JOIN, PATIENT_JOINS } from '../../database/base/sessionSqlFragments';
import type { SqlValue } from '../../database/base/types';
import { databaseService } from '../../database/databaseService';
import { MEASURES, unitOfCode } from '../../shared/measures/MEASURES';
import type { MeasureUnit } from '../../shared/measures/Measure';
import { sqlCaseMap, sqlLowerIn, sqlLowerNotIn, withOptionSetCodes } from '../../shared/text/sqlText';
import { localDayRangeUtc, sqlUtcDateTimeExpr } from '../../shared/time/dates';
import {
  carePlanScopeParams,
  carePlanScopeSql,
  codeSystemUrlSql,
  formOfMeasureConceptSql,
  hasObservationStatusSql,
  holdsDataSql,
  isActiveRecordSql,
  isCollectablePhaseSql,
  PLAN_TARGETS_FROM_SQL,
  targetDetailByConceptSql,
  targetDetailSql,
} from '../clinicalSql';
import { resolveSubDomainUrl } from '../learners/authorizations';
import { ratePeriodCode } from '../sessions/sessionTargets';
import { notExcludedSql } from './exclusionStatus';
import { recordedAtUtcSql } from './recordedAtSql';
import { scoredQuantitySql } from './scoredQuantitySql';
import { trialCountSql } from './trialSql';

export interface ActivityReportStats {
  readonly totalSessions: number;
  /** To one decimal. */
  readonly totalHours: number;
  readonly completedSessions: number;
  readonly canceledSessions: number;
}

export interface ActivityReportTarget {
  readonly targetId: string;
  readonly targetName: string;
  /** A code; empty when the target has none. */
  readonly formOfMeasure: string;
  /** Of a rate: 1 is per hour. */
  readonly ratePeriod: number | null;
  readonly observationCount: number;
  /** In which the data points were recorded. */
  readonly sessionCount: number;
  /** Data points and changes of condition. */
  readonly graphObservationCount: number;
  readonly averageScore: number | null;
  /** A raw lifecycle status. */
  readonly lifecycleStatus: string;
  readonly achievementStatusId: string | null;
  readonly statusDate: string | null;
}

export interface ActivityReportGoal {
  /** The care plan's id. */
  readonly goalId: string;
  readonly goalName: string;
  readonly domainName: string;
  readonly subDomainName: string;
  readonly targets: readonly ActivityReportTarget[];
}

/** Days or stored moments; a bound that is null limits nothing. */
export interface ActivityReportScope {
  readonly learnerId: string;
  readonly startDate: string | null;
  readonly endDate: string | null;
  /** Only what this person did. */
  readonly providerId?: string | null;
  readonly subDomainUrl?: string;
  readonly episodeOfCareId?: string | null;
}

type GoalFields = Omit<ActivityReportGoal, 'targets'>;

/** The mean of the same sessions, read as each unit. */
interface Averages {
  readonly averagePercent: number | null;
  readonly averageCount: number | null;
  readonly averageDuration: number | null;
}

type PlanRow = GoalFields & Omit<ActivityReportTarget, 'averageScore'> & Averages;

/** The services whose sessions a report counts. */
const REPORT_SERVICE_TYPES = withOptionSetCodes(SERVICE_TYPE_CODES, [
  'DirectTreatment',
  'DirectTreatmentbyBCBA',
  'GroupBehaviorTreatment',
]);
/** Of sessions that the organisation has taken back. */
const WITHDRAWN = withOptionSetCodes(SESSION_STATUS_CODES, ['Inactive', 'PendingDelete']);
/** Neither held nor canceled: not published yet, or withdrawn. */
const NO_VISITS = [...withOptionSetCodes(SESSION_STATUS_CODES, ['Draft']), ...WITHDRAWN];
const NO_SESSIONS: ActivityReportStats = {
  totalSessions: 0,
  totalHours: 0,
  completedSessions: 0,
  canceledSessions: 0,
};

const IS_DATA_POINT_SQL = `(${sqlLowerIn('o.msemr_code_id', TARGET_DATA_POINT_CODE_IDS)} AND ${holdsDataSql('o')})`;
const IS_CONDITION_CHANGE_SQL = `lower(o.msemr_code_id) = '${CONDITION_CHANGE_CODE_ID}'`;
const IS_FINAL_SQL = hasObservationStatusSql('o', 'final');
const LIVE_SESSION_OBSERVATION_SQL = `EXISTS (SELECT 1 FROM kvt_encounterassignment ea
  WHERE ea.id = o.kvt_encounterservice_id AND ${encounterNotCancelledSql('ea')}
    AND ${sqlLowerNotIn("COALESCE(CAST(ea.statuscode AS TEXT), '')", WITHDRAWN)})`;
const PERFORMER_EXISTS_SQL = `EXISTS (SELECT 1 FROM contact performer WHERE performer.id ${inAnyCaseSql('o.kvt_performer_id')})`;

/** A session belongs to the day on which it starts. */
export async function fetchActivityReportStats(scope: ActivityReportScope): Promise<ActivityReportStats> {
  const { learnerId, providerId } = scope;
  const { startUtc, endUtc } = localDayRangeUtc(scope.startDate, scope.endDate);
  const [start, end] = [sqlUtcDateTimeExpr('ea.kvt_periodstart'), sqlUtcDateTimeExpr('ea.kvt_periodend')];
  const [stats] = await databaseService.executeSql<ActivityReportStats>(
    `SELECT COALESCE(SUM(NOT isCanceled), 0) AS totalSessions,
       COALESCE(SUM(CASE WHEN isCanceled THEN 0 ELSE hours END), 0) AS totalHours,
       COALESCE(SUM(isCompleted), 0) AS completedSessions, COALESCE(SUM(isCanceled), 0) AS canceledSessions
     FROM (
       SELECT NOT ${encounterNotCancelledSql('ea')} AS isCanceled,
         COALESCE(CAST(ea.statuscode AS TEXT), '') IN ('Submitted', '862590008') AS isCompleted,
         (julianday(${end}) - julianday(${start})) * 24 AS hours
       ${ENCOUNTER_FROM} ${PATIENT_JOINS} ${HS_SVC_JOIN}
       WHERE c.id = ? AND ${start} >= ? AND ${start} < ?
         AND COALESCE(ea.kvt_periodend, '') <> ''
         AND ${sqlLowerIn('CAST(hs_svc.kvt_servicetype AS TEXT)', REPORT_SERVICE_TYPES)}
         AND ${sqlLowerNotIn("COALESCE(CAST(ea.statuscode AS TEXT), '')", NO_VISITS)}
         ${providerId ? 'AND lower(ea.kvt_encounterpractitioner_id) = lower(?)' : ''}
       GROUP BY ea.id)`,
    [learnerId, startUtc, endUtc, ...(providerId ? [providerId] : [])],
  );
  return stats ? { ...stats, totalHours: Math.round(stats.totalHours * 10) / 10 } : NO_SESSIONS;
}

/** The treatment targets that were worked on or taught in the range; without a range all of the plan. */
export async function fetchActivityReportGoals(scope: ActivityReportScope): Promise<ActivityReportGoal[]> {
  const { startDate, endDate, providerId } = scope;
  const { startUtc, endUtc } = localDayRangeUtc(startDate, endDate);
  const plan = await planTargetsSql(scope);
  const changedOn = sqlUtcDateTimeExpr('gla.kvt_changedon');
  const isAnyTime = startDate === null && endDate === null;
  // A change of the steps taught is no change of phase.
  const isPhaseChange = 'gla.kvt_goal_id = plan.targetId AND gla.kvt_stepstaught IS NULL';
  const isInRange = `(plan.formOfMeasure <> '' AND (COALESCE(data.isActive, 0)
      OR EXISTS (SELECT 1 FROM kvt_goallifecycleactivity gla
        WHERE ${isPhaseChange} AND ${changedOn} >= ? AND ${changedOn} < ?)
      OR ${isCollectablePhaseSql('phase.kvt_lifecyclestatus', 'phase.kvt_achievementstatus_id')}))`;
  const rows = await databaseService.executeSql<PlanRow>(
    `WITH plan AS MATERIALIZED (${plan.sql}), data AS MATERIALIZED (${observedDataSql(providerId)})
     SELECT plan.*, COALESCE(data.observationCount, 0) AS observationCount,
       COALESCE(data.sessionCount, 0) AS sessionCount,
       COALESCE(data.graphObservationCount, 0) AS graphObservationCount,
       data.averagePercent, data.averageCount, data.averageDuration,
       COALESCE(NULLIF(${sqlCaseMap('phase.kvt_lifecyclestatus', LIFECYCLE_STATUS_OPTIONS)}, ''),
         '${RAW_LIFECYCLE_STATUS.Proposed}') AS lifecycleStatus,
       NULLIF(phase.kvt_achievementstatus_id, '') AS achievementStatusId,
       NULLIF(phase.kvt_changedon, '') AS statusDate
     FROM plan LEFT JOIN data ON data.targetId = plan.targetId
     LEFT JOIN kvt_goallifecycleactivity phase ON phase.id = (
       SELECT gla.id FROM kvt_goallifecycleactivity gla WHERE ${isPhaseChange} AND ${changedOn} < ?
       ORDER BY ${changedOn} DESC, gla.id DESC LIMIT 1)
     WHERE ${isAnyTime ? '1' : isInRange} ${providerId ? 'AND data.isActive' : ''}
     ORDER BY plan.domainName, plan.goalName, plan.goalId, plan.targetName, plan.targetId`,
    [
      ...plan.params,
      startUtc,
      endUtc,
      ...(providerId ? [providerId] : []),
      endUtc,
      ...(isAnyTime ? [] : [startUtc, endUtc]),
    ],
  );
  return groupByGoal(rows);
}

/** Of one target a session counts as one, however many devices recorded it. Rounded; 0 without sessions. */
export async function fetchAverageDataPointsPerSession(scope: ActivityReportScope): Promise<number> {
  const { startUtc, endUtc } = localDayRangeUtc(scope.startDate, scope.endDate);
  const { providerId } = scope;
  const plan = await planTargetsSql(scope);
  const [counts] = await databaseService.executeSql<{ dataPoints: number; sessions: number }>(
    `WITH plan AS MATERIALIZED (${plan.sql})
     SELECT count(DISTINCT plan.targetId || o.kvt_encounterservice_id) AS dataPoints,
       count(DISTINCT o.kvt_encounterservice_id) AS sessions
     ${observationsFrom(providerId)}
       AND ${IS_FINAL_SQL} AND ${IS_DATA_POINT_SQL} AND ${LIVE_SESSION_OBSERVATION_SQL}
       AND ${PERFORMER_EXISTS_SQL}`,
    [...plan.params, startUtc, endUtc, ...(providerId ? [providerId] : [])],
  );
  return counts?.sessions ? Math.round(counts.dataPoints / counts.sessions) : 0;
}

// --- Plan -----------------------------------------------------------------------------------------

/** The learner's treatment targets: those of goals that belong to a sub-domain, which behaviours don't. */
async function planTargetsSql(scope: ActivityReportScope): Promise<{ sql: string; params: SqlValue[] }> {
  const { learnerId, episodeOfCareId } = scope;
  const url = scope.subDomainUrl ?? (await resolveSubDomainUrl(learnerId, null, episodeOfCareId));
  const conceptName = (alias: string) =>
    `COALESCE(MAX(COALESCE(NULLIF(${alias}.kvtemr_display, ''), ${alias}.kvtemr_name)), '')`;
  // A target has many settings, each with a measure of its own: only a form of measure tells how it is scored.
  const formOfMeasure = `COALESCE(${targetDetailByConceptSql(
    'measure.msemr_code',
    formOfMeasureConceptSql('measure'),
  )}, '')`;
  return {
    sql: `SELECT cp.id AS goalId, COALESCE(cp.msemr_title, '') AS goalName, g.id AS targetId,
        COALESCE(g.msemr_name, '') AS targetName, ${conceptName('category')} AS subDomainName,
        ${conceptName('domain')} AS domainName, ${formOfMeasure} AS formOfMeasure,
        ${targetDetailSql('kvtemr_detailinteger', GOALTARGET_MEASURE_RATE_PERIOD)} AS ratePeriod
      ${PLAN_TARGETS_FROM_SQL}
      LEFT JOIN kvtemr_codesystemconcept domain ON domain.id = category.kvtemr_parentcodesystemconcept_id
      WHERE ${carePlanScopeSql(episodeOfCareId)} AND ${codeSystemUrlSql('cs', url)}
      GROUP BY cp.id, g.id`,
    params: carePlanScopeParams(learnerId, episodeOfCareId),
  };
}

function groupByGoal(rows: readonly PlanRow[]): ActivityReportGoal[] {
  const goals = new Map<string, GoalFields & { targets: ActivityReportTarget[] }>();
  for (const { goalId, goalName, domainName, subDomainName, ...row } of rows) {
    const { averagePercent, averageCount, averageDuration, ...target } = row;
    const goal = goals.get(goalId) ?? { goalId, goalName, domainName, subDomainName, targets: [] };
    goals.set(goalId, goal);
    goal.targets.push({
      ...target,
      averageScore: averageScore(target.formOfMeasure, { averagePercent, averageCount, averageDuration }),
      ratePeriod: ratePeriodCode(target.ratePeriod),
    });
  }
  return [...goals.values()];
}

function averageScore(formOfMeasure: string, averages: Averages): number | null {
  switch (reportedUnitOf(formOfMeasure)) {
    case 'percent':
      return averages.averagePercent;
    case 'count':
      return averages.averageCount;
    case 'duration':
      return averages.averageDuration;
    case 'rate':
      // Rates of different periods have no common average.
      return null;
  }
}

/** A code that isn't known may still name its unit. */
export function reportedUnitOf(formOfMeasure: string): MeasureUnit {
  const code = formOfMeasure.toLowerCase();
  const named = (['duration', 'rate', 'count'] as const).find((unit) => code.includes(unit));
  return unitOfCode(formOfMeasure) ?? named ?? 'percent';
}

// --- Data -----------------------------------------------------------------------------------------

/** Takes the start and the end of the range, then the provider when there is one. */
function observationsFrom(providerId: string | null | undefined): string {
  const moment = recordedAtUtcSql('o');
  return `FROM (SELECT DISTINCT targetId, formOfMeasure FROM plan) plan
    CROSS JOIN msemr_observation o ON o.kvt_target_id = plan.targetId
    WHERE ${isActiveRecordSql('o')} AND ${moment} >= ? AND ${moment} < ?
      ${providerId ? 'AND lower(o.kvt_performer_id) = lower(?)' : ''}`;
}

/** What several devices have recorded of a target in one session is one score of it, as in the session's list. */
function observedDataSql(providerId: string | null | undefined): string {
  const counted = `(${IS_FINAL_SQL} AND ${PERFORMER_EXISTS_SQL})`;
  const quantity = scoredQuantitySql('o');
  const numerator = 'o.msemr_valuerationumeratorvalue';
  const trials = trialCountSql('o');
  /** Before it was measured as it is now, a target may have been measured in another unit. */
  const ofUnit = (unit: MeasureUnit, value: string) => {
    const codes = Object.values(MEASURES).flatMap((measure) =>
      measure.unit === unit ? measure.observationCodes : [],
    );
    return `CASE WHEN ${sqlLowerIn('o.msemr_code_id', codes)} AND ${counted} AND ${holdsDataSql('o')} THEN ${value} END`;
  };
  return `SELECT targetId, SUM(dataPoints) AS observationCount, SUM(dataPoints > 0) AS sessionCount,
      SUM(graphed) AS graphObservationCount, AVG(COALESCE(correct * 100.0 / trials, percent)) AS averagePercent,
      AVG(eventCount) AS averageCount, AVG(CASE WHEN isTotal THEN totalDuration ELSE duration END) AS averageDuration,
      MAX(isActive) AS isActive
    FROM (SELECT plan.targetId, SUM(${counted} AND ${IS_DATA_POINT_SQL}) AS dataPoints,
        SUM(${counted} AND (${IS_DATA_POINT_SQL} OR ${IS_CONDITION_CHANGE_SQL})) AS graphed,
        SUM(${ofUnit('percent', `CASE WHEN ${trials} > 0 THEN COALESCE(${numerator}, 0) END`)}) AS correct,
        NULLIF(SUM(${ofUnit('percent', trials)}), 0) AS trials, AVG(${ofUnit('percent', quantity)}) AS percent,
        SUM(${ofUnit('count', `COALESCE(${quantity}, ${numerator})`)}) AS eventCount,
        AVG(${ofUnit('duration', quantity)}) AS duration, SUM(${ofUnit('duration', quantity)}) AS totalDuration,
        MAX(lower(o.msemr_code_id) = '${OBSERVATION_CODE_IDS.TotalDuration}') AS isTotal,
        MAX(${LIVE_SESSION_OBSERVATION_SQL} AND ${notExcludedSql('o')}) AS isActive
      ${observationsFrom(providerId)}
        AND (${IS_CONDITION_CHANGE_SQL} OR ${LIVE_SESSION_OBSERVATION_SQL})
      GROUP BY plan.targetId, o.kvt_encounterservice_id)
    GROUP BY targetId`;
}
