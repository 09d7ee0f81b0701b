// What was collected in a session, summed up by target in one statement each. Data may stand in an observation with
// components or in an observation alone.
import { BEHAVIOR_FOM_COUNT_ID, DTT_NO_ID, DTT_YES_ID, OBSERVATION_CODE_IDS } from '../../config/clinicalIds';
import { IN_ID_LIST, idList } from '../../database/base/idList';
import { databaseService } from '../../database/databaseService';
import type { EntryKind, TrialTotals } from '../../shared/measures/entries';
import { MEASURES } from '../../shared/measures/MEASURES';
import { roundToTwoDecimals } from '../../shared/targets/rates';
import { sqlLowerIn } from '../../shared/text/sqlText';
import { holdsValueSql, isActiveOrNewSql } from '../clinicalSql';
import { notExcludedSql } from './exclusionStatus';
import { isUnscoredRateSql, ofEntriesSql } from './scoredQuantitySql';
import type { TaTotals } from './taskAnalysisTrials';
import { trialCountSql } from './trialSql';

/** Sums over the observations of a target that hold a value and are not excluded. */
export const EMPTY_OBSERVATION_AGGREGATE = {
  total: 0,
  /** Single trials with an observation of their own. */
  yes: 0,
  no: 0,

  taSumNum: 0,
  taSumDen: 0,
  taTrialCount: 0,
  /** Trials of a task analysis without answers to single steps, and the steps that they score. */
  taNonV2Rows: 0,
  taStepScoredNum: 0,
  taStepScoredDen: 0,

  /** Ratios with a denominator. */
  ratioSumNum: 0,
  ratioSumDen: 0,
  /** The same of observations without components. */
  parentOnlyRatioNum: 0,
  parentOnlyRatioDen: 0,
  /** What was counted, also for a rate over the session, whose quantity is the rate once that has ended. */
  countSum: 0,
  durationSum: 0,
  /** Timings that are observations of their own, and their seconds. */
  parentOnlyDurations: 0,
  parentOnlyDurationSum: 0,
  numeratorSum: 0,
  denominatorSum: 0,
  quantitySum: 0,
  integerSum: 0,
  /** Somebody stated that nothing happened. */
  confirmedZeroCnt: 0,
};

export type ObservationAggregate = typeof EMPTY_OBSERVATION_AGGREGATE;

export interface ComponentAggregate {
  yes: number;
  no: number;
  total: number;
  quantitySum: number;
  scoreCorrect: number;
  /** The target has entries. */
  shaped: boolean;
  /** Somebody stated that a skill did not occur. */
  explicitZero: boolean;
}

const IS_TASK_ANALYSIS = `lower(o.msemr_code_id) = '${OBSERVATION_CODE_IDS.TaskAnalysis}'`;

const IS_TIMING_ALONE =
  'components = 0 AND COALESCE(whole, quantity) IS NOT NULL AND COALESCE(quantity, 1) <> 0';

/** Of a rate whose session still runs: its entries tell, over periods or over the session, as its own values don't yet. */
const ofRateEntriesSql = (ofPeriods: string, ofSession: string) =>
  `CASE WHEN ${isUnscoredRateSql('o')}
    THEN ${ofEntriesSql('o', `CASE WHEN o.msemr_valueboolean = 1 THEN ${ofSession} ELSE ${ofPeriods} END`)} END`;

/** Data that are excluded from analysis, or that the organisation has deactivated, tell nothing of how it went. */
const isAnalyzedSql = (withExcluded: boolean) =>
  withExcluded ? '1' : `${notExcludedSql('o')} AND ${isActiveOrNewSql('o')}`;

interface TotalsOptions {
  readonly withExcluded?: boolean;
  /** All targets of the session unless given. */
  readonly targetIds?: readonly string[];
}

const withoutCodeSql = (code: string | undefined) =>
  code ? "AND COALESCE(lower(o.msemr_code_id), '') <> ?" : '';
const withoutCodeParams = (code: string | undefined) => (code ? [code.toLowerCase()] : []);

/** The plus keeps to the session's observations: a target has those of years. */
const ofTargetsSql = (ids: readonly string[] | undefined) =>
  ids ? `AND +o.kvt_target_id ${IN_ID_LIST}` : '';
const ofTargetsParams = (ids: readonly string[] | undefined) => (ids ? [idList(ids)] : []);

