// What a session's targets show of their last entry, with the sums of everything collected. Reads all of them with a few
// statements, and only what they need.
import { OBSERVATION_CODE_IDS } from '../../../config/clinicalIds';
import { taStepAnswerFromConceptId } from '../../../config/taskAnalysis';
import { IN_ID_LIST, idList } from '../../../database/base/idList';
import type { SqlRow } from '../../../database/base/types';
import { databaseService } from '../../../database/databaseService';
import { logger } from '../../../ground/logger/logger';
import {
  EMPTY_OBSERVATION_AGGREGATE,
  loadSessionObservationAggregates,
} from '../../../queries/observations/sessionObservationTotals';
import {
  answeredStepIsDefinedSql,
  loadCompletedStepAnswerTotals,
  loadTrialTotalsForSession,
  type TaTotals,
} from '../../../queries/observations/taskAnalysisTrials';
import { isCorrectTrialSql, isTrialSql } from '../../../queries/observations/trialSql';
import { isTrial } from '../../../shared/measures/entries';
import { measureOf } from '../../../shared/measures/MEASURES';
import { sqlNormalizedDateTimeExpr } from '../../../shared/time/dates';
import type { TargetListItem } from '../TargetListItem';
import { taStepResultLabel } from '../taskAnalysisSteps';

const NO_LAST_ENTRIES = {
  /** Of a trial with an observation of its own. */
  lastNumerator: null as number | null,
  /** Of an observation that sums up several trials or steps. */
  lastTaNum: null as number | null,
  lastTaDen: null as number | null,
  lastTaStepIsCorrect: null as boolean | null,
  /** The last answer to a step, as shown. */
  lastTaAnswer: null as string | null,
  /** Completed trials that don't stand in the aggregate's ratios. */
  taV2Completed: null as TaTotals | null,
  lastPromptResponse: null as string | null,
  lastDttIsCorrect: null as boolean | null,
  lastDurationSecs: null as number | null,
  /** Sum of the rates of the periods that had a length, and how many these are. */
  rateOpSumPerSec: 0,
  rateOpRealPeriods: 0,
};

export const NO_SUMS = { ...EMPTY_OBSERVATION_AGGREGATE, ...NO_LAST_ENTRIES };
export type TargetEntries = typeof NO_SUMS;
type EntriesByTarget = Map<string, TargetEntries>;

const log = logger.child('queries');

const OBSERVATIONS_FROM = 'FROM msemr_observation obs';
const COMPONENTS_FROM = `${OBSERVATIONS_FROM}
  JOIN msemr_observationcomponent oc ON oc.msemr_observation_id = obs.id`;
/** The plus keeps to the session's observations: a target has those of years. */
const OF_TARGETS = `obs.kvt_encounterservice_id = ? AND +obs.kvt_target_id ${IN_ID_LIST}`;
const newestFirst = (column: string): string => `${sqlNormalizedDateTimeExpr(column)} DESC`;
/** As the open target lists them: a correction gives an entry another time, but not another place. */
const LAST_ENTRY_FIRST = `oc.kvt_sequence DESC, ${newestFirst('oc.msemr_valuedatetime')}`;

interface Scope {
  readonly sessionId: string;
  readonly targetIds: readonly string[];
}

/** By target. Rejects when the sums can't be read; without the last entries the list still tells the truth. */
export async function loadLastEntriesByTarget(
  sessionId: string,
  targets: readonly TargetListItem[],
): Promise<EntriesByTarget> {
  const scope = { sessionId, targetIds: targets.map(({ id }) => id) };
  const aggregates = await loadSessionObservationAggregates(sessionId, undefined, {
    withExcluded: true,
    targetIds: scope.targetIds,
  });
  const entries: EntriesByTarget = new Map();
  for (const [targetId, aggregate] of aggregates) entries.set(targetId, { ...aggregate, ...NO_LAST_ENTRIES });
  const kinds = new Set(targets.map((target) => measureOf(target).entry));
  const hasSteps = kinds.has('steps');
  const hasTrials = [...kinds].some(isTrial);
  if (hasSteps) await readStepAnswers(scope, entries);
  if (kinds.has('period')) await readRatePeriods(scope, entries);
  try {
    if (hasTrials) await readLastTrials(scope, entries);
    if (hasTrials || hasSteps) await readLastRatios(scope, entries);
    if (hasSteps) await readLastSteps(scope, entries);
    if (kinds.has('promptedTrial')) await readLastPrompts(scope, entries);
    if (kinds.has('episode')) await readLastDurations(scope, entries);
  } catch (error) {
    log.debug('the last entries of a session could not be read', error);
  }
  return entries;
}

