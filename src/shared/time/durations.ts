// Durations as the clinician reads them: whole seconds, never rounded up. Stored durations are in milliseconds.

import { DURATION_TYPE_TOTAL } from '../../config/measures';

const SECONDS_PER_MINUTE = 60;
const SECONDS_PER_HOUR = 3600;
const MS_PER_SECOND = 1000;

const DURATION_TYPE_AVERAGE = 0;
const TOTAL_DURATION_TYPES: readonly unknown[] = [
  DURATION_TYPE_TOTAL,
  'TotalDuration',
  'duration_total',
  'total',
];

const ZERO_TEXTS = { seconds: '0s', minutes: '0m', hours: '0h' } as const;

/** Whether the timings of a session are added up or averaged. */
export type DurationType = 'TotalDuration' | 'AverageDuration';

/** The option code of a duration type, its name, or the measure detail that it leads to. */
export type AnyDurationType = string | number | null | undefined;

export interface TimeParts {
  readonly hours: number;
  readonly minutes: number;
  readonly seconds: number;
}

/** With `clamp` the parts are whole numbers and never below 0. */
export function splitSeconds(seconds: number, clamp = false): TimeParts {
  const total = clamp ? Math.max(0, Math.floor(seconds)) : seconds;
  return {
    hours: Math.floor(total / SECONDS_PER_HOUR),
    minutes: Math.floor((total % SECONDS_PER_HOUR) / SECONDS_PER_MINUTE),
    seconds: total % SECONDS_PER_MINUTE,
  };
}

export function hmsToSeconds(hours: number, minutes: number, seconds: number): number {
  return hours * SECONDS_PER_HOUR + minutes * SECONDS_PER_MINUTE + seconds;
}

/** "1h 2m 5s". `smallestUnit` only words the zero. */
export function formatDuration(seconds: number, smallestUnit: keyof typeof ZERO_TEXTS = 'seconds'): string {
  const total = Math.floor(seconds);
  if (!(total > 0)) return ZERO_TEXTS[smallestUnit];
  const parts = splitSeconds(total);
  return [
    parts.hours ? `${parts.hours}h` : '',
    parts.minutes ? `${parts.minutes}m` : '',
    parts.seconds ? `${parts.seconds}s` : '',
  ]
    .filter(Boolean)
    .join(' ');
}

export function formatDurationMs(ms: number | null | undefined): string {
  return formatDuration((ms ?? 0) / MS_PER_SECOND);
}

/** "1:02:03", or "2:03" below an hour. */
export function formatClock(seconds: number, padFirstUnit = false, clamp = false): string {
  const parts = splitSeconds(seconds, clamp);
  const units =
    parts.hours > 0 ? [parts.hours, parts.minutes, parts.seconds] : [parts.minutes, parts.seconds];
  return units.map((unit, index) => String(unit).padStart(index > 0 || padFirstUnit ? 2 : 1, '0')).join(':');
}

export function formatStopwatchClock(ms: number): string {
  return formatClock(Math.floor(ms / MS_PER_SECOND), true);
}

export function floorToWholeSecondMs(ms: number): number {
  return Math.floor(ms / MS_PER_SECOND) * MS_PER_SECOND;
}

/** A duration without one whole second is not recorded. */
export function hasWholeSecond(ms: number): boolean {
  return floorToWholeSecondMs(ms) > 0;
}

export function isAtLeastOneSecond(ms: number): boolean {
  return meetsMinimumSeconds(ms, 1);
}

export function meetsMinimumSeconds(ms: number, seconds: number | null | undefined): boolean {
  return ms >= (seconds ?? 0) * MS_PER_SECOND;
}

export function isTotalDurationType(type: AnyDurationType): boolean {
  return TOTAL_DURATION_TYPES.includes(type);
}

/** Of the stored code. */
export function durationTypeOf(code: number | null): DurationType | null {
  if (code === DURATION_TYPE_TOTAL) return 'TotalDuration';
  return code === DURATION_TYPE_AVERAGE ? 'AverageDuration' : null;
}

/** Null for a duration target that has no duration type yet: nothing can be recorded on it. */
export function toDurationMeasureDetail(
  type: DurationType | null | undefined,
): 'duration_total' | 'duration_average' | null {
  if (type === 'TotalDuration') return 'duration_total';
  return type === 'AverageDuration' ? 'duration_average' : null;
}

export function durationTypeLabel(value: AnyDurationType): string | undefined {
  if (value == null) return undefined;
  if (value === DURATION_TYPE_AVERAGE) return 'Average duration';
  return value === DURATION_TYPE_TOTAL ? 'Total duration' : String(value);
}

/** Whole seconds: the total itself, or its average over `count` recordings. */
export function averageDurationSeconds(totalSeconds: number, count: number, isTotal: boolean): number {
  const total = Math.floor(totalSeconds);
  if (!(total > 0) || !(count > 0)) return 0;
  return isTotal ? total : Math.floor(total / count);
}
