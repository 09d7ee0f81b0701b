// The calendar day on which something happened where it happened, told by the server's numeric
// time-zone code. Progress is counted in these days.

import { startOfDay } from 'date-fns';
import { parseDateMs } from './dates';
import { SERVER_TIME_ZONE_ZONES } from './serverTimeZones';

const QUARTER_HOUR_MS = 15 * 60_000;
const HALF_DAY_MS = 12 * 60 * 60_000;

const dayFormatters = new Map<string, Intl.DateTimeFormat>();

/** The "YYYY-MM-DD" day of the instant in the code's zone; the UTC day for an unknown code. */
export function localCalendarDay(instantMs: number, zoneCode?: number | null): string {
  const zone = zoneCode ? SERVER_TIME_ZONE_ZONES[zoneCode] : undefined;
  const formatter = zone ? dayFormatterOf(zone) : undefined;
  return formatter ? formatter.format(instantMs) : new Date(instantMs).toISOString().slice(0, 10);
}

/** The day, "YYYY-MM-DD", whose UTC midnight lies nearest: that of a midnight whose zone nobody knows. */
export const dayOfMidnight = (instantMs: number): string => localCalendarDay(instantMs + HALF_DAY_MS);

/**
 * The date of an entry that belongs to a day. It is stored as the midnight of whoever made the entry, which further west is
 * still the day before: such a one becomes its "YYYY-MM-DD".
 */
export function dateOfDayEntry(stored: string | null): string | null {
  const ms = parseDateMs(stored);
  const isMidnightHere = startOfDay(ms).getTime() === ms;
  return !ms || isMidnightHere || ms % QUARTER_HOUR_MS !== 0 ? stored : dayOfMidnight(ms);
}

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