/**
 * Trials stored with an answer for each step have no ratio of their own before the session ends. As with other measures,
 * the list of the session shows what was collected also when it has been excluded from analysis.
 */
async function readStepAnswers(scope: Scope, entries: EntriesByTarget): Promise<void> {
  const answers = await firstByTarget<{ conceptId: string | null }>(
    scope,
    `lower(gto.kvt_valuecodeableconcept_id) AS conceptId ${COMPONENTS_FROM}
     JOIN kvt_goaltargetobservation gto ON gto.kvt_observationcomponent_id = oc.id
     LEFT JOIN kvtemr_goaltarget taught ON taught.id = gto.kvt_goaltarget_id`,
    answeredStepIsDefinedSql,
    `oc.kvt_sequence DESC, oc.id, ${newestFirst('gto.kvt_datetime')}, taught.kvt_sequence DESC`,
  );
  for (const [targetId, { conceptId }] of answers) {
    const lastTaAnswer = taStepResultLabel(taStepAnswerFromConceptId(conceptId));
    assign(entries, targetId, { lastTaAnswer });
  }
  const completed = await loadCompletedStepAnswerTotals(scope.sessionId, { withExcluded: true });
  const observed = await firstByTarget(
    scope,
    `obs.id ${OBSERVATIONS_FROM}`,
    `lower(obs.msemr_code_id) = '${OBSERVATION_CODE_IDS.TaskAnalysis}'`,
    'obs.id',
  );
  for (const [targetId, totals] of await loadTrialTotalsForSession(
    scope.sessionId,
    [...observed.keys()],
    completed,
  )) {
    const { trialCount: trials, correct, total: scored } = totals;
    assign(entries, targetId, { taV2Completed: { trials, correct, scored } });
  }
}

async function readRatePeriods(scope: Scope, entries: EntriesByTarget): Promise<void> {
  const count = 'COALESCE(oc.msemr_valuequantityvalue, 0)';
  const seconds = 'COALESCE(oc.msemr_valuerationumerator, 0)';
  const rows = await databaseService.executeSql<
    { targetId: string } & Pick<TargetEntries, 'rateOpSumPerSec' | 'rateOpRealPeriods'>
  >(
    `SELECT obs.kvt_target_id AS targetId,
       COALESCE(SUM(CASE WHEN ${seconds} > 0 THEN CAST(${count} AS REAL) / ${seconds} END), 0) AS rateOpSumPerSec,
       SUM(${seconds} > 0) AS rateOpRealPeriods
     ${COMPONENTS_FROM} WHERE ${OF_TARGETS} GROUP BY obs.kvt_target_id`,
    [scope.sessionId, idList(scope.targetIds)],
  );
  for (const { targetId, ...sums } of rows) assign(entries, targetId, sums);
}

async function readLastTrials(scope: Scope, entries: EntriesByTarget): Promise<void> {
  const own = await firstByTarget<{ lastNumerator: number }>(
    scope,
    `obs.msemr_valuerationumeratorvalue AS lastNumerator ${OBSERVATIONS_FROM}`,
    'COALESCE(obs.msemr_valueratiodenominatorvalue, 1) = 1 AND obs.msemr_valuerationumeratorvalue IN (0, 1)',
    newestFirst('obs.msemr_effectivetypedatetime'),
  );
  for (const [targetId, last] of own) assign(entries, targetId, last);
  const ofEntries = await firstByTarget<{ isCorrect: number }>(
    scope,
    `${isCorrectTrialSql('oc')} AS isCorrect ${COMPONENTS_FROM}`,
    isTrialSql('obs', 'oc'),
    LAST_ENTRY_FIRST,
  );
  for (const [targetId, { isCorrect }] of ofEntries) {
    assign(entries, targetId, { lastDttIsCorrect: Boolean(isCorrect) });
  }
}

