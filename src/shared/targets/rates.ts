// Rates of behaviour per minute or per hour, to two decimals.

export type RatePeriod = 'perMinute' | 'perHour';
export type OptionalRatePeriod = RatePeriod | null | undefined;

const MINUTES_PER_HOUR = 60;
const SECONDS_PER_MINUTE = 60;

/** Half a hundredth counts up, also where the sum before has left it a trace too small. */
export function roundToTwoDecimals(value: number): number {
  return Math.round(Number((value * 100).toPrecision(12))) / 100;
}

/** `minutes` must be above 0. */
export function computeRate(count: number, minutes: number, ratePeriod: OptionalRatePeriod): number {
  const perMinute = count / minutes;
  return roundToTwoDecimals(ratePeriod === 'perHour' ? perMinute * MINUTES_PER_HOUR : perMinute);
}

/** Null without a time that the count could be divided by. */
export function ratePerPeriod(count: number, seconds: number, ratePeriod: OptionalRatePeriod): number | null {
  return seconds > 0 ? computeRate(count, seconds / SECONDS_PER_MINUTE, ratePeriod) : null;
}

/** "2 Per Minute" */
export const formatRateScore = (
  rate: number,
  ratePeriod: OptionalRatePeriod,
  style?: 'title' | 'lower',
): string => `${rate} ${rateUnitLabel(ratePeriod, style)}`;

export function rateUnitLabel(ratePeriod: OptionalRatePeriod, style: 'title' | 'lower' = 'title'): string {
  const label = ratePeriod === 'perHour' ? 'Per Hour' : 'Per Minute';
  return style === 'lower' ? label.toLowerCase() : label;
}
