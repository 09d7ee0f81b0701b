// Fills the rows of a session's list with what was collected: by this device, by others, and in the forms in which data
// were stored over the years.
import {
  type ComponentAggregate,
  hasTaskAnalysisTrials,
  loadObservationComponentsAndZeroFlags,
  taTrialTotals,
} from '../../../queries/observations/sessionObservationTotals';
import { EMPTY_TA_TOTALS, type TaTotals } from '../../../queries/observations/taskAnalysisTrials';
import { percentScore, type TrialTotals } from '../../../shared/measures/entries';
import { roundToTwoDecimals } from '../../../shared/targets/rates';
import { averageDurationSeconds, formatDuration } from '../../../shared/time/durations';
import { isAbcObservationMeasure } from '../abcMeasureRules';
import { isTarget, type SessionListItem, type SessionSummary, type TargetListItem } from '../TargetListItem';
import { meetsMinimumTrials } from '../targetRules';
import { combineWithSummaryTotals, summaryRate } from './combineWithSummaryTotals';
import { type ListedKinds, loadLastEntriesByTarget, type TargetEntries } from './loadLastEntriesByTarget';

type Summary = Pick<SessionSummary, 'totalTrials' | 'correctTrials' | 'score' | 'lastResponse'>;

/** Rejects when the session's data can't be read: a row must not seem to be without data. */
export async function hydrateListItems(
  sessionId: string | null,
  items: readonly SessionListItem[],
): Promise<SessionListItem[]> {
  if (!sessionId) return [...items];
  const [components, entries] = await Promise.all([
    loadObservationComponentsAndZeroFlags(sessionId),
    loadLastEntriesByTarget(sessionId, listedKinds(items.filter(isTarget))),
  ]);
  return items.map((item) => {
    if (!isTarget(item)) return item;
    const aggregate = components.get(item.id);
    const row = { ...item, ...summaryOf(item, aggregate, entries.get(item.id)) };
    if (item.type !== 'skill') return row;
    return {
      ...row,
      hasComponentData: aggregate?.shaped ?? false,
      hasExplicitZero: aggregate?.explicitZero ?? false,
    };
  });
}

function listedKinds(targets: readonly TargetListItem[]): ListedKinds {
  const details = new Set(targets.map(({ formOfMeasureDetail }) => formOfMeasureDetail));
  return {
    dtt: details.has('dtt') || details.has('dtt_prompting'),
    taskAnalysis: details.has('task_analysis'),
    ratePeriods: details.has('rate_observation_period'),
    prompting: details.has('dtt_prompting'),
    duration: details.has('duration_average') || details.has('duration_total'),
  };
}

function summaryOf(
  target: TargetListItem,
  components: ComponentAggregate | undefined,
  entries: TargetEntries | undefined,
): Partial<SessionSummary> {
  const hasObservations = (entries?.total ?? 0) > 0;
  if (isAbcObservationMeasure(target.formOfMeasureDetail)) {
    if (!components && !hasObservations) return {};
    return { totalTrials: 0, correctTrials: 0, score: null, hasObservations: true };
  }
  let summary: Summary | null = null;
  if (components && components.total > 0) {
    summary = taskAnalysisSummary(target, entries) ?? componentSummary(target, components, entries);
  } else if (entries && hasObservations) {
    summary = observationSummary(target, entries);
  }
  if (!summary) return {};
  const isConfirmedZero = !components?.total && (entries?.confirmedZeroCnt ?? 0) > 0;
  return {
    ...summary,
    hasObservations: true,
    isMinimumTrialsMet: meetsMinimumTrials(target.minTrials, summary.totalTrials),
    ...(isConfirmedZero && { confirmedZero: true }),
  };
}

/** Null when no trial of a task analysis is stored as one. */
function taskAnalysisSummary(target: TargetListItem, entries: TargetEntries | undefined): Summary | null {
  if (target.formOfMeasureDetail !== 'task_analysis' || !entries) return null;
  const completed = entries.taV2Completed ?? EMPTY_TA_TOTALS;
  if (hasTaskAnalysisTrials(entries)) {
    const totals = taTrialTotals(entries, target.taskAnalysisSteps?.length ?? 0, completed);
    return { ...scoreTrials(totals), lastResponse: lastStepResponse(entries) };
  }
  if (!entries.lastTaAnswer && !entries.taV2Completed) return null;
  return { ...scoreTrials(completed), lastResponse: entries.lastTaAnswer ?? undefined };
}

const scoreTrials = ({ trials, correct, scored }: TaTotals) => ({
  totalTrials: trials,
  correctTrials: correct,
  score: percentScore(correct, scored),
});

