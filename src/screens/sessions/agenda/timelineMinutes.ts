// Times of day on the agenda's timeline, in minutes since local midnight: one point is one minute.
import { addMinutes, differenceInCalendarDays, parseISO } from 'date-fns';
import type { Session } from '../../../services/sessions/list/Session';

export interface MinuteRange {
  readonly startMin: number;
  /** After midnight it is beyond `MINUTES_PER_DAY`. */
  readonly endMin: number;
}

export const MINUTES_PER_DAY = 1440;
export const SNAP_MINUTES = 15;
/** Shorter sessions are drawn this long, so that they can be read and pressed. */
export const MIN_BLOCK_MINUTES = 28;
const DEFAULT_MINUTES = 60;
const MINUTES_PER_HOUR = 60;

export function sessionMinuteRange({ startDate, endDate }: Session): MinuteRange {
  const start = parseISO(startDate);
  const end = endDate ? parseISO(endDate) : addMinutes(start, DEFAULT_MINUTES);
  const startMin = clockMinutes(start);
  // By the clock, also on the days on which it goes forward or back.
  const endMin = differenceInCalendarDays(end, start) * MINUTES_PER_DAY + clockMinutes(end);
  return { startMin, endMin: Math.max(endMin, startMin + MIN_BLOCK_MINUTES) };
}

const clockMinutes = (time: Date): number => time.getHours() * MINUTES_PER_HOUR + time.getMinutes();

/** "9 AM", "9:15 AM"; both ends of the day are "12 AM". */
export function clockLabel(minutes: number): string {
  const hour = Math.floor(minutes / MINUTES_PER_HOUR) % 24;
  const minute = minutes % MINUTES_PER_HOUR;
  const time = minute === 0 ? '' : `:${String(minute).padStart(2, '0')}`;
  return `${hour % 12 || 12}${time} ${hour < 12 ? 'AM' : 'PM'}`;
}

/** "09:15"; the end of the day is "24:00". */
export function clockText(minutes: number): string {
  const twoDigits = (value: number) => String(value).padStart(2, '0');
  return `${twoDigits(Math.floor(minutes / MINUTES_PER_HOUR))}:${twoDigits(minutes % MINUTES_PER_HOUR)}`;
}
