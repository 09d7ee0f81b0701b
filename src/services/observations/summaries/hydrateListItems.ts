// Fills the rows of a session's list with what was collected: by this device, by others, and in the forms in which data
// were stored over the years.
import {
  type ComponentAggregate,
  hasTaskAnalysisTrials,
  loadObservationComponentsAndZeroFlags,
  taTrialTotals,
} from '../../../queries/observations/sessionObservationTotals';
import { EMPTY_TA_TOTALS, type TaTotals } from '../../../queries/observations/taskAnalysisTrials';
import { isTrial, percentScore, type TrialTotals } from '../../../shared/measures/entries';
import { measureOf } from '../../../shared/measures/MEASURES';
import { roundToTwoDecimals } from '../../../shared/targets/rates';
import { averageDurationSeconds, formatDuration, isTotalDurationType } from '../../../shared/time/durations';
import { isAbcObservationMeasure } from '../abcMeasureRules';
import { isTarget, type SessionListItem, type SessionSummary, type TargetListItem } from '../TargetListItem';
import { meetsMinimumTrials } from '../targetRules';
import { combineWithSummaryTotals, summaryRate } from './combineWithSummaryTotals';
import { loadLastEntriesByTarget, type TargetEntries } from './loadLastEntriesByTarget';

type Summary = Pick<SessionSummary, 'totalTrials' | 'correctTrials' | 'score' | 'lastResponse'>;

/** Rejects when the session's data can't be read: a row must not seem to be without data. */
export async function hydrateListItems(
  sessionId: string | null,
  items: readonly SessionListItem[],
): Promise<SessionListItem[]> {
  if (!sessionId) return [...items];
  const [components, entries] = await Promise.all([
    loadObservationComponentsAndZeroFlags(sessionId),
    loadLastEntriesByTarget(
      sessionId,
      new Set(items.filter(isTarget).map((target) => measureOf(target).entry)),
    ),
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
  if (measureOf(target).entry !== 'steps' || !entries) return null;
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
  const { entry } = measureOf(target);
  // Prompting may have begun or ended since some of the trials were recorded.
  const correct = components.yes + (isTrial(entry) ? components.scoreCorrect : 0);
  const totals = combineWithSummaryTotals(entry, { total: components.total, correct }, entries);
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
  switch (measureOf(target).entry) {
    case 'event':
    case 'choices':
      return null;
    case 'period':
      return entries ? averageRate(target, entries) : null;
    case 'episode': {
      const seconds = components.quantitySum + (entries?.parentOnlyDurationSum ?? 0);
      return averageDurationSeconds(seconds, total, isTotalDurationType(target.formOfMeasureDetail)) * 1_000;
    }
    case 'steps':
      return percentScore(components.scoreCorrect, total);
    case 'trial':
    case 'promptedTrial':
      return percentScore(correct, total);
  }
}

/** For data that stand in observations without entries. Null when they say nothing about the target. */
function observationSummary(target: TargetListItem, entries: TargetEntries): Summary | null {
  const lastResponse = lastResponseOf(target, undefined, entries);
  const summary = { totalTrials: entries.total, correctTrials: 0, score: null, lastResponse };
  switch (measureOf(target).entry) {
    case 'trial':
    case 'promptedTrial': {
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
    case 'steps':
      return taskAnalysisSummary(target, entries) ?? summary;
    case 'event':
      return { ...summary, totalTrials: entries.countSum };
    case 'period': {
      const score = summaryRate(entries);
      return { ...summary, totalTrials: score > 0 ? entries.total : 0, score };
    }
    case 'episode': {
      const totalTrials = Math.max(0, entries.total - entries.confirmedZeroCnt);
      const score =
        averageDurationSeconds(
          entries.durationSum,
          totalTrials,
          isTotalDurationType(target.formOfMeasureDetail),
        ) * 1_000;
      return { ...summary, totalTrials, score };
    }
    case 'choices':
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
  switch (measureOf(target).entry) {
    case 'trial':
      return lastTrialResponse(components, entries) ?? target.lastResponse;
    case 'promptedTrial':
      return entries?.lastPromptResponse ?? target.lastResponse;
    case 'steps':
      return (entries && lastStepResponse(entries)) ?? target.lastResponse;
    case 'episode': {
      const seconds = entries?.lastDurationSecs ?? null;
      return seconds === null ? target.lastResponse : formatDuration(seconds, 'seconds');
    }
    case 'event':
    case 'period':
    case 'choices':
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
