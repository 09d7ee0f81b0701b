// The SQL that learner, care plan and report queries splice into their statements. Its aliases are part of it: `cp` a
// care plan, `g` a target, `ctp` a care team participant, `gla_latest` a target's newest lifecycle activity.
import { format } from 'date-fns';
import { ACHIEVEMENT_STATUS_GENERALIZING_ID, ACHIEVEMENT_STATUS_SUSTAINING_ID } from '../config/clinicalIds';
import { CODE_SYSTEM_URLS } from '../config/codeSystems';
import {
  FOM_INT_OPTION_CODES,
  GOALTARGET_MEASURE_CONSECUTIVE_WEEKS,
  GOALTARGET_MEASURE_DURATION_TYPE,
  GOALTARGET_MEASURE_MAXIMUM_COUNT,
  GOALTARGET_MEASURE_MAXIMUM_DURATION,
  GOALTARGET_MEASURE_MAXIMUM_RATE,
  GOALTARGET_MEASURE_OBSERVATION_PERIOD,
  GOALTARGET_MEASURE_RATE_PERIOD,
  GOALTARGET_MEASURE_SESSION_DURATION,
  INTERVENTION_MEASURE_CONCEPT_ID,
} from '../config/measures';
import {
  LIFECYCLE_STATUS_OPTIONS,
  OBSERVATION_STATUS_CODES,
  PLAN_INTENT_CODES,
  STATE_CODES,
} from '../config/optionSets';
import { OBSERVATION_RESULT_COLUMNS } from '../database/tables/pushColumns';
import { featureFlagService } from '../ground/flags/featureFlagService';
import {
  FOM_CODES,
  FOM_CODES_WITH_PROMPT,
  FORMS,
  SKILL_ACQUISITION_FOM_CODES,
} from '../shared/measures/MEASURES';
import type { FormOfMeasure } from '../shared/measures/Measure';
import { sqlCaseMap, sqlLowerIn, sqlQuote, withOptionSetCodes } from '../shared/text/sqlText';
import { sqlNormalizedDateTimeExpr, sqlUtcDateTimeExpr } from '../shared/time/dates';

/** Codes of the measure concepts that have no fixed id. */
export const CONSECUTIVE_SESSIONS_MEASURE_CODE = 'Consecutive-Sessions';
export const STEP_MEASURE_CODE = 'STEP';
/** The older option code of the task analysis form. */
const TASK_ANALYSIS_CODES = ['TaskAnalysis', '862590005'];

export interface DateRange {
  start: string;
  end: string;
}

export interface SqlFragment {
  joins: string;
  fields: string;
}

export function todayDateRange(): DateRange {
  const today = format(new Date(), 'yyyy-MM-dd');
  return { start: today, end: today };
}

/** From a learner's few plans to their categories and targets: CROSS keeps the joins in that order. */
export const PLAN_TARGETS_FROM_SQL = `FROM msemr_careplan cp
  CROSS JOIN msemr_careplancategory cpc ON cpc.msemr_careplan_id = cp.id
  CROSS JOIN kvtemr_codesystemconcept category
    ON category.kvt_codeableconcept_id = cpc.msemr_plancategoryidentifier_id
  CROSS JOIN kvtemr_codesystem cs ON cs.id = category.kvtemr_codesystem_id
  CROSS JOIN msemr_careplangoal cpg ON cpg.msemr_careplan_id = cp.id
  CROSS JOIN msemr_goal g ON g.id = cpg.kvtemr_goal_id`;

/** Record state is stored as label or as code. */
export const isActiveRecordSql = (alias: string): string =>
  sqlLowerIn(`${alias}.statecode`, withOptionSetCodes(STATE_CODES, ['Active']));

/** Some rows have no record state until the server gives them one, as trials and answers recorded on this device. */
export const isActiveOrNewSql = (alias: string): string =>
  `(${alias}.statecode IS NULL OR ${isActiveRecordSql(alias)})`;

/** An observation's status is stored as label or as code. */
export const hasObservationStatusSql = (alias: string, label: string): string =>
  sqlLowerIn(`COALESCE(${alias}.msemr_status, '')`, withOptionSetCodes(OBSERVATION_STATUS_CODES, [label]));

/** The observation under the alias holds a measured value itself; a comment alone is none. */
export const holdsValueSql = (alias: string): string =>
  `COALESCE(${[...OBSERVATION_RESULT_COLUMNS].map((column) => `${alias}.${column}`).join(', ')}) IS NOT NULL`;

