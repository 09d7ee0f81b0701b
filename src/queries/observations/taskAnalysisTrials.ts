// The trials of a task analysis in a session. Today's devices store a component per trial with an answer for each step;
// older ones an observation per trial, scored as a whole or with a component per step.
import { BASELINE_DTT_OBSERVATION_CATEGORY_ID, OBSERVATION_CODE_IDS } from '../../config/clinicalIds';
import { GOALTARGET_MEASURE_TA_CHAINING } from '../../config/measures';
import { OBSERVATION_COMPONENT_STATUS_CODES } from '../../config/optionSets';
import { TA_CHAINING_BACKWARD, TA_CHAINING_FORWARD, TA_NA_ID, TA_YES_ID } from '../../config/taskAnalysis';
import { IN_ID_LIST, idList } from '../../database/base/idList';
import { databaseService } from '../../database/databaseService';
import { idsEqual } from '../../shared/ids/idsEqual';
import { sqlLowerIn, sqlQuote, withOptionSetCodes } from '../../shared/text/sqlText';
import { isActiveOrNewSql, STEP_MEASURE_CODE } from '../clinicalSql';
import { notRefusedSql } from '../refusedRows';
import { notExcludedSql } from './exclusionStatus';

export interface TaTotals {
  trials: number;
  /** Steps done independently. */
  correct: number;
  /** Steps that count for the score. */
  scored: number;
}

export interface SessionTrialTotals {
  correct: number;
  total: number;
  trialCount: number;
  /** Some trials were stored with an answer for each step. */
  v2: boolean;
}

export const EMPTY_TA_TOTALS: Readonly<TaTotals> = { trials: 0, correct: 0, scored: 0 };

/** The columns of `TA_TRIAL_STATE_COLUMNS_SQL`. */
export interface TaTrialState {
  currentStep: number;
  completed: number;
  incomplete: number;
  /** How many steps the target has. */
  defined: number;
  /** Steps taught of a chained task, -1 for all; null when it isn't chained. */
  chainTaught: number | null;
  category: string | null;
}

export const hasComponentStatusSql = (alias: string, labels: readonly string[]): string =>
  sqlLowerIn(`${alias}.statuscode`, withOptionSetCodes(OBSERVATION_COMPONENT_STATUS_CODES, labels));

/** The steps of the target of `obs`. */
const DEFINED_STEPS_FROM = `FROM kvtemr_goaltarget step
  JOIN msemr_codeableconcept step_measure ON step_measure.id = step.kvtemr_measure_id
  WHERE step.kvtemr_goalid_id = obs.kvt_target_id
    AND ${sqlLowerIn('step_measure.msemr_code', [STEP_MEASURE_CODE])}`;

const IS_DEFINED_STEP = `EXISTS (SELECT 1 ${DEFINED_STEPS_FROM} AND step.id = gto.kvt_goaltarget_id)`;

/** The answer `gto` of the observation `obs` belongs to a step that the target has, or the target has no steps. */
export const answeredStepIsDefinedSql = `(${IS_DEFINED_STEP} OR NOT EXISTS (SELECT 1 ${DEFINED_STEPS_FROM}))`;

/** Over the observation `obs`, its component `oc` and the answer `gto`. */
export const TA_TRIAL_STATE_COLUMNS_SQL = `${IS_DEFINED_STEP} AS currentStep,
  COALESCE(${hasComponentStatusSql('oc', ['Completed'])}, 0) AS completed,
  COALESCE(${hasComponentStatusSql('oc', ['Incomplete'])}, 0) AS incomplete,
  (SELECT count(*) ${DEFINED_STEPS_FROM}) AS defined,
  (SELECT CASE WHEN chain.kvtemr_detailinteger IN (${TA_CHAINING_FORWARD}, ${TA_CHAINING_BACKWARD})
     THEN COALESCE(chain.kvtemr_detailquantity, -1) END
   FROM kvtemr_goaltarget chain
   WHERE chain.kvtemr_goalid_id = obs.kvt_target_id
     AND lower(chain.kvtemr_measure_id) = ${sqlQuote(GOALTARGET_MEASURE_TA_CHAINING)}
   ORDER BY chain.kvt_sequence, chain.id LIMIT 1) AS chainTaught,
  obs.kvt_category_id AS category`;

