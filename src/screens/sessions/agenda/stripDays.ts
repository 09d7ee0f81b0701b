// The run of days that the agenda's strip can scroll over. Days are numbers counted from 1 January 2000, local time.
import { addDays, differenceInCalendarDays } from 'date-fns';

export interface StripDays {
  readonly first: number;
  readonly last: number;
}

export const VISIBLE_DAYS = 7;
/** From the first of the visible days to the one in the middle. */
export const DAYS_BEFORE_CENTER = 3;
const FIRST_REACH = 180;
const BLOCK = 90;
const DAY_ZERO = new Date(2000, 0, 1);

export const dayNumber = (date: Date): number => differenceInCalendarDays(date, DAY_ZERO);
export const dayOfNumber = (number: number): Date => addDays(DAY_ZERO, number);

export const stripDaysAround = (center: number): StripDays => ({
  first: center - FIRST_REACH,
  last: center + FIRST_REACH,
});

/** With the days around the centre. It only ever grows, in blocks, and is the same object when nothing is missing. */
export function withDaysAround(days: StripDays, center: number): StripDays {
  const missingBefore = days.first - (center - DAYS_BEFORE_CENTER);
  const missingAfter = center + DAYS_BEFORE_CENTER - days.last;
  if (missingBefore <= 0 && missingAfter <= 0) return days;
  return { first: days.first - inBlocks(missingBefore), last: days.last + inBlocks(missingAfter) };
}

/** With room to go on scrolling from the first visible day. */
export function withRoomToScroll(days: StripDays, firstVisible: number): StripDays {
  const isNearStart = firstVisible - days.first < BLOCK;
  const isNearEnd = days.last - (firstVisible + VISIBLE_DAYS - 1) < VISIBLE_DAYS / 2;
  if (!isNearStart && !isNearEnd) return days;
  return { first: days.first - (isNearStart ? BLOCK : 0), last: days.last + (isNearEnd ? BLOCK : 0) };
}

const inBlocks = (count: number): number => Math.ceil(Math.max(count, 0) / BLOCK) * BLOCK;