const hasEntriesSql = (alias: string): string =>
  `EXISTS (SELECT 1 FROM msemr_observationcomponent entry WHERE entry.msemr_observation_id = ${alias}.id)`;

/** A comment makes a row of the same kind as data: without a value or an entry nothing was recorded. */
export const holdsDataSql = (alias: string): string => `(${holdsValueSql(alias)} OR ${hasEntriesSql(alias)})`;

/** As `holdsDataSql`, but not the statement that nothing happened. */
export const holdsOccurrenceSql = (alias: string): string =>
  `((${holdsValueSql(alias)} AND COALESCE(${alias}.msemr_valuetypequantityvalue, 1) <> 0)
  OR ${hasEntriesSql(alias)})`;

// --- Care plans and code systems --------------------------------------------------------------

/** The care plan under the alias holds a learner's goals or behaviours, not services. */
export const isPlanIntentSql = (alias: string): string =>
  sqlLowerIn(`${alias}.msemr_planintent`, withOptionSetCodes(PLAN_INTENT_CODES, ['Plan']));

/** Plans without an episode belong to every episode. */
export function carePlanScopeSql(episodeOfCareId?: string | null): string {
  const episode = episodeOfCareId
    ? "AND (cp.msemr_EpisodeOfCare_id = ? OR COALESCE(cp.msemr_EpisodeOfCare_id, '') = '')"
    : '';
  return `cp.msemr_patientidentifier_id = ? ${episode} AND ${isPlanIntentSql('cp')}`;
}

export const carePlanScopeParams = (learnerId: string, episodeOfCareId?: string | null): string[] =>
  episodeOfCareId ? [learnerId, episodeOfCareId] : [learnerId];

export const codeSystemUrlSql = (alias: string, url: string): string =>
  `${alias}.kvtemr_url = ${sqlQuote(url)}`;

/** The code system's address begins with the URL and a slash. Letter case counts, as with whole addresses. */
export const codeSystemUnderUrlSql = (alias: string, url: string): string =>
  `substr(${alias}.kvtemr_url, 1, ${url.length + 1}) = ${sqlQuote(`${url}/`)}`;

/** The organisation's behaviours, or those of one of its clinicians. */
export const behaviorCodeSystemSql = (alias: string): string =>
  `(${codeSystemUrlSql(alias, CODE_SYSTEM_URLS.ABA_BEHAVIORS)} OR
    ${codeSystemUnderUrlSql(alias, CODE_SYSTEM_URLS.ABA_BEHAVIORS)})`;

// --- Forms of measure -------------------------------------------------------------------------

export function behaviorFomCodesSql(codeColumn: string): string {
  const isInUse = ({ form, objective }: FormOfMeasure) =>
    objective !== null && (form !== 'abc' || featureFlagService.isEnabled('enableAbcObservation'));
  const forms = Object.values(FORMS).filter(isInUse);
  return sqlLowerIn(
    codeColumn,
    forms.flatMap(({ storedCodes: [code] }) => code ?? []),
  );
}

/** The codes are those of forms of measure, never outside text. For callers outside this program. */
export const fomCodesInSql = (column: string, codes: readonly string[] = FOM_CODES): string =>
  `${column} IN (${codes.map((code) => `'${code}'`).join(',')})`;

/** The concept under the alias is a form of measure. */
export const formOfMeasureConceptSql = (alias: string): string =>
  `(${alias}.kvtemr_system = ${sqlQuote(CODE_SYSTEM_URLS.ABA_FORMS_OF_MEASURE)} OR
    ${sqlLowerIn(`${alias}.msemr_code`, [
      ...FOM_CODES_WITH_PROMPT,
      ...SKILL_ACQUISITION_FOM_CODES,
      ...FOM_INT_OPTION_CODES,
    ])})`;

/** Two devices may have chosen a form of measure each: as in `targetDetailByConceptSql`, the first one counts. */
export const isTaskAnalysisTargetSql = (targetIdExpression: string): string =>
  `COALESCE((SELECT ${sqlLowerIn('ta_measure.msemr_code', TASK_ANALYSIS_CODES)} FROM kvtemr_goaltarget ta_detail
     JOIN msemr_codeableconcept ta_measure ON ta_measure.id = ta_detail.kvtemr_measure_id
     WHERE ta_detail.kvtemr_goalid_id = ${targetIdExpression} AND ${formOfMeasureConceptSql('ta_measure')}
     ORDER BY ta_detail.kvt_sequence, ta_detail.id LIMIT 1), 0)`;

