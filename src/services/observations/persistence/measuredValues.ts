// How a data point of each measure is stored: the values of the entry itself, and those of the observation that sums up
// the target's entries in the session.
import { DTT_NO_ID, DTT_YES_ID, OBSERVATION_CODE_IDS } from '../../../config/clinicalIds';
import type { RowFields } from '../../../queries/queuedWrites';
import type { OptionalRatePeriod } from '../../../shared/targets/rates';
import { toDurationMeasureDetail } from '../../../shared/time/durations';
import { isAbcObservationMeasure } from '../abcMeasureRules';
import type { ObservationComponent } from '../scores';
import type { TargetListItem } from '../TargetListItem';

export type MeasuredTarget = Pick<
  TargetListItem,
  'id' | 'formOfMeasureDetail' | 'durationType' | 'ratePeriod' | 'observationCategoryId'
>;

export interface TrialTotals {
  readonly correct: number;
  readonly total: number;
}

/** What an entry says of what happened. */
export type EntryValues = Pick<ObservationComponent, 'isCorrect' | 'value' | 'durationMs' | 'promptLevelId'>;

export type SummaryStatus = 'preliminary' | 'final';

/** Null when nothing can be stored for the target: it has no measured value, or its duration type is missing. */
export function summaryCodeOf(target: Omit<MeasuredTarget, 'id'>): string | null {
  switch (target.formOfMeasureDetail) {
    case 'count':
      return OBSERVATION_CODE_IDS.Count;
    case 'dtt':
      return OBSERVATION_CODE_IDS.DTTGoal;
    case 'dtt_prompting':
      return OBSERVATION_CODE_IDS.Prompt;
    case 'task_analysis':
      return OBSERVATION_CODE_IDS.TaskAnalysis;
    case 'duration_total':
    case 'duration_average':
      return durationCodeOf(target.durationType);
    case 'rate_observation_period':
    case 'rate_session_duration':
      return rateObservationCode(target.ratePeriod);
    default:
      return null;
  }
}

export function rateObservationCode(ratePeriod: OptionalRatePeriod): string {
  return ratePeriod === 'perHour' ? OBSERVATION_CODE_IDS.RatePerHour : OBSERVATION_CODE_IDS.RatePerMinute;
}

/** Trials are final once there are enough of them: the end of the session tells. */
export function firstSummaryStatus({ formOfMeasureDetail: detail }: MeasuredTarget): SummaryStatus {
  return ['dtt', 'dtt_prompting', 'task_analysis'].includes(detail) ? 'preliminary' : 'final';
}

/** Tells a rate over the whole session from one over periods of observation. */
export function isOverSessionValue({ formOfMeasureDetail: detail }: MeasuredTarget): boolean | null {
  if (detail === 'rate_session_duration') return true;
  return detail === 'rate_observation_period' ? false : null;
}

/** Durations and task analyses have no values before the end of the session or of a trial. */
export function summaryValuesOf(
  target: MeasuredTarget,
  entry: ObservationComponent,
  { correct, total }: TrialTotals,
): RowFields {
  switch (target.formOfMeasureDetail) {
    case 'dtt':
    case 'dtt_prompting':
      return { msemr_valuerationumeratorvalue: correct, msemr_valueratiodenominatorvalue: total };
    case 'count':
      return { msemr_valuetypequantityvalue: total };
    case 'rate_observation_period':
      return { msemr_valuerationumeratorvalue: wholeSecondsOf(entry), ...rateValues(target, total) };
    case 'rate_session_duration':
      return rateValues(target, total);
    default:
      return {};
  }
}

/** Of a count the entry alone says that it happened. */
export function entryValuesOf(target: MeasuredTarget, entry: EntryValues): RowFields {
  switch (target.formOfMeasureDetail) {
    case 'dtt':
      return { msemr_obscomponentcode_id: entry.isCorrect ? DTT_YES_ID : DTT_NO_ID };
    case 'dtt_prompting':
      return {
        kvt_componentresponse_id: entry.promptLevelId || null,
        msemr_valuequantityvalue: entry.isCorrect ? 1 : 0,
      };
    case 'duration_total':
    case 'duration_average':
      return { msemr_valuequantityvalue: wholeSecondsOf(entry) };
    case 'rate_observation_period':
      return {
        msemr_valuerationumerator: wholeSecondsOf(entry),
        msemr_valuequantityvalue: entry.value ?? 0,
      };
    default:
      return {};
  }
}

/** As `entryValuesOf`, for a data point that is an observation of its own. */
export function observationValuesOf(target: MeasuredTarget, entry: ObservationComponent): RowFields {
  const correct = entry.isCorrect ? 1 : 0;
  switch (target.formOfMeasureDetail) {
    case 'dtt':
      return { msemr_valuerationumeratorvalue: correct };
    case 'dtt_prompting':
      return {
        msemr_valuecodeableconcept_id: entry.promptLevelId || null,
        msemr_valuerationumeratorvalue: correct,
      };
    case 'duration_total':
    case 'duration_average':
      return {
        msemr_valuetypequantityvalue: wholeSecondsOf(entry),
        kvtemr_valueinteger: wholeSecondsOf(entry),
      };
    default:
      return {};
  }
}

/** A target that takes measured values at all. */
export const isMeasured = (target: MeasuredTarget): boolean =>
  !isAbcObservationMeasure(target.formOfMeasureDetail);

function durationCodeOf(durationType: TargetListItem['durationType']): string | null {
  const detail = toDurationMeasureDetail(durationType);
  if (detail === null) return null;
  return detail === 'duration_total'
    ? OBSERVATION_CODE_IDS.TotalDuration
    : OBSERVATION_CODE_IDS.AverageDuration;
}

const rateValues = (target: MeasuredTarget, total: number): RowFields => ({
  msemr_valueratiodenominatorvalue: total,
  msemr_valuetypequantityvalue: total,
  msemr_valueboolean: isOverSessionValue(target),
});

const wholeSecondsOf = ({ durationMs = 0 }: EntryValues): number => Math.floor(durationMs / 1_000);
