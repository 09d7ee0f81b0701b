// Reads the date texts that the server and the local database hold, and writes them back in their
// stored forms. A text without a zone is UTC; a bare calendar day is a day, not an instant. Nothing
// here throws on a stored text.

import { addDays, format, startOfDay } from 'date-fns';
import { MEDIUM_DATE_FORMAT } from '../../config/constants';

export const SQL_MIN_DATE_TIME = '0000-01-01 00:00:00';
export const SQL_MAX_DATE_TIME = '9999-12-31 23:59:59';

const CALENDAR_DAY = /^\d{4}-\d{2}-\d{2}$/;
const ENDS_IN_ZONE = /(Z|[+-]\d{2}:\d{2})$/;
const ISO_DATE_TIME_START = /^\d{4}-\d{2}-\d{2}T\d{2}:\d{2}:\d{2}/;
const ENDS_IN_ZONE_AFTER_TIME = /(Z|\d[+-]\d{2}:\d{2})$/;
const SQL_DATE_TIME = /^\d{4}-\d{2}-\d{2} \d{2}:\d{2}:\d{2}$/;
const DAY_MS = 24 * 60 * 60_000;
const NO_DATE = '--';

export type DateText = string | null | undefined;

// --- Reading ----------------------------------------------------------------------------------

export function normalizeIsoUtc(text: DateText): string {
  const trimmed = text?.trim();
  if (!trimmed) return '';
  if (isCalendarDay(trimmed)) return `${trimmed}T00:00:00Z`;
  if (trimmed.includes('T')) return ENDS_IN_ZONE.test(trimmed) ? trimmed : `${trimmed}Z`;
  return `${trimmed.replace(' ', 'T')}Z`;
}

/** The instant as full ISO-8601 UTC text with milliseconds, or nothing when there is none to read. */
export function toIsoUtc(text: DateText): string | undefined {
  const ms = utcInstant(text);
  return Number.isNaN(ms) ? undefined : new Date(ms).toISOString();
}

/** Milliseconds since the epoch, a calendar day counting as UTC midnight; 0 when unreadable. */
export function parseUtcMs(text: DateText): number {
  return utcInstant(text) || 0;
}

/** Milliseconds since the epoch, a calendar day counting as local midnight; 0 when unreadable. */
export function parseDateMs(text: DateText): number {
  return localInstant(text) || 0;
}

/** The local midnight that begins the text's day; not-a-number when unreadable. */
export function localDayStartMs(text: DateText): number {
  return startOfDay(localInstant(text)).getTime();
}

/** As `localDayStartMs`, but a missing text means now. */
export function localDayStartDate(text: DateText): Date {
  return text ? new Date(localDayStartMs(text)) : new Date();
}

/** The local "yyyy-MM-dd" of the text's instant. */
export function toLocalDateOnly(text: DateText): string {
  if (typeof text !== 'string') return '';
  const ms = localInstant(text);
  return Number.isNaN(ms) ? text.trim().slice(0, 10) : format(ms, 'yyyy-MM-dd');
}

/** The stored form of a value that the server sent. */
export function normalizeDateValue(text: string): string {
  if (!ISO_DATE_TIME_START.test(text)) return text;
  const ms = ENDS_IN_ZONE_AFTER_TIME.test(text) ? Date.parse(text) : Number.NaN;
  if (!Number.isNaN(ms)) return toSqlUtcDateTime(new Date(ms));
  return text
    .replace('T', ' ')
    .replace(/\.\d+Z?$/, '')
    .replace(/Z$/, '');
}

/** The ISO form of a stored SQL date-time; any other text unchanged. */
export function toIsoDate(text: string): string {
  return SQL_DATE_TIME.test(text) ? `${text.replace(' ', 'T')}.000Z` : text;
}

// --- Writing SQL forms ------------------------------------------------------------------------

export function toSqlUtcDateTime(date: Date): string {
  return isoToSqlDateTime(date.toISOString());
}

/** Keeps the clock time as written, whatever its zone. */
export function isoToSqlDateTime(text: string): string {
  return text.slice(0, 19).replace('T', ' ');
}

/** The local midnight of a calendar day; any other text unchanged. */
export function dateOnlyToSqlUtc(text: string): string {
  const ms = isCalendarDay(text.trim()) ? localInstant(text) : Number.NaN;
  return Number.isNaN(ms) ? text : toSqlUtcDateTime(new Date(ms));
}