async function readLastRatios(scope: Scope, entries: EntriesByTarget): Promise<void> {
  const ratios = await firstByTarget<{ lastTaNum: number | null; lastTaDen: number }>(
    scope,
    `obs.msemr_valuerationumeratorvalue AS lastTaNum, obs.msemr_valueratiodenominatorvalue AS lastTaDen
     ${OBSERVATIONS_FROM}`,
    'obs.msemr_valueratiodenominatorvalue > 1',
    newestFirst('obs.msemr_effectivetypedatetime'),
  );
  for (const [targetId, last] of ratios) assign(entries, targetId, last);
}

async function readLastSteps(scope: Scope, entries: EntriesByTarget): Promise<void> {
  const steps = await firstByTarget<{ quantity: number | null }>(
    scope,
    `oc.msemr_valuequantityvalue AS quantity ${COMPONENTS_FROM}`,
    '1',
    `${newestFirst('obs.msemr_effectivetypedatetime')}, oc.kvt_sequence DESC`,
  );
  for (const [targetId, { quantity }] of steps) {
    if (entries.get(targetId)?.lastTaDen) continue;
    assign(entries, targetId, { lastTaStepIsCorrect: (quantity ?? 0) > 0 });
  }
}

async function readLastPrompts(scope: Scope, entries: EntriesByTarget): Promise<void> {
  const named = await firstByTarget<{ lastPromptResponse: string }>(
    scope,
    `level.kvt_name AS lastPromptResponse ${COMPONENTS_FROM}
     JOIN kvt_promptlevel level ON level.id = oc.kvt_componentresponse_id`,
    'level.kvt_name IS NOT NULL',
    LAST_ENTRY_FIRST,
  );
  const written = await firstByTarget<{ lastPromptResponse: string }>(
    scope,
    `obs.msemr_valuestring AS lastPromptResponse ${OBSERVATIONS_FROM}`,
    "COALESCE(obs.msemr_valuestring, '') <> ''",
    newestFirst('obs.msemr_effectivetypedatetime'),
  );
  for (const [targetId, last] of [...named, ...written]) assign(entries, targetId, last);
}

async function readLastDurations(scope: Scope, entries: EntriesByTarget): Promise<void> {
  const durations = await firstByTarget<{ seconds: number }>(
    scope,
    `oc.msemr_valuequantityvalue AS seconds ${COMPONENTS_FROM}`,
    'oc.msemr_valuequantityvalue > 0',
    LAST_ENTRY_FIRST,
  );
  for (const [targetId, { seconds }] of durations) {
    assign(entries, targetId, { lastDurationSecs: Math.floor(seconds) });
  }
}

/** The first row of every target of the session, in the given order. */
async function firstByTarget<Row extends object>(
  { sessionId, targetIds }: Scope,
  columnsAndTables: string,
  condition: string,
  order: string,
): Promise<Map<string, Row>> {
  const rows = await databaseService.executeSql<SqlRow & { targetId: string }>(
    `SELECT obs.kvt_target_id AS targetId, ${columnsAndTables}
     WHERE ${OF_TARGETS} AND ${condition} ORDER BY ${order}`,
    [sessionId, idList(targetIds)],
  );
  const first = new Map<string, Row>();
  for (const { targetId, ...row } of rows) if (!first.has(targetId)) first.set(targetId, row as Row);
  return first;
}

/** Data points may stand in entries alone: their summary is scored only when the session ends. */
function assign(entries: EntriesByTarget, targetId: string, values: Partial<TargetEntries>): void {
  entries.set(targetId, { ...(entries.get(targetId) ?? NO_SUMS), ...values });
}