// --- Phase of a target ------------------------------------------------------------------------

export function isCollectablePhaseSql(statusExpression: string, achievementExpression: string): string {
  const isStatus = (...labels: string[]) =>
    sqlLowerIn(statusExpression, withOptionSetCodes(LIFECYCLE_STATUS_OPTIONS, labels));
  const achievements = [ACHIEVEMENT_STATUS_SUSTAINING_ID, ACHIEVEMENT_STATUS_GENERALIZING_ID];
  return `(${isStatus('Active', 'Accepted')} OR
    (${isStatus('Completed')} AND ${sqlLowerIn(achievementExpression, achievements)}))`;
}

/** The status as its label; "Planned" when the activity has none. */
const statusLabelSql = (column: string): string =>
  `COALESCE(NULLIF(${sqlCaseMap(column, LIFECYCLE_STATUS_OPTIONS)}, ''), 'Planned')`;

/**
 * A change of the taught steps repeats the phase that its device knew: it must not undo a change of phase of which that
 * device had not heard.
 */
const IS_PHASE_CHANGE_SQL = 'gla.kvt_stepstaught IS NULL';

/** One value of a target's newest change of phase. The id settles those of one second. */
const newestActivitySql = (value: string, condition = ''): string =>
  `(SELECT ${value} FROM kvt_goallifecycleactivity gla
    WHERE gla.kvt_goal_id = g.id AND ${IS_PHASE_CHANGE_SQL} ${condition}
    ORDER BY ${sqlUtcDateTimeExpr('gla.kvt_changedon')} DESC, gla.id DESC LIMIT 1)`;

export const TARGET_LIFECYCLE_STATUS_SQL = `COALESCE(${newestActivitySql(
  statusLabelSql('gla.kvt_lifecyclestatus'),
)}, 'Proposed')`;

export const TARGET_ACHIEVEMENT_STATUS_SQL = newestActivitySql('gla.kvt_achievementstatus_id');

/** When the target's phase changed last, in comparable form. */
export const TARGET_PHASE_CHANGED_ON_SQL = newestActivitySql(sqlUtcDateTimeExpr('gla.kvt_changedon'));

/** With a date scope it takes the date twice: a moment, or a day to its end. A date that is null limits nothing. */
export function selectLatestLifecycleJoinSql({ dateScoped }: { dateScoped: boolean }): string {
  const untilDate = `AND (? IS NULL OR
    ${sqlUtcDateTimeExpr('gla.kvt_changedon')} <= ${sqlNormalizedDateTimeExpr("(? || ' 23:59:59')")})`;
  return `LEFT JOIN kvt_goallifecycleactivity gla_latest
    ON gla_latest.id = ${newestActivitySql('gla.id', dateScoped ? untilDate : '')}`;
}

export const LATEST_LIFECYCLE_JOIN_SQL = selectLatestLifecycleJoinSql({ dateScoped: false });

/** Read once for all targets of one learner: its parameter is the learner's id. */
export function patientLatestLifecycleJoinSql(): string {
  return `LEFT JOIN (
      SELECT kvt_goal_id, kvt_lifecyclestatus, kvt_achievementstatus_id FROM (
        SELECT gla.kvt_goal_id, gla.kvt_lifecyclestatus, gla.kvt_achievementstatus_id, ROW_NUMBER() OVER (
          PARTITION BY gla.kvt_goal_id ORDER BY ${sqlUtcDateTimeExpr('gla.kvt_changedon')} DESC, gla.id DESC
        ) AS place
        FROM kvt_goallifecycleactivity gla
        WHERE ${IS_PHASE_CHANGE_SQL} AND gla.kvt_goal_id IN (
          SELECT cpg_gla.kvtemr_goal_id FROM msemr_careplan cp_gla
          JOIN msemr_careplangoal cpg_gla ON cpg_gla.msemr_careplan_id = cp_gla.id
          WHERE cp_gla.msemr_patientidentifier_id = ?)
      ) WHERE place = 1
    ) gla_latest ON gla_latest.kvt_goal_id = g.id`;
}

