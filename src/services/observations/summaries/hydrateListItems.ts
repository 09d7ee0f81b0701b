// What a session holds of its targets: recorded by this device, by others, and in the forms in which data were stored over
// the years. The rows of its list are filled with it.
import {
  type ComponentAggregate,
  combineWithSummaryTotals,
  hasTaskAnalysisTrials,
  loadObservationComponentsAndZeroFlags,
  NO_ENTRIES,
  summaryRate,
  taTrialTotals,
} from '../../../queries/observations/sessionObservationTotals';
import { EMPTY_TA_TOTALS } from '../../../queries/observations/taskAnalysisTrials';
import { meanRate, percentScore } from '../../../shared/measures/entries';
import { measureOf } from '../../../shared/measures/MEASURES';
import { averageDurationSeconds, formatDuration, isTotalDurationType } from '../../../shared/time/durations';
import { isTarget, type SessionListItem, type SessionSummary, type TargetListItem } from '../TargetListItem';
import { meetsMinimumTrials } from '../targetRules';
import { loadLastEntriesByTarget, NO_SUMS, type TargetEntries } from './loadLastEntriesByTarget';

/**
 * Spread first, so that a row filled earlier loses its old figures. The explicit undefined
 * matters: it overwrites a last response that the row still carries.
 */
const NO_FIGURES = { totalTrials: 0, correctTrials: 0, score: null, lastResponse: undefined };

export async function hydrateListItems(
  sessionId: string | null,
  items: readonly SessionListItem[],
): Promise<SessionListItem[]> {
  // Without a session nothing is read, and the caller gets a new array holding the same rows.
  if (!sessionId) return [...items];
  const collectedOf = await loadCollected(sessionId, items.filter(isTarget));
  return items.map((item) => (isTarget(item) ? { ...item, ...collectedOf(item) } : item));
}

/** For each of the targets. Rejects when the data can't be read: a target must not seem to be without any. */
export async function loadCollected(
  sessionId: string,
  targets: readonly TargetListItem[],
): Promise<(target: TargetListItem) => SessionSummary> {
  const [components, entries] = await Promise.all([
    loadObservationComponentsAndZeroFlags(sessionId, undefined, { targetIds: targets.map(({ id }) => id) }),
    loadLastEntriesByTarget(sessionId, targets),
  ]);
  // A target missing from either map gets zeros. The returned function should therefore be asked
  // just about targets passed to loadCollected, as any other would look as if it had no data.
  return (target) =>
    summaryOf(target, components.get(target.id) ?? NO_ENTRIES, entries.get(target.id) ?? NO_SUMS);
}

function summaryOf(
  target: TargetListItem,
  components: ComponentAggregate,
  entries: TargetEntries,
): SessionSummary {
  const hasObservations = components.total + entries.total > 0;
  // The order of the spreads counts: figuresOf comes last and may replace hasObservations, as
  // trialFigures does. When there is nothing to tell, spreading false adds no keys.
  const figures = {
    ...NO_FIGURES,
    hasObservations,
    ...(hasObservations && figuresOf(target, components, entries)),
  };
  // The minimum is tested against the final figures, after data without entries were added. For
  // the zero, one confirmation and a total of 1 give true; a trial recorded later makes the total
  // 2 against 1, and it becomes false.
  return {
    ...figures,
    isMinimumTrialsMet: meetsMinimumTrials(target.minTrials, figures.totalTrials),
    // What was stated counts only as long as nothing else was collected.
    confirmedZero: hasObservations && components.total + entries.total === entries.confirmedZeroCnt,
    ...(target.type === 'skill' && {
      hasComponentData: components.shaped,
      hasExplicitZero: components.explicitZero,
    }),
  };
}