export function toSqlComparableDateTime(text: DateText): string | null {
  const trimmed = text?.trim();
  if (!trimmed) return null;
  return trimmed.length <= 10 ? dateOnlyToSqlUtc(trimmed) : isoToSqlDateTime(trimmed);
}

/** Bounds of whole local days: from the start's midnight to the midnight after the end's day. */
export function localDayRangeUtc(
  startText: DateText,
  endText: DateText,
): { startUtc: string; endUtc: string } {
  const start = localDayStartMs(startText);
  const end = localDayStartMs(endText);
  return {
    startUtc: Number.isNaN(start) ? SQL_MIN_DATE_TIME : toSqlUtcDateTime(new Date(start)),
    endUtc: Number.isNaN(end) ? SQL_MAX_DATE_TIME : toSqlUtcDateTime(startOfDay(addDays(end, 1))),
  };
}

/**
 * Parameters of a range filter. The first two bound the stored start by whole days, so that an index
 * serves; the last two test the normalized start and end exactly.
 */
export function sqlDayRangeParams(start: Date, end: Date): [string, string, string, string] {
  return [
    start.toISOString().slice(0, 10),
    new Date(end.getTime() + DAY_MS).toISOString().slice(0, 10),
    toSqlUtcDateTime(start),
    toSqlUtcDateTime(new Date(end.getTime() + 1)),
  ];
}

/** SQL that turns a stored ISO or SQL text into the comparable SQL form. */
export function sqlNormalizedDateTimeExpr(column: string): string {
  return `REPLACE(SUBSTR(${column}, 1, 19), 'T', ' ')`;
}

/** As `sqlNormalizedDateTimeExpr`, a calendar day counting as local midnight. */
export function sqlUtcDateTimeExpr(column: string): string {
  return `CASE WHEN length(${column}) <= 10 THEN datetime(${column}, 'utc') ELSE ${sqlNormalizedDateTimeExpr(column)} END`;
}

// --- Showing ----------------------------------------------------------------------------------

export function formatClockTime(text: DateText): string {
  return formatInstant(text, 'h:mm a') ?? NO_DATE;
}

/** For callers outside this program. */
export function formatMediumDate(text: DateText): string {
  return formatInstant(text, MEDIUM_DATE_FORMAT) ?? NO_DATE;
}

/** A date, the word "at" and a time; nothing for a calendar day, which has no time. */
export function formatDateAtTime(text: DateText): string | null {
  return text && isCalendarDay(text.trim()) ? null : formatInstant(text, "MMM d, yyyy 'at' h:mm a");
}

/** Local time for the names of exported files. */
export function formatFileTimestamp(date: Date): string {
  return format(date, 'yyyy-MM-dd_HH-mm-ss');
}

/** For callers outside this program. */
export function ordinalSuffix(day: number): 'st' | 'nd' | 'rd' | 'th' {
  if (day >= 11 && day <= 13) return 'th';
  if (day % 10 === 1) return 'st';
  if (day % 10 === 2) return 'nd';
  return day % 10 === 3 ? 'rd' : 'th';
}

/** What an unreadable date looked like, for the log field `dateShape`. Never holds the date. */
export function describeDateShape(value: unknown): string {
  if (typeof value !== 'string') return value === null ? 'null' : typeof value;
  const trimmed = value.trim();
  const separatorAt = trimmed.search(/[T ]/);
  const separator = separatorAt < 0 ? 'none' : trimmed[separatorAt] === 'T' ? 'T' : 'space';
  const isZoned = separatorAt >= 0 && /([Zz]|[+-]\d{2}:?\d{2})$/.test(trimmed.slice(separatorAt + 1));
  return `${separator}/${isZoned ? 'zoned' : 'naive'}/len${value.length}`;
}

// --- Inner ------------------------------------------------------------------------------------

const isCalendarDay = (trimmed: string): boolean => CALENDAR_DAY.test(trimmed);

function utcInstant(text: DateText): number {
  return typeof text === 'string' ? Date.parse(normalizeIsoUtc(text)) : Number.NaN;
}

function localInstant(text: DateText): number {
  if (typeof text !== 'string') return Number.NaN;
  const trimmed = text.trim();
  // A date-time without a zone is local time to the platform.
  return isCalendarDay(trimmed) ? Date.parse(`${trimmed}T00:00:00`) : utcInstant(trimmed);
}

function formatInstant(text: DateText, pattern: string): string | null {
  const ms = utcInstant(text);
  return Number.isNaN(ms) ? null : format(ms, pattern);
}
