// The form's times of day: what they come to, and which ends it proposes.
import { addMinutes, isSameDay, min, set } from 'date-fns';
import { wholeMinutesBetween } from '../../../../services/sessions/editing/sessionTimes';
import { formatDuration } from '../../../../shared/time/durations';
import type { FormValues } from './formValues';

/** Minutes */
export const SCHEDULING_DURATION_CHIPS: readonly number[] = [30, 45, 60, 90, 120];

const DEFAULT_DURATION_MINUTES = 60;
const SECONDS_PER_MINUTE = 60;

/** 0 without both times, or when the end isn't after the start. */
export function durationMinutes({ startTime, endTime }: FormValues): number {
  return startTime && endTime ? wholeMinutesBetween(startTime, endTime) : 0;
}

export const durationText = (minutes: number): string =>
  formatDuration(minutes * SECONDS_PER_MINUTE, 'minutes');

/** The present minute on the session's day: clocks may change between that day and today. */
export function presentTimeOn(day: Date | null): Date {
  const now = new Date();
  return set(day ?? now, {
    hours: now.getHours(),
    minutes: now.getMinutes(),
    seconds: 0,
    milliseconds: 0,
  });
}

/** The end that a duration leads to, on the day of the start at the latest. */
export function proposedEnd(start: Date, minutes = DEFAULT_DURATION_MINUTES): Date {
  const lastMinute = set(start, { hours: 23, minutes: 59, seconds: 0, milliseconds: 0 });
  return min([addMinutes(start, minutes), lastMinute]);
}

/** The day on which the session ends, when that is the one after its start. */
export function nextDayEnd({ startTime, endTime }: FormValues): Date | null {
  const isNextDay = startTime && endTime && endTime > startTime && !isSameDay(startTime, endTime);
  return isNextDay ? endTime : null;
}