/** By target. The code names observations to leave out. */
export async function loadSessionObservationAggregates(
  sessionId: string,
  codeToLeaveOut?: string,
  { withExcluded = false, targetIds }: TotalsOptions = {},
): Promise<Map<string, ObservationAggregate>> {
  const rows = await databaseService.executeSql<ObservationAggregate & { targetId: string }>(
    `WITH valued AS (
       SELECT o.kvt_target_id AS targetId, o.msemr_valuerationumeratorvalue AS num,
         ${trialCountSql('o')} AS den, o.msemr_valuetypequantityvalue AS quantity,
         o.kvtemr_valueinteger AS whole, ${IS_TASK_ANALYSIS} AS isTa,
         ${ofRateEntriesSql('SUM(c.msemr_valuerationumerator)', 'NULL')} AS periodSeconds,
         ${ofRateEntriesSql('SUM(c.msemr_valuequantityvalue)', 'count(*)')} AS eventCount,
         CASE WHEN o.msemr_valueboolean = 1 THEN o.msemr_valueratiodenominatorvalue END AS ratedCount,
         (SELECT count(*) FROM msemr_observationcomponent c WHERE c.msemr_observation_id = o.id) AS components,
         ${IS_TASK_ANALYSIS} AND EXISTS (SELECT 1 FROM msemr_observationcomponent c
           JOIN kvt_goaltargetobservation answer ON answer.kvt_observationcomponent_id = c.id
           WHERE c.msemr_observation_id = o.id) AS hasAnswers
       FROM msemr_observation o
       WHERE o.kvt_encounterservice_id = ? AND o.kvt_target_id IS NOT NULL
         AND ${isAnalyzedSql(withExcluded)} ${withoutCodeSql(codeToLeaveOut)}
         ${ofTargetsSql(targetIds)} AND ${holdsValueSql('o')})
     SELECT targetId, count(*) AS total,
       ${sum('num = 1 AND COALESCE(den, 1) = 1')} AS yes, ${sum('num = 0 AND COALESCE(den, 1) = 1')} AS no,
       ${sum('num', 'isTa')} AS taSumNum, ${sum('den', 'isTa')} AS taSumDen,
       ${sum('CASE WHEN hasAnswers THEN components ELSE 1 END', 'isTa')} AS taTrialCount,
       ${sum('1', 'isTa AND NOT hasAnswers')} AS taNonV2Rows,
       ${sum('num', 'isTa AND NOT hasAnswers')} AS taStepScoredNum,
       ${sum('den', 'isTa AND NOT hasAnswers')} AS taStepScoredDen,
       ${sum('num', 'den >= 1')} AS ratioSumNum, ${sum('den', 'den >= 1')} AS ratioSumDen,
       ${sum('num', 'den >= 1 AND components = 0')} AS parentOnlyRatioNum,
       ${sum('den', 'den >= 1 AND components = 0')} AS parentOnlyRatioDen,
       ${sum('COALESCE(ratedCount, quantity, den)', 'COALESCE(quantity, 1) <> 0 AND components = 0')} AS countSum,
       ${sum('COALESCE(quantity, whole)')} AS durationSum,
       ${sum('1', IS_TIMING_ALONE)} AS parentOnlyDurations,
       ${sum('COALESCE(whole, quantity)', IS_TIMING_ALONE)} AS parentOnlyDurationSum,
       ${sum('COALESCE(periodSeconds, num)')} AS numeratorSum, ${sum('COALESCE(eventCount, den)')} AS denominatorSum,
       ${sum('quantity')} AS quantitySum, ${sum('whole')} AS integerSum,
       ${sum('1', 'quantity = 0 AND components = 0')} AS confirmedZeroCnt
     FROM valued GROUP BY targetId`,
    [sessionId, ...withoutCodeParams(codeToLeaveOut), ...ofTargetsParams(targetIds)],
  );
  return new Map(rows.map(({ targetId, ...aggregate }) => [targetId, aggregate]));
}

