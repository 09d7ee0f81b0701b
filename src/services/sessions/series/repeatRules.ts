// The rule by which a session repeats, as the server takes it, and what the user reads about it. Days and times are local.
import { format, isValid } from 'date-fns';
import { formatDateKey, parseStoredDay } from '../../../shared/time/calendarDates';

export const WEEKDAY_SHORT_NAMES = ['Sun', 'Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat'] as const;

/** Times of a day, "HH:mm". */
interface TimesOfDay {
  readonly startTime: string;
  readonly endTime: string;
}

export interface RepeatRule {
  readonly pattern: 'weekly' | 'biweekly' | 'monthly';
  /** "yyyy-MM-dd" */
  readonly startDate: string;
  readonly endDate: string;
  /** Of a weekly or biweekly rule, Sunday first. */
  readonly days?: readonly (TimesOfDay & { readonly day: (typeof WEEKDAY_SHORT_NAMES)[number] })[];
  /** Of a monthly rule: the day of the month. */
  readonly monthlyDay?: number;
  readonly monthlyStartTime?: string;
  readonly monthlyEndTime?: string;
}

/** A session of the planned series that overlaps another one. */
export interface SeriesConflict {
  readonly patientBusy: boolean;
  readonly providerBusy: boolean;
  readonly date?: string;
  readonly startTime?: string;
  readonly endTime?: string;
  readonly requestedDate?: string;
  readonly requestedStartTime?: string;
  readonly requestedEndTime?: string;
}

export { formatDateKey as formatLocalDate };

export const formatLocalTime = (date: Date): string => format(date, 'HH:mm');

/** What is missing or wrong; empty for a rule that can be sent. */
export function validateRepeatRule(
  { pattern, startDate, endDate, days, monthlyDay }: RepeatRule,
  authorizationEndDate?: string | null,
): string[] {
  const messages: string[] = [];
  if (!endDate) messages.push('Select an end date.');
  else if (endDate < startDate) messages.push('End date must be on or after the start date.');
  else if (authorizationEndDate && endDate > authorizationEndDate) {
    messages.push('End date must be on or before the authorization end date.');
  }
  if (pattern === 'monthly') {
    if (!monthlyDay) messages.push('Select a day of the month.');
  } else if (!days?.length) {
    messages.push('Select at least one day of the week.');
  }
  return messages;
}

/** Follows a session whose date or times changed after its repeat was chosen. */
export function retimeRepeatRule(rule: RepeatRule, date: Date, start: Date, end: Date): RepeatRule {
  const startTime = formatLocalTime(start);
  const endTime = formatLocalTime(end);
  return {
    ...rule,
    startDate: formatDateKey(date),
    ...(rule.days && { days: rule.days.map((day) => ({ ...day, startTime, endTime })) }),
    ...(rule.monthlyStartTime !== undefined && { monthlyStartTime: startTime }),
    ...(rule.monthlyEndTime !== undefined && { monthlyEndTime: endTime }),
  };
}

export function conflictMessages(conflicts: readonly SeriesConflict[]): string[] {
  return conflicts.map((conflict) => {
    const date = conflict.requestedDate ?? conflict.date ?? '';
    const start = conflict.requestedStartTime ?? conflict.startTime ?? '';
    const end = conflict.requestedEndTime ?? conflict.endTime ?? '';
    const times = [start, end].map((time) => formatSeriesTime(time) || time).join('–');
    return `${formatSeriesDate(date) || date} ${times}: ${whoIsBusy(conflict)} already scheduled.`;
  });
}

function whoIsBusy({ patientBusy, providerBusy }: SeriesConflict): string {
  if (patientBusy && providerBusy) return 'client and provider are';
  return patientBusy ? 'client is' : 'provider is';
}

/** The day with which the text begins; empty when there is none to read. */
export function formatSeriesDate(text: string | null | undefined): string {
  const date = parseStoredDay(text ?? '');
  return isValid(date)
    ? date.toLocaleDateString(undefined, { day: 'numeric', month: 'short', year: 'numeric' })
    : '';
}

/** Of "HH:mm"; empty when there is none to read. */
export function formatSeriesTime(text: string | null | undefined): string {
  const [hours, minutes = 0] = text ? text.split(':').map(Number) : [];
  // On a day without a change of clocks: each time of day exists.
  const time = new Date(2000, 0, 1, hours ?? Number.NaN, minutes);
  return isValid(time) ? time.toLocaleTimeString(undefined, { hour: 'numeric', minute: '2-digit' }) : '';
}
