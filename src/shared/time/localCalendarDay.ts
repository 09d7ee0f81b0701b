// The calendar day on which something happened where it happened, told by the server's numeric
// time-zone code. Progress is counted in these days.

import { startOfDay } from 'date-fns';
import { formatDateKey } from './calendarDates';
import { parseDateMs } from './dates';
import { SERVER_TIME_ZONE_ZONES } from './serverTimeZones';

const QUARTER_HOUR_MS = 15 * 60_000;
/** How far the midnight of a day may lie before that of the day in UTC: in New Zealand's summer. */
const EARLIEST_MIDNIGHT_MS = 13 * 60 * 60_000;

const dayFormatters = new Map<string, Intl.DateTimeFormat>();

/** The "YYYY-MM-DD" day of the instant in the code's zone; the UTC day for an unknown code. */
export function localCalendarDay(instantMs: number, zoneCode?: number | null): string {
  const zone = zoneCode ? SERVER_TIME_ZONE_ZONES[zoneCode] : undefined;
  const formatter = zone ? dayFormatterOf(zone) : undefined;
  return formatter ? formatter.format(instantMs) : new Date(instantMs).toISOString().slice(0, 10);
}

/**
 * The day, "YYYY-MM-DD", to which an entry belongs that is dated by day: its time is the midnight of whoever made it, and
 * nobody knows where that was, unless it was here.
 */
export const dayOfEntry = (midnightMs: number): string =>
  isMidnightHere(midnightMs)
    ? formatDateKey(new Date(midnightMs))
    : localCalendarDay(midnightMs + EARLIEST_MIDNIGHT_MS);

/** The date to show for such an entry: further west than where it was made, its midnight is still the day before. */
export function dateOfDayEntry(stored: string | null): string | null {
  const ms = parseDateMs(stored);
  return !ms || isMidnightHere(ms) || ms % QUARTER_HOUR_MS !== 0 ? stored : dayOfEntry(ms);
}

const isMidnightHere = (ms: number): boolean => startOfDay(ms).getTime() === ms;

function dayFormatterOf(timeZone: string): Intl.DateTimeFormat | undefined {
  const known = dayFormatters.get(timeZone);
  if (known) return known;
  try {
    // Swedish dates are written year, month, day.
    const formatter = new Intl.DateTimeFormat('sv-SE', {
      timeZone,
      year: 'numeric',
      month: '2-digit',
      day: '2-digit',
    });
    dayFormatters.set(timeZone, formatter);
    return formatter;
  } catch {
    // This platform does not know the zone.
    return undefined;
  }
}
