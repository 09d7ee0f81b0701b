// From the data points of a target to the numbers that clinicians see and that are stored: percentages, totals of
// trials, durations and rates. Every function depends on its arguments alone.

import type { TaStepAnswer } from '../../config/taskAnalysis';
import type { MeasureKind } from '../../shared/measures/Measure';
import { computeRate, type OptionalRatePeriod } from '../../shared/targets/rates';
import {
  type AnyDurationType,
  averageDurationSeconds,
  isTotalDurationType,
} from '../../shared/time/durations';
import { warnAbcTargetHasNoValue } from './abcMeasureRules';

const MINUTE_MS = 60_000;

export const isDurationDetail = (detail: MeasureKind): boolean =>
  detail === 'duration_total' || detail === 'duration_average';

/** A rate over the whole session is recorded as a count. */
export const isCountDetail = (detail: MeasureKind): boolean =>
  detail === 'count' || detail === 'rate_session_duration';

/** One data point of a target. */
export interface ObservationComponent {
  readonly id: string;
  /** The target's id. */
  readonly observationId: string;
  /** ISO-8601, UTC. */
  readonly timestamp: string;
  readonly sequence: number;
  readonly isCorrect?: boolean;
  /** The count of a count or a rate entry. */
  readonly value?: number;
  /** The duration, or the observation period of a rate entry. */
  readonly durationMs?: number;
  readonly promptLevelId?: string;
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

export interface StepTotals {
  readonly correct: number;
  /** Steps that count for the score. */
  readonly scored: number;
  readonly na: number;
}

/** Null when nothing was scored. */
export function percentScore(correct: number, total: number): number | null {
  return total > 0 ? Math.round((correct / total) * 100) : null;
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
  const { correct, scored } = countStepResults(completed.flatMap((trial) => trial.steps));
  return { completedTrials: completed.length, correct, scored, score: percentScore(correct, scored) };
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

export function calculateTotalTrials(
  detail: MeasureKind,
  components: readonly ObservationComponent[],
): number {
  switch (detail) {
    case 'count':
    case 'rate_session_duration':
      return components.reduce((total, component) => total + (component.value ?? 0), 0);
    case 'rate_observation_period':
      return components.filter(hasPositiveDuration).length;
    case 'abc_observation':
      warnAbcTargetHasNoValue('calculateTotalTrials');
      return 0;
    default:
      return components.length;
  }
}

/** Percent, milliseconds or a rate, by the form of measure; null where there is none. */
export function calculateSummaryScore(
  detail: MeasureKind,
  components: readonly ObservationComponent[],
  ratePeriod?: OptionalRatePeriod,
): number | null {
  switch (detail) {
    case 'count':
    case 'rate_session_duration':
      return null;
    case 'rate_observation_period':
      return rateScore(components, ratePeriod);
    case 'duration_average':
    case 'duration_total':
      return durationScore(components, detail);
    case 'abc_observation':
      warnAbcTargetHasNoValue('calculateSummaryScore');
      return null;
    default:
      return percentScore(
        components.filter((component) => component.isCorrect === true).length,
        calculateTotalTrials(detail, components),
      );
  }
}

/** Whole seconds, in milliseconds. */
export function durationScore(
  components: readonly ObservationComponent[],
  durationType: AnyDurationType,
): number | null {
  if (components.length === 0) return null;
  const totalMs = components.reduce((total, component) => total + (component.durationMs ?? 0), 0);
  return averageDurationSeconds(totalMs / 1000, components.length, isTotalDurationType(durationType)) * 1000;
}

/** The mean rate of the observation periods that had a length. */
export function rateScore(
  components: readonly ObservationComponent[],
  ratePeriod: OptionalRatePeriod,
): number | null {
  if (components.length === 0) return null;
  const timed = components.filter(hasPositiveDuration);
  if (timed.length === 0) return 0;
  // Only the mean is rounded: lists, which read it from the database, show the same.
  const ratesPerMinute = timed.map(({ value = 0, durationMs = 0 }) => value / (durationMs / MINUTE_MS));
  const sum = ratesPerMinute.reduce((total, rate) => total + rate, 0);
  return computeRate(sum, timed.length, ratePeriod);
}

export function isPositiveCount(value: number | null | undefined): boolean {
  return (value ?? 0) > 0;
}

export function hasPositiveDuration(component: Pick<ObservationComponent, 'durationMs'>): boolean {
  return isPositiveCount(component.durationMs);
}
