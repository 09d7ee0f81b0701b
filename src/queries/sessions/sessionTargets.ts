// What a session collects data on: the learner's skill targets and behaviour objectives, in the phase that they had
// at the session's time, with everything that data entry asks of their configuration.
import {
  GOALTARGET_MEASURE_CONSECUTIVE_WEEKS,
  GOALTARGET_MEASURE_DURATION_TYPE,
  GOALTARGET_MEASURE_MAXIMUM_COUNT,
  GOALTARGET_MEASURE_MAXIMUM_DURATION,
  GOALTARGET_MEASURE_MAXIMUM_RATE,
  GOALTARGET_MEASURE_OBSERVATION_PERIOD,
  GOALTARGET_MEASURE_RATE_PERIOD,
  GOALTARGET_MEASURE_SESSION_DURATION,
  promptFadingConfiguredSql,
} from '../../config/measures';
import { LIFECYCLE_STATUS_OPTIONS } from '../../config/optionSets';
import { databaseService } from '../../database/databaseService';
import { featureFlagService } from '../../ground/flags/featureFlagService';
import { isSessionTargetConfigured } from '../../shared/targets/configurationCompleteness';
import type { RatePeriod } from '../../shared/targets/rates';
import { isTrueLike } from '../../shared/text/lenientBoolean';
import { sqlCaseMap, sqlLowerIn, withOptionSetCodes } from '../../shared/text/sqlText';
import { sqlNormalizedDateTimeExpr, sqlUtcDateTimeExpr } from '../../shared/time/dates';
import { type DurationType, durationTypeOf } from '../../shared/time/durations';
import {
  BEHAVIOR_FOM_CODE_SQL,
  behaviorCodeSystemSql,
  CONSECUTIVE_SESSIONS_MEASURE_CODE,
  codeSystemUrlSql,
  formOfMeasureConceptSql,
  isPlanIntentSql,
  PLAN_TARGETS_FROM_SQL,
  selectLatestLifecycleJoinSql,
  TARGET_PROVIDER_COUNT_SQL,
  TARGET_STEP_COUNT_SQL,
  targetDetailByConceptSql,
  targetDetailSql,
} from '../clinicalSql';
import { resolveSubDomainUrl } from '../learners/authorizations';

/**
 * What skill targets and behaviour objectives have in common. `goalId` is the id of the target's
 * own row, not of the care plan above it.
 */
interface SessionTarget {
  goalId: string;
  instructions: string | null;
  sdInstructions: string | null;
  requiredMaterial: string | null;
  minTrials: number | null;
  expectedTrials: number | null;
  activePromptLevelId: string | null;
  careTeamId: string | null;
  /**
   * The code of the linked priority; without one, a priority named "high" in any letter case gives
   * `high-priority`, and other names give null.
   */
  priorityCode: string | null;
  /** The phase at the session's time. */
  latestStatus: string | null;
  /**
   * Taken from the same lifecycle row as `latestStatus`, so null when the target had no such row
   * by the session's time.
   */
  achievementStatusId: string | null;
  /** The target is newer than the session. */
  createdAfterSession: boolean;
  fomCode: string | null;
  /**
   * Skill targets read this by the consecutive sessions concept, behaviour targets from the
   * consecutive weeks measure.
   */
  consecutiveSessions: number | null;
  durationType: DurationType | null;
  observationPeriodSeconds: number | null;
  /** The rate is taken over the whole session. */
  isRateSessionDuration: boolean;
  maxCount: number | null;
  ratePeriod: RatePeriod | null;
  maxRatePerSession: number | null;
  maxDuration: number | null;
}

export interface SessionSkillTarget extends SessionTarget {
  name: string;
  subDomainName: string | null;
  domainName: string;
  /**
   * Both this and `carePlanTitle` hold the title of the care plan; the target's own name is in
   * `name`.
   */
  goalName: string | null;
  carePlanTitle: string | null;
  minimumScore: number | null;
  /** How many rows configure prompt fading. */
  isPromptingTarget: number;
  /**
   * Worked out after the query from the form of measure, the duration type and the number of
   * steps.
   */
  isConfigured: boolean;
}

