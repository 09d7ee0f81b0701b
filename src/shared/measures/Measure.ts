// A measure is a way in which the data of a target are recorded. Everything that differs from one to the next is said in its
// own file and listed in `MEASURES`: code elsewhere asks the measure, or decides by a kind that the compiler checks.

import type { ObservationCodeId } from '../../config/clinicalIds';
import type { OptionalRatePeriod } from '../targets/rates';
import type { DurationType } from '../time/durations';
import type { EntryKind, EntryValues, StoredSum, StoredValues, TrialTotals } from './entries';
import type { MeasureFieldVisibility, NeededField } from './targetFields';

/** What one target's data points hold. */
export type MeasureKind =
  | 'dtt'
  | 'dtt_prompting'
  | 'task_analysis'
  | 'count'
  | 'duration_total'
  | 'duration_average'
  | 'rate_session_duration'
  | 'rate_observation_period'
  | 'abc_observation';

/** Kinds of one form share their screens and their history. */
export type MeasureForm = 'dtt' | 'prompt' | 'taskAnalysis' | 'count' | 'duration' | 'rate' | 'abc';

/** Those whose data have a value: they are a target's data points, and the entries of its history. */
export type RecordedForm = Exclude<MeasureForm, 'abc'>;

/** What a figure of a measure tells: how many of all, how many, how long, or how often in a minute or an hour. */
export type MeasureUnit = 'percent' | 'count' | 'duration' | 'rate';

/** What a target's configuration says beside the code of its form of measure. */
export interface MeasureSettings {
  /** Prompt fading is configured. */
  readonly isPrompting?: boolean;
  readonly durationType?: DurationType | null;
  /** A rate over the whole session, not over periods of observation. */
  readonly isRateSessionDuration?: boolean;
  readonly ratePeriod?: OptionalRatePeriod;
}

/** What is configured of a behavior's objective, beside who works on it. */
export type ObjectiveSetting =
  | 'consecutiveWeeks'
  | 'maximumCount'
  | 'durationType'
  | 'maximumDuration'
  | 'ratePeriod'
  | 'observationPeriod'
  | 'maximumRate'
  | 'isSessionDuration';

/** An objective of a behavior that is measured so. */
export interface ObjectiveOfForm {
  /** Of a new one. */
  readonly name: string;
  /** The concept of its form of measure. */
  readonly conceptId: string;
  /** In the order in which they are written. */
  readonly settings: readonly ObjectiveSetting[];
}

/** What all kinds of one form have in common. */
export interface FormOfMeasure {
  readonly form: MeasureForm;
  readonly label: string;
  /** Null for a measure without a value. */
  readonly unit: MeasureUnit | null;
  /** The codes under which it is stored of a target; the first one is that of objectives. */
  readonly storedCodes: readonly string[];
  /** Null when only skills are measured so. */
  readonly objective: ObjectiveOfForm | null;
  /** What the screens of a skill target show. Null when only behaviors are measured so. */
  readonly targetFields: MeasureFieldVisibility | null;
  /** What a skill target needs before data can be taken, in the order in which it is asked for. */
  neededFields(durationType: number | null | undefined): NeededField[];
}

export interface Measure extends FormOfMeasure {
  /** Which of the kinds that share a stored code a target has. */
  isMeantBy(settings: MeasureSettings): boolean;
  /** The codes of observations that hold its data. */
  readonly observationCodes: readonly ObservationCodeId[];
  /** The code of a new observation. Null when none can be stored: a setting is missing, or it holds no value. */
  summaryCode(settings: MeasureSettings): ObservationCodeId | null;

  readonly entry: EntryKind;
  /** The number of entries is held against the target's minimum of trials. */
  readonly hasMinimumTrials: boolean;
  /** Trials are final once there are enough of them: the end of the session tells. */
  readonly firstStatus: SummaryStatus;
  /** Tells a rate over the whole session from one over periods of observation. */
  readonly isOverSession: boolean | null;
  /** Percent, milliseconds or a rate; null where the number of entries says it all. */
  score(entries: readonly EntryValues[], ratePeriod: OptionalRatePeriod): number | null;
  /** The next score follows from all entries, not from the rounded score before it. */
  readonly isAverageScore: boolean;

  /** How an entry is stored. */
  entryValues(entry: EntryValues): StoredValues;
  /** As `entryValues`, for a data point that is an observation of its own. */
  observationValues(entry: EntryValues): StoredValues;
  /** What the session's observation holds once the entry has joined it; the end of the session scores the rest. */
  summaryValues(entry: EntryValues, totals: TrialTotals): StoredValues;
  /** What it holds when nothing happened. Null while a setting is missing. */
  zeroValues(times: ObservedTimes): StoredValues | null;
  /** The entries that an observation without any stands for. */
  entriesOfSum(sum: StoredSum): EntryValues[];
}

export type SummaryStatus = 'preliminary' | 'final';

/** How long a target was observed, in seconds. */
export interface ObservedTimes {
  readonly session: number;
  /** Of one observation period. */
  readonly period: number | null | undefined;
}
