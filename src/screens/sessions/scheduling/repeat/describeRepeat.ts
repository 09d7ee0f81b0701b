// A repeat rule in words.
import { type RepeatRule, WEEKDAY_SHORT_NAMES } from '../../../../services/sessions/series/repeatRules';
import { parseStoredDay } from '../../../../shared/time/calendarDates';
import { WEEKDAY_NAMES } from './repeatSettings';

export interface RepeatDescription {
  /** On which days, and at what time. */
  readonly headline: string;
  readonly until: string;
}

/**
 * `\s` also matches the narrow no-break space that some runtimes put before AM or PM, so the cut
 * leaves no space behind.
 */
const HALF_OF_DAY = /\s*[ap]m$/i;

export function formatRepeatDate(date: Date): string {
  return date.toLocaleDateString(undefined, {
    weekday: 'short',
    day: 'numeric',
    month: 'short',
    year: 'numeric',
  });
}

/** Null for a weekly rule without days. */
export function describeRepeat(rule: RepeatRule, start: Date, end: Date): RepeatDescription | null {
  const pattern = describePattern(rule);
  if (!pattern) return null;
  return {
    headline: `${pattern}, ${timeRange(start, end)}`,
    until: formatRepeatDate(parseStoredDay(rule.endDate)),
  };
}

function describePattern({ pattern, days = [], monthlyDay }: RepeatRule): string | null {
  if (pattern === 'monthly') return `Day ${monthlyDay} of each month`;
  // A day that isn't among the short names gives index -1, so the lookup finds nothing and the
  // rule's own text is used.
  const names = days.map(({ day }) => WEEKDAY_NAMES[WEEKDAY_SHORT_NAMES.indexOf(day)] ?? day);
  if (names.length === 0) return null;
  return `${pattern === 'biweekly' ? 'Every other' : 'Every'} ${listDays(names)}`;
}

function listDays(names: readonly string[]): string {
  // One name stays whole; from two on they are cut to three letters, as in "Mon, Wed and Fri".
  if (names.length === 1) return names.join();
  const short = names.map((name) => name.slice(0, 3));
  return `${short.slice(0, -1).join(', ')} and ${short.at(-1)}`;
}

function timeRange(start: Date, end: Date): string {
  const [from = '', to = ''] = [start, end].map((time) =>
    time.toLocaleTimeString(undefined, { hour: 'numeric', minute: '2-digit' }),
  );
  // Undefined for a 24-hour time. Two such times compare as equal, and the replacement then finds
  // nothing to cut.
  const halfOf = (time: string) => HALF_OF_DAY.exec(time)?.[0].toLowerCase();
  // 9:00 AM to 10:30 AM gives "9:00–10:30 AM", while 9:00 AM to 1:00 PM keeps both halves.
  return `${halfOf(from) === halfOf(to) ? from.replace(HALF_OF_DAY, '') : from}–${to}`;
}