/** What its entries tell, and what stands in observations without any. */
function figuresOf(
  target: TargetListItem,
  components: ComponentAggregate,
  entries: TargetEntries,
): Partial<SessionSummary> & Pick<SessionSummary, 'totalTrials'> {
  switch (measureOf(target).entry) {
    case 'trial':
      return { ...trialFigures(components, entries), lastResponse: lastTrialResponse(components, entries) };
    case 'promptedTrial':
      return { ...trialFigures(components, entries), lastResponse: entries.lastPromptResponse ?? undefined };
    case 'steps':
      return taskAnalysisFigures(target, components, entries);
    case 'event':
      return { totalTrials: components.total + entries.countSum };
    // Sums are in seconds, the score in milliseconds. Two entries of 90 seconds together and one
    // duration without entries of 30 give 3 trials and 120 seconds to work with.
    case 'episode': {
      const totalTrials = components.total + entries.parentOnlyDurations;
      const seconds = components.quantitySum + entries.parentOnlyDurationSum;
      const isTotal = isTotalDurationType(target.formOfMeasureDetail);
      // Compared with null because the loader rounds down: a duration of 0.4 seconds arrives as 0
      // and is still a response.
      const { lastDurationSecs } = entries;
      return {
        totalTrials,
        score: averageDurationSeconds(seconds, totalTrials, isTotal) * 1_000,
        lastResponse: lastDurationSecs === null ? undefined : formatDuration(lastDurationSecs),
      };
    }
    case 'period': {
      // The mean rests on the periods that had a length, while totalTrials also counts those
      // without. The larger of the two totals is taken, not their sum, so that periods present in
      // both aren't counted twice.
      if (components.total > 0) {
        const score = meanRate(entries.rateOpSumPerSec, entries.rateOpRealPeriods, target.ratePeriod);
        return { totalTrials: Math.max(components.total, entries.total), score };
      }
      // With a quantity of 5 over 2 observations the rate is 2.5. A rate of 0 is reported as no
      // trials at all.
      const score = summaryRate(entries);
      return { totalTrials: score > 0 ? entries.total : 0, score };
    }
    case 'choices':
      return { totalTrials: 0 };
  }
}

/** Prompting may have begun or ended since some of the trials were recorded. */
function trialFigures(components: ComponentAggregate, entries: TargetEntries) {
  const { total: totalTrials, correct: correctTrials } = combineWithSummaryTotals(components, entries);
  // This replaces the hasObservations that summaryOf worked out. A confirmed zero keeps it true
  // with 0 trials.
  return {
    totalTrials,
    correctTrials,
    score: percentScore(correctTrials, totalTrials),
    // A paper sheet doesn't tell the trials, only that there were some.
    hasObservations: totalTrials + entries.quantitySum + entries.confirmedZeroCnt > 0,
  };
}

function taskAnalysisFigures(
  { taskAnalysisSteps: steps = [] }: TargetListItem,
  components: ComponentAggregate,
  entries: TargetEntries,
) {
  const { taV2Completed, lastTaAnswer } = entries;
  const hasTrials = hasTaskAnalysisTrials(entries);
  // None of the three means that no answers to steps and no trial ratios exist, so the figures
  // come from the components. correctTrials is not set on this path and keeps its 0.
  if (!hasTrials && !lastTaAnswer && !taV2Completed) {
    return {
      totalTrials: Math.max(components.total, entries.total),
      score: percentScore(components.scoreCorrect, components.total),
      lastResponse: lastStepResponse(entries),
    };
  }
  // The score divides by the scored answers, which may differ in number from the trials. Empty
  // totals step in when no completed trials were found, for instance when there is just a last
  // answer.
  const { trials, correct, scored } = taTrialTotals(entries, steps.length, taV2Completed ?? EMPTY_TA_TOTALS);
  return {
    totalTrials: trials,
    correctTrials: correct,
    score: percentScore(correct, scored),
    lastResponse: hasTrials ? lastStepResponse(entries) : (lastTaAnswer ?? undefined),
  };
}

// --- The last response ----------------------------------------------------------------------------

const yesOrNo = (isYes: boolean): string => (isYes ? 'Yes' : 'No');

/**
 * Goes from the most exact source to the least: the last entry, a trial with its own observation,
 * a ratio over several, and finally the majority. The null checks let a stored 0 or false count as
 * No. With 3 yes and 3 no the tie reads Yes.
 */
function lastTrialResponse(
  { yes, no }: ComponentAggregate,
  { lastDttIsCorrect, lastNumerator, lastTaNum, lastTaDen }: TargetEntries,
): string | undefined {
  if (lastDttIsCorrect !== null) return yesOrNo(lastDttIsCorrect);
  if (lastNumerator !== null) return yesOrNo(lastNumerator === 1);
  if (lastTaDen) return yesOrNo(lastTaNum === lastTaDen);
  return yes + no > 0 ? yesOrNo(yes >= no) : undefined;
}

/**
 * A ratio is Yes only when complete: 5 of 5 is Yes, 4 of 5 is No.
 */
function lastStepResponse(entries: TargetEntries): string | undefined {
  if (entries.lastTaAnswer) return entries.lastTaAnswer;
  if (entries.lastTaDen) return yesOrNo(entries.lastTaNum === entries.lastTaDen);
  if (entries.lastTaStepIsCorrect !== null) return yesOrNo(entries.lastTaStepIsCorrect);
  return entries.taSumDen > 0 ? yesOrNo(entries.taSumNum === entries.taSumDen) : undefined;
}
