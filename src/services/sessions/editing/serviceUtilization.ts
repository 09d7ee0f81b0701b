// How much of a service's authorized hours is used, in the words of its card. Authorization dates are calendar days: the
// same everywhere, whatever the device's time zone.
import { format, isValid } from 'date-fns';
import { logger } from '../../../ground/logger/logger';
import { describeDateShape, normalizeIsoUtc } from '../../../shared/time/dates';
import { formatDuration } from '../../../shared/time/durations';

/**
 * The two numbers feed serviceUtilizationText, while the titles are finished texts for display.
 */
export interface ServiceUtilization {
  /** Seconds */
  readonly current: number;
  /** Seconds */
  readonly maximum: number;
  readonly leftTopTitle: string;
  readonly rightTitle: string;
  readonly leftBottomTitle: string;
}

export const INCLUDES_SCHEDULED_SESSIONS_TEXT = 'Includes scheduled sessions';

const SECONDS_PER_HOUR = 3600;
const SECONDS_PER_MINUTE = 60;
/**
 * A frequency that isn't listed here, HoursPerDay among them, is shown as "day".
 */
const PERIODS: Readonly<Record<string, string>> = {
  HoursPerWeek: 'week',
  HoursPerMonth: 'month',
  HoursPerAssignmentPeriod: 'assignment period',
};
/**
 * Its maximum of 0 makes serviceUtilizationText say that no hours are assigned.
 */
const NOTHING_AUTHORIZED: ServiceUtilization = {
  current: 0,
  maximum: 0,
  leftTopTitle: '0h / 0h per ...',
  rightTitle: '0h left',
  leftBottomTitle: '... - ...',
};

const log = logger.child('serviceUtilization');

export function buildServiceUtilization(
  hours: number | null | undefined,
  frequency: string | null | undefined,
  startDate: string | null | undefined,
  endDate: string | null | undefined,
  usedMinutes: number,
): ServiceUtilization {
  // Zero hours count as an answer and pass on; null or undefined hours, or an empty or missing
  // text, give the placeholder card.
  if (hours == null || !frequency || !startDate || !endDate) return NOTHING_AUTHORIZED;
  // Both amounts become whole seconds before they are compared: 2.5 hours are 9,000 and 150
  // minutes are 9,000 too, so that service is completed.
  const maximum = Math.round(hours * SECONDS_PER_HOUR);
  const current = Math.round(usedMinutes * SECONDS_PER_MINUTE);
  // Use beyond the maximum is completed as well, so the subtraction for the time left runs only
  // when something is left.
  const isCompleted = current >= maximum;
  const used = isCompleted ? '' : `${formatDuration(current, 'hours')} / `;
  return {
    current,
    maximum,
    leftTopTitle: `${used}${formatDuration(maximum, 'hours')} per ${PERIODS[frequency] ?? 'day'}`,
    rightTitle: isCompleted ? 'completed' : `${formatDuration(maximum - current, 'hours')} left`,
    leftBottomTitle: `${formatServiceDate(startDate)} - ${formatServiceDate(endDate)}`,
  };
}

/** The card in one line, for those who hear it. */
export function serviceUtilizationText(current: number, maximum: number): string {
  // Written as a negation so that NaN ends here too, before the division.
  if (!(maximum > 0)) return 'Service utilization: no hours assigned';
  // Rounded down, so 100% appears only once the hours are used up: 35,999 of 36,000 seconds give
  // 99%. There is no upper cap: 12 hours used of 10 give 120%.
  const percent = Math.floor((100 * current) / maximum);
  const share = percent === 0 && current > 0 ? 'less than 1%' : `${percent}%`;
  return `Service utilization: ${share} used`;
}

/** "1h 30m" never breaks between its parts. */
export const keepDurationUnitsTogether = (text: string): string =>
  text.replace(/(\d[hm]) (?=\d+[ms])/g, '$1\u00a0');

/** Local midnight of the stored UTC day. */
export function utcDateToLocalDate(text: string): Date {
  // The UTC parts of the stored instant are reused as local parts, because format prints local
  // time. Formatting the instant itself would show 2025-03-03T02:00:00Z as March 2nd on a device
  // five hours behind UTC.
  const stored = new Date(normalizeIsoUtc(text));
  return new Date(stored.getUTCFullYear(), stored.getUTCMonth(), stored.getUTCDate());
}

export const formatNamedCalendarDay = (text: string, pattern: string): string =>
  formatDay(text, pattern, 'formatNamedCalendarDay: unparseable date string');

const formatServiceDate = (text: string): string => formatDay(text, 'MMMM do, yyyy', 'formatServiceDate');

/**
 * Both day formatters end here and differ in pattern and log text. A text that can't be parsed is
 * shown unchanged, and the log gets a description of its shape instead of the text.
 */
function formatDay(text: string, pattern: string, warning: string): string {
  const day = utcDateToLocalDate(text);
  // An unreadable text carries NaN through to the local date. It must be caught here, since format
  // throws on an invalid date.
  if (isValid(day)) return format(day, pattern);
  log.note(warning, { dateShape: describeDateShape(text) });
  return text;
}
