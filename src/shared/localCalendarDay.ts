// The calendar day on which something happened where it happened, told by the server's numeric
// time-zone code. Progress is counted in these days.

import { SERVER_TIME_ZONE_ZONES } from './serverTimeZones';

const dayFormatters = new Map<string, Intl.DateTimeFormat>();

/** The "YYYY-MM-DD" day of the instant in the code's zone; the UTC day for an unknown code. */
export function localCalendarDay(instantMs: number, zoneCode?: number | null): string {
  const zone = zoneCode ? SERVER_TIME_ZONE_ZONES[zoneCode] : undefined;
  const formatter = zone ? dayFormatterOf(zone) : undefined;
  return formatter ? formatter.format(instantMs) : new Date(instantMs).toISOString().slice(0, 10);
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