export interface SessionBehaviorTarget extends SessionTarget {
  /**
   * The id of the care plan, so several objectives of one behaviour share it; `goalId` tells them
   * apart.
   */
  behaviorId: string;
  behaviorName: string;
  objectiveName: string | null;
  categoryName: string | null;
  topography: string | null;
  antecedentIntervention: string | null;
  consequentialIntervention: string | null;
  providerCount: number;
}

/** A row as selected: codes and flags still as stored. */
type Stored<Target extends SessionTarget> = Omit<
  Target,
  'durationType' | 'ratePeriod' | 'isRateSessionDuration' | 'createdAfterSession' | 'isConfigured'
> & {
  durationType: number | null;
  ratePeriod: number | null;
  isRateSessionDuration: unknown;
  createdAfterSession: number;
};

/**
 * An empty display text counts as missing, so the concept's name takes over. The alias must be one
 * that the surrounding query joins.
 */
const conceptName = (alias: string) => `COALESCE(NULLIF(${alias}.kvtemr_display, ''), ${alias}.kvtemr_name)`;

/**
 * Selected by both loaders, so it relies on the aliases `g` and `gla_latest` of
 * `PLAN_TARGETS_FROM`. The list of pairs yields one subselect per measure, and each name there
 * must equal a field of `SessionTarget`. The codes come out raw and are translated by `readCodes`.
 */
const TARGET_FIELDS = `g.id AS goalId, g.kvt_instructions AS instructions,
  g.kvt_discriminativestimulus AS sdInstructions, g.kvt_requiredmaterial AS requiredMaterial,
  g.kvt_minimumtrials AS minTrials, g.kvt_expectedtrials AS expectedTrials,
  g.kvt_activeprompt_id AS activePromptLevelId, g.kvt_careteam_id AS careTeamId,
  COALESCE((SELECT priority.msemr_code FROM msemr_codeableconcept priority WHERE priority.id = g.msemr_goalpriority_id),
    CASE lower(g.msemr_goalpriority_name) WHEN 'high' THEN 'high-priority' END) AS priorityCode,
  NULLIF(${sqlCaseMap('gla_latest.kvt_lifecyclestatus', LIFECYCLE_STATUS_OPTIONS)}, '') AS latestStatus,
  gla_latest.kvt_achievementstatus_id AS achievementStatusId, gla_latest.id IS NULL AS createdAfterSession,
  ${(
    [
      ['durationType', GOALTARGET_MEASURE_DURATION_TYPE],
      ['observationPeriodSeconds', GOALTARGET_MEASURE_OBSERVATION_PERIOD],
      ['maxCount', GOALTARGET_MEASURE_MAXIMUM_COUNT],
      ['ratePeriod', GOALTARGET_MEASURE_RATE_PERIOD],
      ['maxRatePerSession', GOALTARGET_MEASURE_MAXIMUM_RATE],
      ['maxDuration', GOALTARGET_MEASURE_MAXIMUM_DURATION],
    ] as const
  )
    .map(([name, measureId]) => `${targetDetailSql('kvtemr_detailinteger', measureId)} AS ${name}`)
    .join(',\n  ')},
  ${targetDetailSql('kvtemr_detailboolean', GOALTARGET_MEASURE_SESSION_DURATION)} AS isRateSessionDuration`;

/**
 * Date-scoped: `gla_latest` is the latest phase by the status date. A target without one keeps its
 * row with nulls in `gla_latest`, which the tests for `gla_latest.id IS NULL` depend on.
 */
const PLAN_TARGETS_FROM = `${PLAN_TARGETS_FROM_SQL}
  ${selectLatestLifecycleJoinSql({ dateScoped: true })}`;

/**
 * Holds two placeholders, both for the status date. A null date lifts the limit, so a proposal at
 * any time counts. Otherwise the whole day counts: for 2026-03-05 the limit is 2026-03-05
 * 23:59:59, which is why the date must come without a time.
 */
