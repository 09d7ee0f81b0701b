// The state of a target's stopwatch on its row. The time is always taken from the clock, never counted up; a clock that is
// set back takes nothing away of what was counted before.

export interface Stopwatch {
  readonly status: 'running' | 'paused' | 'completed';
  /** Before the current run. */
  readonly accumulatedMs: number;
  /** Of the current run, in ms since the epoch. */
  readonly startedAtMs?: number;
  readonly targetName?: string;
  /** How many recordings the target had once the stopped time was recorded. */
  readonly trialsAtCompletion?: number;
}

export type OptionalStopwatch = Stopwatch | null | undefined;

export function elapsedMs(stopwatch: OptionalStopwatch, now: number = Date.now()): number {
  if (!stopwatch) return 0;
  const { status, accumulatedMs, startedAtMs = now } = stopwatch;
  return status === 'running' ? accumulatedMs + Math.max(0, now - startedAtMs) : accumulatedMs;
}

export const isStopwatchActive = (stopwatch: OptionalStopwatch): boolean =>
  stopwatch?.status === 'running' || stopwatch?.status === 'paused';
