// The occurrences of a repeat rule. Its dates and times are local to the organisation, which shares
// the time zone of this machine.

export interface Occurrence {
  start: Date;
  end: Date;
}

interface TimesOfDay {
  startTime: string;
  endTime: string;
}

/**
 * Weekly and biweekly rules read `days`, monthly ones the three `monthly` fields. Dates must be
 * written as YYYY-MM-DD, because the end is found by comparing them as text.
 */
export interface RepeatRule {
  pattern: 'weekly' | 'biweekly' | 'monthly';
  startDate: string;
  endDate: string;
  days?: (TimesOfDay & { day: string })[];
  monthlyDay?: number;
  monthlyStartTime?: string;
  monthlyEndTime?: string;
}

/**
 * In the order of `getDay()`, where Sunday is 0; `day` in a rule must use these spellings to
 * match.
 */
const WEEKDAYS = ['Sun', 'Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat'];
const MAX_OCCURRENCES = 500;

export function localDate(date: Date): string {
  const pad = (part: number) => String(part).padStart(2, '0');
  return `${date.getFullYear()}-${pad(date.getMonth() + 1)}-${pad(date.getDate())}`;
}

export function localTime(date: Date): string {
  return date.toTimeString().slice(0, 5);
}

export function seriesOccurrences(rule: RepeatRule): Occurrence[] {
  const occurrences: Occurrence[] = [];
  const first = new Date(`${rule.startDate}T00:00:00`);
  const day = new Date(first);
  // Goes through the calendar day by day, both ends included. `setDate` keeps local midnight when
  // the clocks change, which adding 24 hours would not.
  for (
    ;
    localDate(day) <= rule.endDate && occurrences.length < MAX_OCCURRENCES;
    day.setDate(day.getDate() + 1)
  ) {
    for (const times of timesOn(rule, first, day)) {
      const date = localDate(day);
      // Without an offset the text is read as local time. An end at or before the start moves to
      // the next day: 22:00 to 01:00 lasts three hours.
      const start = new Date(`${date}T${times.startTime}:00`);
      const end = new Date(`${date}T${times.endTime}:00`);
      // It ends after midnight.
      if (end <= start) end.setDate(end.getDate() + 1);
      occurrences.push({ start, end });
    }
  }
  return occurrences;
}

function timesOn(rule: RepeatRule, first: Date, day: Date): TimesOfDay[] {
  if (rule.pattern === 'monthly') {
    // Day 0 of the next month is the last day of this one. For day 31 in February 2026 the smaller
    // of 31 and 28 is taken.
    const lastDay = new Date(day.getFullYear(), day.getMonth() + 1, 0).getDate();
    if (day.getDate() !== Math.min(rule.monthlyDay ?? 1, lastDay)) return [];
    return [{ startTime: rule.monthlyStartTime ?? '', endTime: rule.monthlyEndTime ?? '' }];
  }
  // The week of the start date is week 0 and counts. From Wednesday 2026-01-07, Monday the 12th is
  // in week 1 and skipped, Monday the 19th in week 2 and kept.
  if (rule.pattern === 'biweekly' && weeksBetween(first, day) % 2 === 1) return [];
  return (rule.days ?? []).filter((entry) => entry.day === WEEKDAYS[day.getDay()]);
}

/** Whole weeks between the weeks of two days; a week begins on Sunday. */
function weeksBetween(first: Date, day: Date): number {
  // Counted in UTC, where each week has the same length, so the division below gives a whole
  // number even across a change of the clocks.
  const weekStart = (date: Date) =>
    Date.UTC(date.getFullYear(), date.getMonth(), date.getDate() - date.getDay());
  return (weekStart(day) - weekStart(first)) / 604_800_000;
}
