// How the instructions word rates and what is missing.
import { formatRateScore, type OptionalRatePeriod } from '../../../shared/targets/rates';

export const MISSING = '—';

export const rateWithUnit = (value: number, ratePeriod: OptionalRatePeriod): string =>
  ratePeriod ? formatRateScore(value, ratePeriod, 'lower') : MISSING;
