// How the instructions word rates and what is missing.
import { type OptionalRatePeriod, rateUnitLabel } from '../../../shared/targets/rates';

export const MISSING = '—';

export const rateWithUnit = (value: number, ratePeriod: OptionalRatePeriod): string =>
  ratePeriod ? `${value} ${rateUnitLabel(ratePeriod, 'lower')}` : MISSING;
