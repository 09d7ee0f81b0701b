// From the data points of a target to the numbers that clinicians see and that are stored: percentages, totals of
// trials, durations and rates. Every function depends on its arguments alone.

import type { TaStepAnswer } from '../../config/taskAnalysis';
import {
  countEvents,
  type EntryValues,
  hasPositiveDuration,
  percentScore,
} from '../../shared/measures/entries';
import { MEASURES } from '../../shared/measures/MEASURES';
import type { MeasureKind } from '../../shared/measures/Measure';
import type { OptionalRatePeriod } from '../../shared/targets/rates';
import { warnAbcTargetHasNoValue } from './abcMeasureRules';

export const isDurationDetail = (kind: MeasureKind): boolean => MEASURES[kind].entry === 'episode';

/** A rate over the whole session is recorded as a count. */
export const isCountDetail = (kind: MeasureKind): boolean => MEASURES[kind].entry === 'event';

/** One data point of a target. */
export interface ObservationComponent extends EntryValues {
  readonly id: string;
  /** The target's id. */
  readonly observationId: string;
  /** ISO-8601, UTC. */
  readonly timestamp: string;
  readonly sequence: number;
  readonly promptLevelName?: string;
  /** Entered after the session had ended. */
  readonly addedAfterSession?: boolean;
  /** An observation without entries, as older devices and other programs write them. */
  readonly isWholeObservation?: true;
}

export type TaStepResult = TaStepAnswer | 'prompted' | 'notAttempted';
export type TaTrialStatus = 'completed' | 'in-progress' | 'incomplete' | 'empty';

interface AnsweredStep {
  readonly result: TaStepResult;
}

interface StepTotals {
  readonly correct: number;
  /** Steps that count for the score. */
  readonly scored: number;
  readonly na: number;
}

export function countStepResults(steps: readonly AnsweredStep[]): StepTotals {
  const countOf = (...results: TaStepResult[]) =>
    steps.filter((step) => results.includes(step.result)).length;
  return {
    correct: countOf('independent'),
    scored: steps.length - countOf('notAttempted', 'na'),
    na: countOf('na'),
  };
}

export function summarizeTaTrials(
  trials: readonly { readonly status: TaTrialStatus; readonly steps: readonly AnsweredStep[] }[],
) {
  const completed = trials.filter((trial) => trial.status === 'completed');
  const totals = countStepResults(completed.flatMap((trial) => trial.steps));
  return { completedTrials: completed.length, ...totals, score: percentScore(totals.correct, totals.scored) };
}

/** A trial that was given up stays incomplete, whatever its steps say. */
export function taTrialStatusFromSteps(
  steps: readonly AnsweredStep[],
  currentStatus: TaTrialStatus,
): { status: TaTrialStatus; score?: number } {
  if (currentStatus === 'incomplete') return { status: 'incomplete' };
  if (steps.some((step) => step.result === 'notAttempted')) return { status: 'in-progress' };
  const { correct, scored } = countStepResults(steps);
  const score = percentScore(correct, scored);
  return score === null ? { status: 'completed' } : { status: 'completed', score };
}

export function calculateTotalTrials(kind: MeasureKind, components: readonly ObservationComponent[]): number {
  const { entry } = MEASURES[kind];
  switch (entry) {
    case 'event':
      return countEvents(components);
    case 'period':
      return components.filter(hasPositiveDuration).length;
    case 'trial':
    case 'promptedTrial':
    case 'steps':
    case 'episode':
      return components.length;
    case 'choices':
      warnAbcTargetHasNoValue('calculateTotalTrials');
      return 0;
  }
}

/** Percent, milliseconds or a rate, by the form of measure; null where there is none. */
export function calculateSummaryScore(
  kind: MeasureKind,
  components: readonly ObservationComponent[],
  ratePeriod?: OptionalRatePeriod,
): number | null {
  if (kind === 'abc_observation') warnAbcTargetHasNoValue('calculateSummaryScore');
  return MEASURES[kind].score(components, ratePeriod);
}
