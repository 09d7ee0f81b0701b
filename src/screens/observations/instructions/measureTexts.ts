// How the instructions word forms of measure and rates.
import { type OptionalRatePeriod, rateUnitLabel } from '../../../shared/targets/rates';

const MEASURE_LABELS = new Map([
  ['count', 'Count'],
  ['duration_average', 'Duration'],
  ['duration_total', 'Duration'],
  ['prompt', 'Prompt'],
  ['rate_observation_period', 'Rate'],
  ['rate_session_duration', 'Rate'],
  ['dtt', 'Percent Correct'],
  ['dtt_prompting', 'Percent Correct'],
  ['task_analysis', 'Task Analysis'],
]);

export const MISSING = '—';

export const measureTypeLabel = (detail: string): string => MEASURE_LABELS.get(detail) ?? detail;

export const rateWithUnit = (value: number, ratePeriod: OptionalRatePeriod): string =>
  ratePeriod ? `${value} ${rateUnitLabel(ratePeriod, 'lower')}` : MISSING;