/** By target, over the entries of its observations. */
export async function loadObservationComponentsAndZeroFlags(
  sessionId: string,
  codeToLeaveOut?: string,
  { withExcluded = true, targetIds }: TotalsOptions = {},
): Promise<Map<string, ComponentAggregate>> {
  const aggregates = new Map<string, ComponentAggregate>();
  const params = [sessionId, ...withoutCodeParams(codeToLeaveOut), ...ofTargetsParams(targetIds)];
  const ofSession = `o.kvt_encounterservice_id = ? AND o.kvt_target_id IS NOT NULL ${withoutCodeSql(codeToLeaveOut)}
    ${ofTargetsSql(targetIds)} AND ${isAnalyzedSql(withExcluded)}`;
  const isTrial = sqlLowerIn('c.msemr_obscomponentcode_id', [DTT_YES_ID, DTT_NO_ID]);
  const rows = await databaseService.executeSql<
    Omit<ComponentAggregate, 'shaped' | 'explicitZero'> & { targetId: string }
  >(
    `SELECT o.kvt_target_id AS targetId, count(*) AS total,
       ${sum('1', `lower(c.msemr_obscomponentcode_id) = '${DTT_YES_ID}'`)} AS yes,
       ${sum('1', `lower(c.msemr_obscomponentcode_id) = '${DTT_NO_ID}'`)} AS no,
       ${sum('c.msemr_valuequantityvalue', `NOT COALESCE(${isTrial}, 0)`)} AS quantitySum,
       ${sum('1', `NOT COALESCE(${isTrial}, 0) AND c.msemr_valuequantityvalue = 1`)} AS scoreCorrect
     FROM msemr_observation o JOIN msemr_observationcomponent c ON c.msemr_observation_id = o.id
     WHERE ${ofSession} AND ${entryShapeSql(isTrial)}
     GROUP BY o.kvt_target_id`,
    params,
  );
  for (const { targetId, ...sums } of rows) {
    aggregates.set(targetId, { ...sums, shaped: true, explicitZero: false });
  }
  const zeros = await databaseService.executeSql<{ targetId: string }>(
    `SELECT DISTINCT o.kvt_target_id AS targetId FROM msemr_observation o
     WHERE ${ofSession} AND lower(o.msemr_code_id) = '${OBSERVATION_CODE_IDS.Count}'
       AND o.msemr_valuetypequantityvalue = 0 AND NOT EXISTS (
         SELECT 1 FROM kvtemr_goaltarget detail WHERE detail.kvtemr_goalid_id = o.kvt_target_id
           AND lower(detail.kvtemr_measure_id) = '${BEHAVIOR_FOM_COUNT_ID}')`,
    params,
  );
  for (const { targetId } of zeros) {
    aggregates.set(targetId, { ...(aggregates.get(targetId) ?? NO_ENTRIES), explicitZero: true });
  }
  return aggregates;
}

export const hasTaskAnalysisTrials = (aggregate: Pick<ObservationAggregate, 'taTrialCount'>): boolean =>
  aggregate.taTrialCount > 0;

/** The aggregate's older trials with the completed ones. One older row may sum up several trials. */
export function taTrialTotals(
  aggregate: Pick<ObservationAggregate, 'taNonV2Rows' | 'taStepScoredNum' | 'taStepScoredDen'>,
  stepCount: number,
  completed: TaTotals,
): TaTotals {
  const { taNonV2Rows: rows, taStepScoredNum: correct, taStepScoredDen: scored } = aggregate;
  const trials = stepCount > 0 ? Math.max(rows, Math.round(scored / stepCount)) : rows;
  return {
    trials: trials + completed.trials,
    correct: correct + completed.correct,
    scored: scored + completed.scored,
  };
}

/** Some trials stand only in summaries without entries: those of older devices and of other programs. */
export const combineWithSummaryTotals = (
  { total, yes, scoreCorrect }: Pick<ComponentAggregate, 'total' | 'yes' | 'scoreCorrect'>,
  { parentOnlyRatioDen, parentOnlyRatioNum }: ObservationAggregate,
): TrialTotals => ({
  total: total + parentOnlyRatioDen,
  correct: yes + scoreCorrect + parentOnlyRatioNum,
});

/** Without entries the rate itself is all that is stored of observation periods. */
export const summaryRate = ({ quantitySum, total }: ObservationAggregate): number =>
  total > 0 ? roundToTwoDecimals(quantitySum / total) : 0;

export const NO_ENTRIES: ComponentAggregate = {
  yes: 0,
  no: 0,
  total: 0,
  quantitySum: 0,
  scoreCorrect: 0,
  shaped: false,
  explicitZero: false,
};

/** Entries that an earlier form of measure left behind, and trials without an answer, don't count. */
function entryShapeSql(isTrial: string): string {
  const hasQuantity = 'c.msemr_valuequantityvalue IS NOT NULL';
  const shapes: Readonly<Record<EntryKind, string>> = {
    trial: isTrial,
    promptedTrial: `${isTrial} OR COALESCE(c.kvt_componentresponse_id, c.msemr_valuequantityvalue) IS NOT NULL`,
    steps: `${hasQuantity}
      OR EXISTS (SELECT 1 FROM kvt_goaltargetobservation answer WHERE answer.kvt_observationcomponent_id = c.id)`,
    episode: hasQuantity,
    event: '1',
    period: '1',
    choices: '1',
  };
  const cases = Object.values(MEASURES).flatMap(({ entry, observationCodes }) =>
    observationCodes.map((code) => `WHEN '${code}' THEN ${shapes[entry]}`),
  );
  return `CASE lower(o.msemr_code_id) ${cases.join(' ')} ELSE 1 END`;
}

function sum(value: string, condition = '1'): string {
  return `COALESCE(SUM(CASE WHEN ${condition} THEN ${value} END), 0)`;
}
