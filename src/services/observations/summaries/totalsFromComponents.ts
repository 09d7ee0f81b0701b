// What a target shows of its entries in the session.

import { type EntryKind, isTrial } from '../../../shared/measures/entries';
import { MEASURES } from '../../../shared/measures/MEASURES';
import { formatDurationMs } from '../../../shared/time/durations';
import {
  calculateSummaryScore,
  calculateTotalTrials,
  isCountDetail,
  type ObservationComponent,
} from '../scores';
import type { SessionSummary, TargetListItem } from '../TargetListItem';
import { meetsMinimumTrials } from '../targetRules';

export type ComponentTotals = Pick<
  SessionSummary,
  'totalTrials' | 'correctTrials' | 'score' | 'lastResponse' | 'isMinimumTrialsMet'
>;

/** The newest component comes first. */
export function totalsFromComponents(
  target: TargetListItem,
  components: readonly ObservationComponent[],
): ComponentTotals {
  // The detail of the measure drives everything here: it selects how trials are counted and
  // scored, and through MEASURES which kind of entry the last response is read from.
  const { formOfMeasureDetail: detail, minTrials, ratePeriod } = target;
  const totalTrials = calculateTotalTrials(detail, components);
  const { entry } = MEASURES[detail];
  const lastResponse = lastResponseOf(entry, components);
  // Correct answers are counted only for trial entries and are 0 for others. In lastResponse null
  // leaves the key out, while undefined sets it and so clears an earlier value when merged by
  // spreading.
  return {
    totalTrials,
    correctTrials: isTrial(entry) ? components.filter(({ isCorrect }) => isCorrect === true).length : 0,
    score: calculateSummaryScore(detail, components, ratePeriod),
    isMinimumTrialsMet: meetsMinimumTrials(minTrials, totalTrials),
    // Of other measures the row keeps what it shows.
    ...(lastResponse !== null && { lastResponse }),
  };
}

/** What a target shows when somebody stated that nothing happened. */
export function confirmedZeroSummary({ formOfMeasureDetail: detail, minTrials }: TargetListItem) {
  // The minimum is met here only if the target has none or it is 0. Counts get a null score, other
  // measures 0.
  return {
    totalTrials: 0,
    correctTrials: 0,
    score: isCountDetail(detail) ? null : 0,
    isMinimumTrialsMet: meetsMinimumTrials(minTrials, 0),
    hasObservations: true,
    confirmedZero: true,
  };
}

/** Null for a measure without answers. */
function lastResponseOf(
  entry: EntryKind,
  components: readonly ObservationComponent[],
): string | undefined | null {
  switch (entry) {
    case 'trial': {
      // Compares with undefined, as a test for truth would skip a wrong answer and report an older
      // right one.
      const newest = components.find(({ isCorrect }) => isCorrect !== undefined);
      return newest && (newest.isCorrect ? 'Yes' : 'No');
    }
    case 'promptedTrial':
      // Skips newer components without a prompt level name, so the response can come from an older
      // one.
      return components.find(({ promptLevelName }) => promptLevelName)?.promptLevelName;
    case 'episode':
      // Looks at the newest component alone; without components this is undefined, not null.
      return components[0] && formatDurationMs(components[0].durationMs);
    case 'steps':
    case 'event':
    case 'period':
    case 'choices':
      return null;
  }
}