const WAS_PROPOSED = `EXISTS (SELECT 1 FROM kvt_goallifecycleactivity proposed WHERE proposed.kvt_goal_id = g.id
    AND ${sqlLowerIn('proposed.kvt_lifecyclestatus', withOptionSetCodes(LIFECYCLE_STATUS_OPTIONS, ['Proposed']))}
    AND (? IS NULL OR
      ${sqlUtcDateTimeExpr('proposed.kvt_changedon')} <= ${sqlNormalizedDateTimeExpr("(? || ' 23:59:59')")}))`;

/**
 * The second half matters: a target with no lifecycle row at all isn't newer, it merely has no
 * phase, and stays out.
 */
const IS_NEWER_THAN_SESSION = `gla_latest.id IS NULL
    AND EXISTS (SELECT 1 FROM kvt_goallifecycleactivity later WHERE later.kvt_goal_id = g.id)`;

/**
 * Finds the sub-domain's code system first, then reads the plan's targets within it, and last
 * translates the stored codes and judges whether each target is ready for data entry.
 */
export async function loadSkillTargetsForSession({
  patientId,
  authorizationDate,
  statusDate,
  subDomainUri,
}: {
  patientId: string;
  /**
   * Used only to look up the authorization, so it has no effect when `subDomainUri` is given; the
   * phases go by `statusDate`.
   */
  authorizationDate: string | null;
  statusDate: string | null;
  /** Told by the learner's authorization when null. */
  subDomainUri: string | null;
}): Promise<SessionSkillTarget[]> {
  const url =
    subDomainUri ??
    (await resolveSubDomainUrl(patientId, { start: authorizationDate, end: authorizationDate }));
  // The values follow the order of the placeholders in the text: two status dates ahead of the
  // patient, two after it for `WAS_PROPOSED`. A fragment that gains or loses a placeholder changes
  // this list in both loaders. Grouping by `g.id` keeps one row per target. High priority comes
  // first because the comparison gives 1 or 0 and is sorted descending; the id at the end makes
  // the order stable among equal names.
  const rows = await databaseService.executeSql<Stored<SessionSkillTarget> & { stepCount: number }>(
    `SELECT ${TARGET_FIELDS}, COALESCE(g.msemr_name, '') AS name, cp.msemr_title AS goalName,
       cp.msemr_title AS carePlanTitle, ${conceptName('category')} AS subDomainName,
       COALESCE(${conceptName('domain')}, category.kvtemr_parentcodesystemconcept_name, '') AS domainName,
       ${targetDetailByConceptSql('measure.msemr_code', formOfMeasureConceptSql('measure'))} AS fomCode,
       ${targetDetailByConceptSql('detail.kvtemr_detailinteger', formOfMeasureConceptSql('measure'))} AS minimumScore,
       ${targetDetailByConceptSql(
         'detail.kvtemr_detailinteger',
         sqlLowerIn('measure.msemr_code', [CONSECUTIVE_SESSIONS_MEASURE_CODE]),
       )} AS consecutiveSessions,
       (SELECT count(*) FROM kvtemr_goaltarget fading
        WHERE fading.kvtemr_goalid_id = g.id AND ${promptFadingConfiguredSql('fading')}) AS isPromptingTarget,
       ${TARGET_STEP_COUNT_SQL} AS stepCount
     ${PLAN_TARGETS_FROM}
     LEFT JOIN kvtemr_codesystemconcept domain ON domain.id = category.kvtemr_parentcodesystemconcept_id
     WHERE cp.msemr_patientidentifier_id = ? AND ${isPlanIntentSql('cp')} AND ${codeSystemUrlSql('cs', url)}
       AND ${inclusionSql()}
     GROUP BY g.id
     ORDER BY COALESCE(priorityCode, '') = 'high-priority' DESC, domainName, subDomainName, carePlanTitle, name, g.id`,
    [statusDate, statusDate, patientId, statusDate, statusDate],
  );
  // `stepCount` serves the check alone and is taken out of the row here, so callers don't receive
  // it. The check gets the duration type as stored, not the translated one.
  return rows.map(({ stepCount, ...row }) => {
    const isConfigured = isSessionTargetConfigured(row.fomCode, row.durationType, stepCount);
    // `readCodes` has to come after `row`: it overwrites the raw codes of the same names.
    return { ...row, ...readCodes(row), isConfigured };
  });
}

