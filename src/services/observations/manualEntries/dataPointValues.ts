// What a data point of each form of measure holds, whether that is enough to store it, and the numbers that sum it up.

import type { RowFields } from '../../../queries/queuedWrites';
import { countEvents } from '../../../shared/measures/entries';
import { measureOf } from '../../../shared/measures/MEASURES';
import { ratePerPeriod } from '../../../shared/targets/rates';
import { averageDurationSeconds, isTotalDurationType } from '../../../shared/time/durations';
import { NO_VALUES } from '../persistence/summaryObservation';
import { type ObservationComponent, summarizeTaTrials } from '../scores';
import type { TargetListItem } from '../TargetListItem';
import type { TaskAnalysisTrial } from '../TaskAnalysisTrial';
import { isAnswered } from '../taskAnalysisSteps';

export interface DataPointValues {
  /** Trials, episodes, or the one period of a rate. */
  readonly entries: readonly ObservationComponent[];
  /** Of a task analysis. */
  readonly trials: readonly TaskAnalysisTrial[];
  /** A count, or the percentage of discrete trials that aren't known one by one. */
  readonly total: number | null;
}

export const EMPTY_DATA_POINT: DataPointValues = { entries: [], trials: [], total: null };

/** Where another client stored only how many discrete trials were correct, they are listed to be corrected. */
export function editableValues(
  target: Pick<TargetListItem, 'id' | 'formOfMeasureDetail'>,
  stored: DataPointValues & { readonly numerator: number | null; readonly denominator: number | null },
): DataPointValues {
  if (measureOf(target).entry !== 'trial' || stored.entries.length > 0 || !stored.denominator) return stored;
  const correct = stored.numerator ?? 0;
  const entries = Array.from({ length: stored.denominator }, (_, index) => ({
    id: String(index),
    observationId: target.id,
    timestamp: '',
    sequence: index + 1,
    isCorrect: index < correct,
  }));
  return { ...stored, entries, total: null };
}

/** Whether both say the same of what happened; which rows hold it and when these were written doesn't matter. */
export const isSameData = (one: DataPointValues, other: DataPointValues): boolean =>
  one === other || JSON.stringify(contentOf(one)) === JSON.stringify(contentOf(other));

const contentOf = ({ entries, trials, total }: DataPointValues) => [
  entries.map(({ isCorrect, promptLevelId, value, durationMs }) => [
    isCorrect,
    promptLevelId,
    value,
    durationMs,
  ]),
  trials.map(({ steps }) =>
    steps.map(({ goalTargetId, result, promptLevelId }) => [goalTargetId, result, promptLevelId]),
  ),
  total,
];

type Measured = Pick<TargetListItem, 'formOfMeasureDetail' | 'ratePeriod'>;

export function isCompleteDataPoint(target: Measured, values: DataPointValues): boolean {
  const { entries, trials, total } = values;
  const isEvery = (test: (entry: ObservationComponent) => boolean) =>
    entries.length > 0 && entries.every(test);
  switch (measureOf(target).entry) {
    case 'trial':
      return entries.length === 0 ? total !== null : isEvery(({ isCorrect }) => isCorrect !== undefined);
    case 'promptedTrial':
      return isEvery(({ promptLevelId }) => Boolean(promptLevelId));
    case 'steps':
      return trials.length > 0 && trials.every(({ steps }) => steps.length > 0 && steps.every(isAnswered));
    case 'episode':
      return isEvery(isTimed);
    case 'period':
      // A zero is what is said, not what is left out: it is the best score of what should become rarer.
      return isEvery((entry) => entry.value !== undefined && isTimed(entry));
    case 'event':
    case 'choices':
      return total !== null;
  }
}

const isTimed = ({ durationMs = 0 }: ObservationComponent): boolean => durationMs >= 1_000;

export function summaryOfDataPoint(target: Measured, values: DataPointValues): RowFields {
  return { ...NO_VALUES, ...valuesByMeasure(target, values) };
}

function valuesByMeasure(target: Measured, { entries, trials, total }: DataPointValues): RowFields {
  const seconds = entries.reduce((sum, { durationMs = 0 }) => sum + Math.floor(durationMs / 1_000), 0);
  switch (measureOf(target).entry) {
    case 'trial':
    case 'promptedTrial':
      return entries.length > 0
        ? ratio(entries.filter(({ isCorrect }) => isCorrect).length, entries.length)
        : { msemr_valuetypequantityvalue: total };
    case 'steps': {
      const { correct, scored } = summarizeTaTrials(trials);
      return ratio(correct, scored);
    }
    case 'episode':
      return {
        msemr_valuetypequantityvalue: averageDurationSeconds(
          seconds,
          entries.length,
          isTotalDurationType(target.formOfMeasureDetail),
        ),
        msemr_valuerationumeratorvalue: entries.length,
      };
    case 'period': {
      const count = countEvents(entries);
      return {
        ...ratio(seconds, count),
        msemr_valuetypequantityvalue: ratePerPeriod(count, seconds, target.ratePeriod) ?? 0,
        msemr_valueboolean: false,
      };
    }
    case 'event':
    case 'choices':
      return { msemr_valuetypequantityvalue: total };
  }
}

const ratio = (numerator: number, denominator: number): RowFields => ({
  msemr_valuerationumeratorvalue: numerator,
  msemr_valueratiodenominatorvalue: denominator,
});