export const LATEST_LIFECYCLE_STATUS_SQL = `CASE WHEN gla_latest.kvt_goal_id IS NULL THEN 'Proposed'
  ELSE ${statusLabelSql('gla_latest.kvt_lifecyclestatus')} END`;

export const LATEST_ACHIEVEMENT_STATUS_COLUMN = 'gla_latest.kvt_achievementstatus_id';

// --- Configuration of a target ----------------------------------------------------------------

/**
 * A value of the target's detail row of a measure. Of two rows for one setting, which two devices made at once, the
 * first by sequence and id counts: it is also the one that is written. A target has a dozen detail rows and a measure thousands:
 * lower() keeps the index of the measures out of the choice, and reads ids in any letter case.
 */
export const targetDetailSql = (value: string, measureId: string): string =>
  `(SELECT detail.${value} FROM kvtemr_goaltarget detail
    WHERE detail.kvtemr_goalid_id = g.id AND lower(detail.kvtemr_measure_id) = ${sqlQuote(measureId)}
    ORDER BY detail.kvt_sequence, detail.id LIMIT 1)`;

/**
 * As `targetDetailSql`, the measure told by a test of its concept `measure`. Of the forms of measure that two devices chose
 * at once, every device and every list takes the same.
 */
export const targetDetailByConceptSql = (value: string, conceptTest: string): string =>
  `(SELECT ${value} FROM kvtemr_goaltarget detail
    JOIN msemr_codeableconcept measure ON measure.id = detail.kvtemr_measure_id
    WHERE detail.kvtemr_goalid_id = g.id AND ${conceptTest} ORDER BY detail.kvt_sequence, detail.id LIMIT 1)`;

export const TARGET_PROVIDER_COUNT_SQL = `(SELECT count(*) FROM msemr_careteamparticipant member
  WHERE member.msemr_careteam_id = g.kvt_careteam_id)`;

export const TARGET_STEP_COUNT_SQL = targetDetailByConceptSql(
  'count(*)',
  sqlLowerIn('measure.msemr_code', [STEP_MEASURE_CODE]),
);

/** For `isSkillTargetConfigured`. */
export const TARGET_CONFIG_SQL: SqlFragment = {
  joins: '',
  fields: `g.kvt_minimumtrials AS cfg_minimumTrials,
    ${targetDetailByConceptSql('measure.msemr_code', formOfMeasureConceptSql('measure'))} AS cfg_fomCode,
    ${targetDetailByConceptSql('detail.kvtemr_detailinteger', formOfMeasureConceptSql('measure'))} AS cfg_fomDetailInt,
    ${targetDetailByConceptSql(
      'detail.kvtemr_detailinteger',
      sqlLowerIn('measure.msemr_code', [CONSECUTIVE_SESSIONS_MEASURE_CODE]),
    )} AS cfg_consecutiveSessions,
    ${targetDetailSql('kvtemr_detailinteger', GOALTARGET_MEASURE_DURATION_TYPE)} AS cfg_durationType,
    ${TARGET_STEP_COUNT_SQL} AS cfg_stepCount,
    COALESCE(${targetDetailSql('kvtemr_detailtext', INTERVENTION_MEASURE_CONCEPT_ID)}, '') <> ''
      AS cfg_hasInterventionTech,
    ${TARGET_PROVIDER_COUNT_SQL} AS cfg_providerCount,
    ${targetDetailSql('kvtemr_detailinteger', GOALTARGET_MEASURE_OBSERVATION_PERIOD)} AS cfg_observationPeriod,
    ${targetDetailSql('kvtemr_detailboolean', GOALTARGET_MEASURE_SESSION_DURATION)} AS cfg_isSessionDuration`,
};

const BEHAVIOR_FOM_CODES = Object.fromEntries(
  Object.values(FORMS).flatMap(({ objective, storedCodes: [code] }) =>
    objective && code ? [[objective.conceptId, code]] : [],
  ),
);

/** The form of measure of an objective, told by its fixed id. */
export const BEHAVIOR_FOM_CODE_SQL = `(SELECT CASE lower(detail.kvtemr_measure_id) ${Object.entries(
  BEHAVIOR_FOM_CODES,
)
  .map(([id, code]) => `WHEN ${sqlQuote(id)} THEN ${sqlQuote(code)}`)
  .join(' ')} END FROM kvtemr_goaltarget detail
  WHERE detail.kvtemr_goalid_id = g.id
    AND ${sqlLowerIn('detail.kvtemr_measure_id', Object.keys(BEHAVIOR_FOM_CODES))}
  ORDER BY detail.kvt_sequence, detail.id LIMIT 1)`;

