// How the instructions word rates and what is missing.
import { formatRate, type OptionalRatePeriod } from '../../../shared/targets/rates';

export const MISSING = '—';

export const rateWithUnit = (value: number, ratePeriod: OptionalRatePeriod): string =>
  ratePeriod ? formatRate(value, ratePeriod, 'lower') : MISSING;
