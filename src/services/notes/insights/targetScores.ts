// The score of a target in one session, from the totals of what was collected, as a number and as it is shown.
import {
  type ComponentAggregate,
  combineWithSummaryTotals,
  hasTaskAnalysisTrials,
  type ObservationAggregate,
  summaryRate,
  taTrialTotals,
} from '../../../queries/observations/sessionObservationTotals';
import {
  EMPTY_TA_TOTALS,
  type SessionTrialTotals,
  type TaTotals,
} from '../../../queries/observations/taskAnalysisTrials';
import { percentScore } from '../../../shared/measures/entries';
import { FORMS } from '../../../shared/measures/MEASURES';
import { formatRateScore, ratePerPeriod } from '../../../shared/targets/rates';
import { averageDurationSeconds, formatDuration, isTotalDurationType } from '../../../shared/time/durations';
import type { InsightTarget } from './InsightTarget';

export interface CollectedTotals {
  readonly aggregate: ObservationAggregate;
  readonly components: Pick<ComponentAggregate, 'yes' | 'scoreCorrect' | 'total' | 'quantitySum'>;
  readonly stepCount: number;
  /** Trials of a task analysis that were stored with an answer for each step. */
  readonly completedTrials?: TaTotals;
  readonly trialTotals?: SessionTrialTotals;
}

export interface TargetScore {
  /** Null when nothing was scored. */
  readonly score: number | null;
  readonly text: string;
  /** To compare with the target's minimum of trials. */
  readonly trialCount: number;
}

const percentResult = (score: number | null, trialCount: number): TargetScore => ({
  score,
  text: score === null ? '' : `${score}%`,
  trialCount,
});

const plainResult = (score: number, trialCount: number): TargetScore => ({
  score,
  text: String(score),
  trialCount,
});

export function skillTargetScore(target: InsightTarget, totals: CollectedTotals): TargetScore {
  const { aggregate, components } = totals;
  switch (FORMS[target.formOfMeasure].unit) {
    case 'percent':
      // A number without trials, as from a paper sheet, isn't known to be a percentage. It is no 0% either.
      if (components.total === 0 && aggregate.ratioSumDen === 0 && aggregate.quantitySum > 0) {
        return percentResult(null, aggregate.total);
      }
      return target.formOfMeasure === 'taskAnalysis' ? taskAnalysisScore(totals) : trialScore(totals);
    case 'count':
      return plainResult(components.total + aggregate.countSum, aggregate.total);
    case 'duration': {
      // Of all timings, also those that are observations of their own: as the list tells it.
      const seconds = averageDurationSeconds(
        components.quantitySum + aggregate.parentOnlyDurationSum,
        components.total + aggregate.parentOnlyDurations,
        isTotalDurationType(target.formOfMeasureDetail),
      );
      return {
        score: seconds,
        text: formatDuration(seconds),
        trialCount: components.total || aggregate.total,
      };
    }
    case 'rate':
      return rateResult(target, aggregate);
    case null:
      return plainResult(aggregate.total, aggregate.total);
  }
}

/** As shown: events in whole numbers. */
export function behaviorScore(target: InsightTarget, totals: CollectedTotals): string {
  const { score, text } = skillTargetScore(target, totals);
  return text === String(score) ? String(Math.round(Number(score))) : text;
}

/** Prompting may have begun in the middle of the session: trials with and without prompts count together. */
function trialScore({ aggregate, components }: CollectedTotals): TargetScore {
  if (components.total > 0) {
    const { total, correct } = combineWithSummaryTotals(components, aggregate);
    return percentResult(percentScore(correct, total), total);
  }
  const trials = aggregate.ratioSumDen || aggregate.total;
  return percentResult(percentScore(aggregate.ratioSumNum, trials) ?? 0, trials);
}

function taskAnalysisScore(totals: CollectedTotals): TargetScore {
  const { aggregate, stepCount, completedTrials = EMPTY_TA_TOTALS, trialTotals } = totals;
  if (hasTaskAnalysisTrials(aggregate)) {
    const { correct, scored, trials } = taTrialTotals(aggregate, stepCount, completedTrials);
    return percentResult(percentScore(correct, scored), trials);
  }
  if (!trialTotals || (!trialTotals.v2 && trialTotals.total === 0)) return percentResult(0, aggregate.total);
  const { correct, total, trialCount, v2 } = trialTotals;
  // Older rows score a step each.
  const olderTrials = stepCount > 0 ? Math.round(total / stepCount) : aggregate.total;
  return percentResult(percentScore(correct, total), v2 ? trialCount : olderTrials);
}

function rateResult(
  { ratePeriod, formOfMeasureDetail }: InsightTarget,
  aggregate: ObservationAggregate,
): TargetScore {
  const { numeratorSum: seconds, denominatorSum: events, total, quantitySum } = aggregate;
  // Of periods on a paper sheet only the rate is stored.
  if (formOfMeasureDetail === 'rate_observation_period' && !seconds && !events && quantitySum > 0) {
    const rate = summaryRate(aggregate);
    return { score: rate, text: formatRateScore(rate, ratePeriod), trialCount: total };
  }
  const score = ratePerPeriod(events, seconds, ratePeriod);
  if (score === null) return plainResult(events, total);
  return { score, text: formatRateScore(score, ratePeriod), trialCount: total };
}
