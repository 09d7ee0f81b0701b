// Some data of a session stand only in summaries without entries: those of older devices and of other programs.
import type { ObservationAggregate } from '../../../queries/observations/sessionObservationTotals';
import type { EntryKind, TrialTotals } from '../../../shared/measures/entries';
import { roundToTwoDecimals } from '../../../shared/targets/rates';

export function combineWithSummaryTotals(
  entry: EntryKind,
  { total, correct }: TrialTotals,
  aggregate: ObservationAggregate | undefined,
): TrialTotals {
  if (!aggregate) return { total, correct };
  switch (entry) {
    case 'trial':
    case 'promptedTrial':
      return { total: total + aggregate.parentOnlyRatioDen, correct: correct + aggregate.parentOnlyRatioNum };
    case 'event':
      return { total: total + aggregate.countSum, correct };
    case 'episode':
      return { total: total + aggregate.parentOnlyDurations, correct };
    case 'steps':
    case 'period':
    case 'choices':
      return { total: Math.max(total, aggregate.total), correct };
  }
}

/** Without entries the rate itself is all that is stored of observation periods. */
export const summaryRate = ({ quantitySum, total }: ObservationAggregate): number =>
  total > 0 ? roundToTwoDecimals(quantitySum / total) : 0;
