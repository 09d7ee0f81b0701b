// What a target shows of its entries in the session.
import { formatDurationMs } from '../../../shared/durations';
import {
  calculateTotalTrials,
  durationScore,
  type ObservationComponent,
  percentScore,
  rateScore,
} from '../../../shared/scores';
import type { SessionSummary, TargetListItem } from '../TargetListItem';
import { meetsMinimumTrials } from '../targetRules';

/**
 * Picked from the session summary, so that these fields keep its types.
 */
export type ComponentTotals = Pick<
  SessionSummary,
  'totalTrials' | 'correctTrials' | 'score' | 'lastResponse' | 'isMinimumTrialsMet'
>;

/** The newest component comes first. */
export function totalsFromComponents(
  target: TargetListItem,
  components: readonly ObservationComponent[],
): ComponentTotals {
  const totalTrials = calculateTotalTrials(target.formOfMeasureDetail, components);
  // Only an explicit true counts; an entry without a judgement is not correct.
  const correctTrials = components.filter(({ isCorrect }) => isCorrect === true).length;
  // What every measure starts from. The correct trials stay 0 here, and only the two `dtt` cases
  // put the counted number in.
  const totals = {
    totalTrials,
    correctTrials: 0,
    score: null,
    isMinimumTrialsMet: meetsMinimumTrials(target.minTrials, totalTrials),
  };
  switch (target.formOfMeasureDetail) {
    case 'dtt': {
      // Entries without a judgement are skipped. With undefined, false and true, newest first, the
      // last response is No although one trial is correct. Without any judged entry it stays
      // undefined.
      const newest = components.find(({ isCorrect }) => isCorrect !== undefined);
      const lastResponse = newest && (newest.isCorrect ? 'Yes' : 'No');
      return { ...totals, correctTrials, score: percentScore(correctTrials, totalTrials), lastResponse };
    }
    case 'dtt_prompting': {
      // Takes the newest entry that names a prompt level, which need not be the newest entry.
      const lastResponse = components.find(({ promptLevelName }) => promptLevelName)?.promptLevelName;
      return { ...totals, correctTrials, score: percentScore(correctTrials, totalTrials), lastResponse };
    }
    case 'duration_total':
    case 'duration_average':
      // With no entries `components[0]` is undefined, and so is the last response.
      return {
        ...totals,
        score: durationScore(components, target.formOfMeasureDetail),
        lastResponse: components[0] && formatDurationMs(components[0].durationMs),
      };
    case 'rate_observation_period':
      return { ...totals, score: rateScore(components, target.ratePeriod) };
    // Other measures keep a null score but still show their trials and whether the minimum is met.
    default:
      return totals;
  }
}

/** What a target shows when somebody stated that nothing happened. */
export function confirmedZeroSummary({ formOfMeasureDetail: detail, minTrials }: TargetListItem) {
  // These two show no score even for a confirmed zero; the others show 0. The minimum is judged
  // with 0 trials, while `hasObservations` is true because the statement itself counts as data.
  const hasNoScore = detail === 'count' || detail === 'rate_session_duration';
  return {
    totalTrials: 0,
    correctTrials: 0,
    score: hasNoScore ? null : 0,
    isMinimumTrialsMet: meetsMinimumTrials(minTrials, 0),
    hasObservations: true,
    confirmedZero: true,
  };
}