function componentSummary(
  target: TargetListItem,
  components: ComponentAggregate,
  entries: TargetEntries | undefined,
): Summary {
  const detail = target.formOfMeasureDetail;
  // Trials without a prompt level were recorded before prompting began.
  const correct = components.yes + (detail === 'dtt_prompting' ? components.scoreCorrect : 0);
  const totals = combineWithSummaryTotals(detail, { total: components.total, correct }, entries);
  return {
    totalTrials: totals.total,
    correctTrials: totals.correct,
    score: componentScore(target, components, entries, totals),
    lastResponse: lastResponseOf(target, components, entries),
  };
}

function componentScore(
  target: TargetListItem,
  components: ComponentAggregate,
  entries: TargetEntries | undefined,
  { total, correct }: TrialTotals,
): number | null {
  const detail = target.formOfMeasureDetail;
  switch (detail) {
    case 'count':
    case 'rate_session_duration':
      return null;
    case 'rate_observation_period':
      return entries ? averageRate(target, entries) : null;
    case 'duration_average':
    case 'duration_total': {
      const seconds = components.quantitySum + (entries?.parentOnlyDurationSum ?? 0);
      return averageDurationSeconds(seconds, total, detail === 'duration_total') * 1_000;
    }
    case 'task_analysis':
      return percentScore(components.scoreCorrect, total);
    default:
      return percentScore(correct, total);
  }
}

/** For data that stand in observations without entries. Null when they say nothing about the target. */
function observationSummary(target: TargetListItem, entries: TargetEntries): Summary | null {
  const detail = target.formOfMeasureDetail;
  const lastResponse = lastResponseOf(target, undefined, entries);
  const summary = { totalTrials: entries.total, correctTrials: 0, score: null, lastResponse };
  switch (detail) {
    case 'dtt':
    case 'dtt_prompting': {
      const { ratioSumNum: correct, ratioSumDen: total, quantitySum } = entries;
      // A paper sheet doesn't tell the trials, only that there were some.
      if (total === 0 && quantitySum === 0) return null;
      return {
        totalTrials: total,
        correctTrials: correct,
        score: percentScore(correct, total),
        lastResponse,
      };
    }
    case 'task_analysis':
      return taskAnalysisSummary(target, entries) ?? summary;
    case 'count':
    case 'rate_session_duration':
      return { ...summary, totalTrials: entries.countSum };
    case 'rate_observation_period': {
      const score = summaryRate(entries);
      return { ...summary, totalTrials: score > 0 ? entries.total : 0, score };
    }
    case 'duration_total':
    case 'duration_average': {
      const totalTrials = Math.max(0, entries.total - entries.confirmedZeroCnt);
      const isTotal = detail === 'duration_total';
      const score = averageDurationSeconds(entries.durationSum, totalTrials, isTotal) * 1_000;
      return { ...summary, totalTrials, score };
    }
    default:
      return summary;
  }
}

function averageRate({ ratePeriod }: TargetListItem, entries: TargetEntries): number {
  if (entries.rateOpRealPeriods === 0) return 0;
  const perSecond = entries.rateOpSumPerSec / entries.rateOpRealPeriods;
  return roundToTwoDecimals(perSecond * (ratePeriod === 'perHour' ? 3_600 : 60));
}

// --- The last response ----------------------------------------------------------------------------

const yesOrNo = (isYes: boolean): string => (isYes ? 'Yes' : 'No');

function lastResponseOf(
  target: TargetListItem,
  components: ComponentAggregate | undefined,
  entries: TargetEntries | undefined,
): string | undefined {
  switch (target.formOfMeasureDetail) {
    case 'dtt':
      return lastTrialResponse(components, entries) ?? target.lastResponse;
    case 'dtt_prompting':
      return entries?.lastPromptResponse ?? target.lastResponse;
    case 'task_analysis':
      return (entries && lastStepResponse(entries)) ?? target.lastResponse;
    case 'duration_total':
    case 'duration_average': {
      const seconds = entries?.lastDurationSecs ?? null;
      return seconds === null ? target.lastResponse : formatDuration(seconds, 'seconds');
    }
    default:
      return target.lastResponse;
  }
}

function lastTrialResponse(
  components: ComponentAggregate | undefined,
  entries: TargetEntries | undefined,
): string | undefined {
  if (entries && entries.lastDttIsCorrect !== null) return yesOrNo(entries.lastDttIsCorrect);
  if (entries && entries.lastNumerator !== null) return yesOrNo(entries.lastNumerator === 1);
  if (entries?.lastTaDen) return yesOrNo(entries.lastTaNum === entries.lastTaDen);
  if (!components || components.yes + components.no === 0) return undefined;
  return yesOrNo(components.yes >= components.no);
}

function lastStepResponse(entries: TargetEntries): string | undefined {
  if (entries.lastTaAnswer) return entries.lastTaAnswer;
  if (entries.lastTaDen) return yesOrNo(entries.lastTaNum === entries.lastTaDen);
  if (entries.lastTaStepIsCorrect !== null) return yesOrNo(entries.lastTaStepIsCorrect);
  return entries.taSumDen > 0 ? yesOrNo(entries.taSumNum === entries.taSumDen) : undefined;
}
