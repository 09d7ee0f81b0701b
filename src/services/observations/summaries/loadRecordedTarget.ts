// Everything that a session holds for one target: its entries, and the summary that the list shows, to which data
// without entries add.
import { loadSessionObservationAggregates } from '../../../queries/observations/sessionObservationTotals';
import { type EntryKind, isTrial, percentScore } from '../../../shared/measures/entries';
import { measureOf } from '../../../shared/measures/MEASURES';
import type { ObservationComponent } from '../scores';
import type { SessionSummary, TargetListItem } from '../TargetListItem';
import { combineWithSummaryTotals, summaryRate } from './combineWithSummaryTotals';
import { loadTargetComponents } from './loadTargetComponents';
import { confirmedZeroSummary, totalsFromComponents } from './totalsFromComponents';

export interface RecordedTarget {
  /** The newest first. */
  readonly components: ObservationComponent[];
  readonly summary: SessionSummary;
}

/** Whether their totals are sums over entries and observations without entries. */
const ADDED_UP: Readonly<Record<EntryKind, boolean>> = {
  trial: true,
  promptedTrial: true,
  event: true,
  episode: true,
  steps: false,
  period: false,
  choices: false,
};

export async function loadRecordedTarget(sessionId: string, target: TargetListItem): Promise<RecordedTarget> {
  const [components, aggregates] = await Promise.all([
    loadTargetComponents(sessionId, target),
    loadSessionObservationAggregates(sessionId, undefined, { withExcluded: true }),
  ]);
  const aggregate = aggregates.get(target.id);
  const { entry } = measureOf(target);
  const ofComponents = totalsFromComponents(target, components);
  // An observation without entries stands among the components itself, and its numbers in the aggregate as well.
  const counted = ADDED_UP[entry]
    ? totalsFromComponents(
        target,
        components.filter(({ isWholeObservation }) => !isWholeObservation),
      )
    : ofComponents;
  const { total, correct } = combineWithSummaryTotals(
    entry,
    { total: counted.totalTrials, correct: counted.correctTrials },
    aggregate,
  );
  const isConfirmedZero = components.length === 0 && (aggregate?.confirmedZeroCnt ?? 0) > 0;
  if (isConfirmedZero) return { components, summary: confirmedZeroSummary(target) };
  // Of trials on a paper sheet only the score is stored.
  const hasObservations = total > 0 || (aggregate?.quantitySum ?? 0) > 0;
  return {
    components,
    summary: {
      ...ofComponents,
      totalTrials: total,
      correctTrials: correct,
      ...(isTrial(entry) && { score: percentScore(correct, total) }),
      ...(ofComponents.score === null &&
        entry === 'period' &&
        aggregate && { score: summaryRate(aggregate) }),
      // Data without entries tell no other answer than the list has found.
      lastResponse: ofComponents.lastResponse ?? (hasObservations ? target.lastResponse : undefined),
      hasObservations,
      confirmedZero: false,
    },
  };
}
