// Local calendar days as keys and as parts, for date fields and calendars.
import { format } from 'date-fns';

/** English month names in calendar order, in lower case, as typed dates are read. */
export const MONTH_NAMES: readonly { readonly abbr: string; readonly full: string }[] = Array.from(
  { length: 12 },
  (_, month) => {
    const first = new Date(2000, month, 1);
    return { abbr: format(first, 'MMM').toLowerCase(), full: format(first, 'MMMM').toLowerCase() };
  },
);

/** "yyyy-MM-dd" in local time; keys sort in calendar order. */
export function formatDateKey(date: Date): string {
  return format(date, 'yyyy-MM-dd');
}

/** The local midnight of the calendar day with which a stored date begins. */
export function parseStoredDay(text: string): Date {
  const [year = Number.NaN, month = Number.NaN, day = Number.NaN] = text.slice(0, 10).split('-').map(Number);
  return new Date(year, month - 1, day);
}

/** Reads a key back. For callers outside this program. */
export const parseDateKey = parseStoredDay;

/** Null for a day that does not exist, February 30 for one. */
export function calendarDateOrNull(year: number, monthIndex: number, day: number): Date | null {
  if (monthIndex < 0 || monthIndex > 11 || day < 1 || day > 31) return null;
  const date = new Date(year, monthIndex, day);
  const exists = date.getFullYear() === year && date.getMonth() === monthIndex && date.getDate() === day;
  return exists ? date : null;
}