/** For `isBehaviorObjectiveConfigured`. */
export const BEHAVIOR_CONFIG_SQL: SqlFragment = {
  joins: '',
  fields: `${BEHAVIOR_FOM_CODE_SQL} AS bcfg_fomCode,
    ${(
      [
        ['bcfg_consecutiveWeeks', GOALTARGET_MEASURE_CONSECUTIVE_WEEKS],
        ['bcfg_maximumCount', GOALTARGET_MEASURE_MAXIMUM_COUNT],
        ['bcfg_maximumDuration', GOALTARGET_MEASURE_MAXIMUM_DURATION],
        ['bcfg_durationType', GOALTARGET_MEASURE_DURATION_TYPE],
        ['bcfg_maximumRate', GOALTARGET_MEASURE_MAXIMUM_RATE],
        ['bcfg_ratePeriod', GOALTARGET_MEASURE_RATE_PERIOD],
        ['bcfg_observationPeriod', GOALTARGET_MEASURE_OBSERVATION_PERIOD],
      ] as const
    )
      .map(([name, measureId]) => `${targetDetailSql('kvtemr_detailinteger', measureId)} AS ${name}`)
      .join(',\n    ')},
    COALESCE(${targetDetailSql('kvtemr_detailboolean', GOALTARGET_MEASURE_SESSION_DURATION)}, 0)
      AS bcfg_isSessionDuration,
    ${TARGET_PROVIDER_COUNT_SQL} AS bcfg_providerCount`,
};

// --- Authorizations and what they assign --------------------------------------------------------

/**
 * Their dates name calendar days, the same in every time zone, whatever time is stored with them; a missing one limits
 * nothing. Takes the last day in question, then the first, as "yyyy-MM-dd"; none when `day` is given as an expression.
 */
export const coversDaysSql = (start: string, end: string, day = '?'): string =>
  `(COALESCE(NULLIF(substr(${start}, 1, 10), '') <= ${day}, 1)
    AND COALESCE(NULLIF(substr(${end}, 1, 10), '') >= ${day}, 1))`;

/** The planned activity `cpa` runs in the days in question, and the organisation has not deactivated it. Takes the same two. */
export const ACTIVITY_COVERS_DAYS_SQL = `(${isActiveOrNewSql('cpa')}
  AND ${coversDaysSql('cpa.msemr_activitystartdate', 'cpa.msemr_activityenddate')})`;

// --- Care teams -------------------------------------------------------------------------------

const PARTICIPANT_END = sqlUtcDateTimeExpr('ctp.msemr_periodend');

/**
 * Up to which midnight, in UTC, a membership includes the day that begins with it. An end at exactly midnight names its last
 * day: that begins, wherever people work, between 11 PM of the day before and 10:59 AM.
 */
const PARTICIPANT_LAST_MIDNIGHT_SQL = `CASE substr(${PARTICIPANT_END}, 12) WHEN '00:00:00'
  THEN datetime(${PARTICIPANT_END}, '+659 minutes') ELSE ${PARTICIPANT_END} END`;

/**
 * Takes the end of the period in question, then the local midnight with which it begins. Nobody is on a team whose membership
 * the organisation has deactivated.
 */
export const CARE_TEAM_PARTICIPANT_ACTIVE_SQL = `${isActiveOrNewSql('ctp')} AND (ctp.msemr_periodstart IS NULL OR
    ${sqlUtcDateTimeExpr('ctp.msemr_periodstart')} < ?)
  AND (ctp.msemr_periodend IS NULL OR ${PARTICIPANT_LAST_MIDNIGHT_SQL} >= ?)`;

/** The contact behind a participant: named itself, else through its practitioner role `role`. */
export const PARTICIPANT_PRACTITIONER_SQL =
  "COALESCE(NULLIF(ctp.msemr_memberpractioner_id, ''), role.msemr_practitioner_id)";

export const PARTICIPANT_ROLE_JOIN_SQL =
  'LEFT JOIN msemr_practitionerrole role ON role.id = ctp.kvtemr_memberpractitionerrole_id';
