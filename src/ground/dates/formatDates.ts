// Dates, times and ages as every screen and report shows them, in the device's time zone. Nothing here
// throws: a date that cannot be read is shown as stored and logged by its shape, never by its value.

import { differenceInYears, format, isSameDay, isValid, parseISO, startOfDay } from 'date-fns';
import { DATE_FORMAT, LONG_DATE_FORMAT, MEDIUM_DATE_FORMAT, TIME_FORMAT } from '../../config/constants';
import { describeDateShape, toIsoUtc } from '../../shared/time/dates';
import { logger } from '../logger/logger';

const CALENDAR_DAY = /^\d{4}-\d{2}-\d{2}$/;
const MINUTE_MS = 60_000;

const log = logger.child('index');

/** A time without a zone is UTC; a bare calendar day stays that day everywhere. */
export function formatDate(value: string, pattern: string = DATE_FORMAT): string {
  return formatOr(value, readStored(value), pattern, 'formatDate: unparseable date string');
}

export function formatTime(value: string): string {
  return formatOr(value, readStored(value), TIME_FORMAT, 'formatTime: unparseable date string');
}

/** Tells a session from the others of its day. */
export const formatDayAndTime = (value: string): string => formatDate(value, "EEEE, MMM d 'at' h:mm a");

/** Unlike `formatDate`, a time without a zone is local. */
export function formatLongDate(value: string): string {
  return formatOr(value, parseISO(value), LONG_DATE_FORMAT, 'formatLongDate');
}

/** The stored calendar day, even of a UTC time. */
export function formatMasteryDate(value: string): string {
  const day = value.slice(0, 10);
  return formatOr(day, parseISO(day), MEDIUM_DATE_FORMAT, 'formatMasteryDate: unparseable');
}

export function formatBirthDate(value: string, pattern = 'MMMM d, yyyy'): string {
  return formatOr(value, parseISO(value.slice(0, 10)), pattern, 'formatBirthDate');
}

/** Whole years, counted up on the birthday itself; null when there is no readable birth date. */
export function getAgeFromBirthDate(value: string | null | undefined): number | null {
  if (!value) return null;
  const age = differenceInYears(new Date(), parseISO(value.slice(0, 10)));
  if (!Number.isNaN(age)) return age;
  log.warn('getAgeFromBirthDate');
  return null;
}

/** Whole minutes, negative when the end is earlier; 0 when either is missing or unreadable. */
export function calculateSessionDurationMinutes(
  start: string | null | undefined,
  end: string | null | undefined,
): number {
  if (!start || !end) return 0;
  const minutes = Math.trunc((parseISO(end).getTime() - parseISO(start).getTime()) / MINUTE_MS);
  if (Number.isNaN(minutes)) log.warn('calculateSessionDurationMinutes');
  return minutes || 0;
}

export function sameClockTime(first: Date, second: Date): boolean {
  return first.getHours() === second.getHours() && first.getMinutes() === second.getMinutes();
}

/** Whether the date's day is after today. */
export function isFutureDate(date: Date): boolean {
  return !isSameDay(date, new Date()) && date > startOfDay(new Date());
}

export function deviceTimeZone(): string | null {
  try {
    return Intl.DateTimeFormat().resolvedOptions().timeZone || null;
  } catch {
    // A platform without time-zone data gives none.
    return null;
  }
}

/** The local offset from UTC, such as "+05:30". */
export function utcOffsetString(date: Date = new Date()): string {
  const minutes = -date.getTimezoneOffset();
  const pad = (part: number): string => String(Math.trunc(part)).padStart(2, '0');
  return `${minutes < 0 ? '-' : '+'}${pad(Math.abs(minutes) / 60)}:${pad(Math.abs(minutes) % 60)}`;
}

function readStored(value: string): Date {
  return parseISO(CALENDAR_DAY.test(value) ? value : (toIsoUtc(value) ?? value));
}

function formatOr(stored: string, date: Date, pattern: string, warning: string): string {
  if (isValid(date)) return format(date, pattern);
  log.note(warning, { dateShape: describeDateShape(stored) });
  return stored;
}
