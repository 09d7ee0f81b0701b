// Some data of a session stand only in summaries without entries: those of older devices and of other programs.
import type { ObservationAggregate } from '../../../queries/observations/sessionObservationTotals';
import type { TrialTotals } from '../../../shared/measures/entries';
import type { MeasureKind } from '../../../shared/measures/Measure';
import { roundToTwoDecimals } from '../../../shared/targets/rates';

export function combineWithSummaryTotals(
  detail: MeasureKind,
  { total, correct }: TrialTotals,
  aggregate: ObservationAggregate | undefined,
): TrialTotals {
  if (!aggregate) return { total, correct };
  switch (detail) {
    case 'dtt':
    case 'dtt_prompting':
      return { total: total + aggregate.parentOnlyRatioDen, correct: correct + aggregate.parentOnlyRatioNum };
    case 'count':
    case 'rate_session_duration':
      return { total: total + aggregate.countSum, correct };
    case 'duration_total':
    case 'duration_average':
      return { total: total + aggregate.parentOnlyDurations, correct };
    default:
      return { total: Math.max(total, aggregate.total), correct };
  }
}

/** Without entries the rate itself is all that is stored of observation periods. */
export const summaryRate = ({ quantitySum, total }: ObservationAggregate): number =>
  total > 0 ? roundToTwoDecimals(quantitySum / total) : 0;
