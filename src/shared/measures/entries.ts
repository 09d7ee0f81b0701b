// What the entries of a target say, and the sums over them that several measures share.
import { type OptionalRatePeriod, ratePerPeriod } from '../targets/rates';
import { type AnyDurationType, averageDurationSeconds, isTotalDurationType } from '../time/durations';

/**
 * What one entry is: a trial, maybe at a prompt level; a trial that answers steps; an event; a timed episode; a period with
 * the events in it; or chosen options.
 */
export type EntryKind = 'trial' | 'promptedTrial' | 'steps' | 'event' | 'episode' | 'period' | 'choices';

const ARE_TRIALS: Readonly<Record<EntryKind, boolean>> = {
  trial: true,
  promptedTrial: true,
  steps: false,
  event: false,
  episode: false,
  period: false,
  choices: false,
};

/** Each is right or wrong as a whole; the share of the right ones is the score. */
export const isTrial = (entry: EntryKind): boolean => ARE_TRIALS[entry];

/** Where an entry begins: with a press on the target's row, with a stopwatch on it, or on the target's own screen. */
export const BEGINNINGS: Readonly<Record<EntryKind, 'row' | 'stopwatch' | 'screen'>> = {
  event: 'row',
  trial: 'row',
  episode: 'stopwatch',
  period: 'stopwatch',
  promptedTrial: 'screen',
  steps: 'screen',
  choices: 'screen',
};

export interface EntryValues {
  readonly isCorrect?: boolean;
  /** How many events; an entry that another program wrote may stand for several. */
  readonly value?: number;
  /** The length of an episode, or of an observation period. */
  readonly durationMs?: number;
  readonly promptLevelId?: string;
}

export interface TrialTotals {
  readonly correct: number;
  readonly total: number;
}

/** Columns of an observation or of one of its entries. */
export type StoredValues = Record<string, string | number | boolean | null | undefined>;

/** The numbers of an observation that has no entries. */
export interface StoredSum {
  readonly numerator: number | null;
  readonly denominator: number | null;
  readonly quantity: number | null;
}

export const noValues = (): StoredValues => ({});

export const wholeSecondsOf = ({ durationMs = 0 }: EntryValues): number => Math.floor(durationMs / 1_000);

export const entriesOf = (
  count: number | null,
  valuesOf: (index: number) => EntryValues = () => ({}),
): EntryValues[] => Array.from({ length: Math.round(count ?? 0) }, (_, index) => valuesOf(index));

export const countEvents = (entries: readonly EntryValues[]): number =>
  entries.reduce((total, { value = 0 }) => total + value, 0);

/** Null when nothing was scored. */
export function percentScore(correct: number, total: number): number | null {
  return total > 0 ? Math.round((correct / total) * 100) : null;
}

export const percentCorrect = (entries: readonly EntryValues[]): number | null =>
  percentScore(entries.filter(({ isCorrect }) => isCorrect === true).length, entries.length);

/** Whole seconds, in milliseconds. */
export function durationScore(entries: readonly EntryValues[], durationType: AnyDurationType): number | null {
  if (entries.length === 0) return null;
  const totalMs = entries.reduce((total, { durationMs = 0 }) => total + durationMs, 0);
  return averageDurationSeconds(totalMs / 1000, entries.length, isTotalDurationType(durationType)) * 1000;
}

/** The mean rate of the observation periods that had a length. */
export function rateScore(entries: readonly EntryValues[], ratePeriod: OptionalRatePeriod): number | null {
  if (entries.length === 0) return null;
  const timed = entries.filter(hasPositiveDuration);
  const perSecond = timed.map(({ value = 0, durationMs = 0 }) => value / (durationMs / 1_000));
  return meanRate(
    perSecond.reduce((sum, rate) => sum + rate, 0),
    timed.length,
    ratePeriod,
  );
}

/** From the sum of the rates per second, so that only the mean is rounded. */
export const meanRate = (perSecond: number, periods: number, ratePeriod: OptionalRatePeriod): number =>
  ratePerPeriod(perSecond, periods, ratePeriod) ?? 0;

export function isPositiveCount(value: number | null | undefined): boolean {
  return (value ?? 0) > 0;
}

export function hasPositiveDuration({ durationMs }: EntryValues): boolean {
  return isPositiveCount(durationMs);
}
