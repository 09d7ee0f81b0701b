// Reads a date as people type it: by numbers, or by the name of its month.
import { calendarDateOrNull, MONTH_NAMES } from '../../../shared/time/calendarDates';

const ISO_FORM = /^(\d{4})-(\d{1,2})-(\d{1,2})$/;
const NUMERIC_FORM = /^(\d{1,2})[/-](\d{1,2})(?:[/-](\d{2}|\d{4}))?$/;
/** A weekday before the month is read over. */
const NAMED_FORM = /^(?:[a-z]{3,9},?\s+)?([a-z]{3,9})\.?\s+(\d{1,2})(?:st|nd|rd|th)?(?:,?\s+(\d{4}))?$/;

const FIRST_YEAR = 100;

/** Local midnight of the day; null for text that names no existing day. Without a year it is the last one up to `latest`. */
export function parseTypedDate(typed: string, latest?: Date): Date | null {
  const text = typed.trim().toLowerCase();
  const iso = ISO_FORM.exec(text);
  if (iso) return dateOf(iso[1], Number(iso[2]), Number(iso[3]));
  const numeric = NUMERIC_FORM.exec(text);
  if (numeric) {
    const year = numeric[3]?.length === 2 ? `20${numeric[3]}` : numeric[3];
    return dateOf(year, Number(numeric[1]), Number(numeric[2]), latest);
  }
  const named = NAMED_FORM.exec(text);
  if (!named) return null;
  const month = MONTH_NAMES.findIndex(({ abbr, full }) => named[1] === abbr || named[1] === full) + 1;
  return dateOf(named[3], month, Number(named[2]), latest);
}

function dateOf(typedYear: string | undefined, month: number, day: number, latest?: Date): Date | null {
  const inYear = (year: number) => (year < FIRST_YEAR ? null : calendarDateOrNull(year, month - 1, day));
  if (typedYear) return inYear(Number(typedYear));
  if (!latest) return null;
  const date = inYear(latest.getFullYear());
  return date && date > latest ? inYear(latest.getFullYear() - 1) : date;
}
