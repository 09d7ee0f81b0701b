// The persisted form of a stopwatch: its keys, and a JSON value from which a running one goes on counting while the
// app is closed.

import { STEADY_CLOCK_ID, stopwatchNow } from './steadyClock';

export type StopwatchStatus = 'running' | 'paused' | 'notStarted';

export interface PersistedStopwatch {
  readonly status: StopwatchStatus;
  readonly elapsedMs: number;
  readonly targetName?: string;
}

/** With it begin the keys of a session's stopwatches. */
export function stopwatchKeyPrefix(assignmentId: string): string {
  return `sw_${assignmentId}_`;
}

export function stopwatchKey(assignmentId: string, targetId: string): string {
  return stopwatchKeyPrefix(assignmentId) + targetId;
}

/** Key of the observation-period count of a rate target. */
export function stopwatchCountKey(assignmentId: string, targetId: string): string {
  return `sw_count_${assignmentId}_${targetId}`;
}

export function serializeStopwatch(
  status: StopwatchStatus,
  elapsedMs: number,
  targetName?: string | null,
): string {
  const times = { savedAt: Date.now(), steadySavedAt: stopwatchNow(), clockId: STEADY_CLOCK_ID };
  return JSON.stringify({ status, elapsedMs, ...times, targetName: targetName || undefined });
}

/** Throws on text that is not JSON; callers treat such an entry as absent. */
export function parseStopwatch(text: string): PersistedStopwatch {
  const { elapsedMs, savedAt, steadySavedAt, clockId, targetName, ...stored } = JSON.parse(text);
  const status = stored.status === 'running' || stored.status === 'notStarted' ? stored.status : 'paused';
  if (status !== 'running') return { status, elapsedMs, targetName };
  const hasSameClock = clockId === STEADY_CLOCK_ID;
  // A clock that was set back while the app was closed takes nothing away.
  const sinceSaved = hasSameClock ? stopwatchNow() - steadySavedAt : Math.max(0, Date.now() - savedAt);
  return { status, elapsedMs: elapsedMs + sinceSaved, targetName };
}