/**
 * Needs no authorization, as behaviours are found by their own code systems. The plan is the
 * behaviour and each of its targets an objective. The status date works as for skill targets, and
 * its values are bound in the same order.
 */
export async function loadBehaviorTargetsForSession({
  patientId,
  statusDate,
}: {
  patientId: string;
  statusDate: string | null;
}): Promise<SessionBehaviorTarget[]> {
  const rows = await databaseService.executeSql<Stored<SessionBehaviorTarget>>(
    `SELECT ${TARGET_FIELDS}, cp.id AS behaviorId, COALESCE(cp.msemr_title, '') AS behaviorName,
       g.msemr_name AS objectiveName, ${conceptName('category')} AS categoryName, cp.kvt_topography AS topography,
       cp.kvt_antecedentintervention AS antecedentIntervention,
       cp.kvt_consequentialintervention AS consequentialIntervention, ${BEHAVIOR_FOM_CODE_SQL} AS fomCode,
       ${targetDetailSql('kvtemr_detailinteger', GOALTARGET_MEASURE_CONSECUTIVE_WEEKS)} AS consecutiveSessions,
       ${TARGET_PROVIDER_COUNT_SQL} AS providerCount
     ${PLAN_TARGETS_FROM}
     WHERE cp.msemr_patientidentifier_id = ? AND ${isPlanIntentSql('cp')} AND ${behaviorCodeSystemSql('cs')}
       AND ${inclusionSql()}
     GROUP BY g.id
     ORDER BY behaviorName, objectiveName, g.id`,
    [statusDate, statusDate, patientId, statusDate, statusDate],
  );
  return rows.map((row) => ({ ...row, ...readCodes(row) }));
}

/** The target had a phase by then; while the flag is on, also targets that are newer than the session. */
function inclusionSql(): string {
  // Asked at each load, so a changed flag takes effect with the next one.
  const showsNewer = featureFlagService.isEnabled('enableHiddenTargetsNotice');
  // The outer brackets keep the alternatives together behind the caller's AND; without them the OR
  // would let in targets of other patients. The optional part has no placeholder, so the bound
  // values are the same with the flag on or off.
  return `(COALESCE(gla_latest.kvt_lifecyclestatus, '') <> '' OR ${WAS_PROPOSED}
    ${showsNewer ? `OR (${IS_NEWER_THAN_SESSION})` : ''})`;
}

function readCodes(row: Stored<SessionTarget>) {
  return {
    durationType: durationTypeOf(row.durationType),
    ratePeriod: ratePeriodOf(row.ratePeriod),
    isRateSessionDuration: isTrueLike(row.isRateSessionDuration),
    createdAfterSession: row.createdAfterSession === 1,
  };
}

/** Some devices have stored the period's length in seconds. */
function ratePeriodOf(code: number | null): RatePeriod | null {
  // An hour is 1 or 3600, a minute 0 or 60. Any other number, like null, gives no period instead
  // of a guess.
  if (code === 1 || code === 3600) return 'perHour';
  return code === 0 || code === 60 ? 'perMinute' : null;
}

/** For a setting that is shown or edited: 0 per minute, 1 per hour. */
export function ratePeriodCode(stored: number | null): number | null {
  const period = ratePeriodOf(stored);
  // A null period passes through; otherwise the comparison becomes 1 or 0, so a stored 3600 gives
  // 1 and 60 gives 0. As 0 is a real answer, callers have to test for null and not for falsiness.
  return period && Number(period === 'perHour');
}