export function isTaskAnalysisTrialComplete(
  { completed, incomplete, defined, chainTaught, category }: TaTrialState,
  answeredSteps: number,
  mostStepsInSession: number,
): boolean {
  if (incomplete) return false;
  if (defined === 0) return Boolean(completed);
  if (answeredSteps >= defined) return true;
  // In baseline the whole chain is tried, however much of it is taught.
  const isTaughtInPart = chainTaught !== null && !idsEqual(category, BASELINE_DTT_OBSERVATION_CATEGORY_ID);
  if (!isTaughtInPart || answeredSteps < 1 || answeredSteps < mostStepsInSession) return false;
  return Boolean(completed) || answeredSteps >= (chainTaught < 0 ? defined : chainTaught);
}

/** By target: the completed trials that were stored with an answer for each step. */
export async function loadCompletedStepAnswerTotals(
  sessionId: string,
  { withExcluded = false } = {},
): Promise<Map<string, TaTotals>> {
  const rows = await databaseService.executeSql<TaTotals & { targetId: string }>(
    `SELECT obs.kvt_target_id AS targetId, count(DISTINCT oc.id) AS trials,
       SUM(COALESCE(lower(gto.kvt_valuecodeableconcept_id), '') = '${TA_YES_ID}') AS correct,
       SUM(COALESCE(lower(gto.kvt_valuecodeableconcept_id), '') <> '${TA_NA_ID}') AS scored
     FROM msemr_observation obs
     JOIN msemr_observationcomponent oc ON oc.msemr_observation_id = obs.id
     JOIN kvt_goaltargetobservation gto ON gto.kvt_observationcomponent_id = oc.id
     WHERE obs.kvt_encounterservice_id = ? AND obs.kvt_target_id IS NOT NULL
       AND ${withExcluded ? '1' : `${notExcludedSql('obs')} AND ${isActiveOrNewSql('obs')}`}
       AND ${hasComponentStatusSql('oc', ['Completed'])} AND ${answeredStepIsDefinedSql}
       AND ${notRefusedSql('kvt_goaltargetobservation', 'gto')}
     GROUP BY obs.kvt_target_id`,
    [sessionId],
  );
  return new Map(rows.map(({ targetId, ...totals }) => [targetId, totals]));
}

/**
 * By target: older trials whose score stands only in a component per step, and the completed totals. Trials that an
 * observation scores itself are in the session's aggregates; `taTrialTotals` adds them.
 */
export async function loadTrialTotalsForSession(
  sessionId: string,
  targetIds: readonly string[],
  completedTotals: ReadonlyMap<string, TaTotals>,
): Promise<Map<string, SessionTrialTotals>> {
  const totals = new Map<string, SessionTrialTotals>();
  if (targetIds.length === 0) return totals;
  const rows = await databaseService.executeSql<Omit<SessionTrialTotals, 'v2'> & { targetId: string }>(
    `SELECT obs.kvt_target_id AS targetId, count(DISTINCT obs.id) AS trialCount, count(*) AS total,
       SUM(oc.msemr_valuequantityvalue >= 1) AS correct
     FROM msemr_observation obs JOIN msemr_observationcomponent oc ON oc.msemr_observation_id = obs.id
     WHERE obs.kvt_encounterservice_id = ? AND obs.kvt_target_id ${IN_ID_LIST}
       AND lower(obs.msemr_code_id) = '${OBSERVATION_CODE_IDS.TaskAnalysis}' AND ${notExcludedSql('obs')}
       AND COALESCE(obs.msemr_valueratiodenominatorvalue, 0) < 1 AND oc.msemr_valuequantityvalue IS NOT NULL
     GROUP BY obs.kvt_target_id`,
    [sessionId, idList(targetIds)],
  );
  for (const { targetId, ...older } of rows) totals.set(targetId, { ...older, v2: false });
  for (const targetId of targetIds) {
    const completed = completedTotals.get(targetId);
    if (!completed) continue;
    const older = totals.get(targetId);
    totals.set(targetId, {
      correct: completed.correct + (older?.correct ?? 0),
      total: completed.scored + (older?.total ?? 0),
      trialCount: completed.trials + (older?.trialCount ?? 0),
      v2: true,
    });
  }
  return totals;
}
