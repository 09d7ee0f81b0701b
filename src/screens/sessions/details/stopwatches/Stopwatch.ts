// The state of a target's stopwatch on its row. The time is always taken from the clock, never counted up.
import { stopwatchNow } from '../../../../shared/time/steadyClock';

export interface Stopwatch {
  readonly status: 'running' | 'paused' | 'completed';
  /** Before the current run. */
  readonly accumulatedMs: number;
  /** Of the current run, as `stopwatchNow` tells it. */
  readonly startedAtMs?: number;
  readonly targetName?: string;
  /** How many recordings the target had once the stopped time was recorded. */
  readonly trialsAtCompletion?: number;
  /** Its observation period has lasted to its end. */
  readonly isPeriodOver?: boolean;
}

export type OptionalStopwatch = Stopwatch | null | undefined;

export function elapsedMs(stopwatch: OptionalStopwatch, now: number = stopwatchNow()): number {
  if (!stopwatch) return 0;
  const { status, accumulatedMs, startedAtMs = now } = stopwatch;
  return status === 'running' ? accumulatedMs + now - startedAtMs : accumulatedMs;
}

export const isStopwatchActive = (stopwatch: OptionalStopwatch): boolean =>
  stopwatch?.status === 'running' || stopwatch?.status === 'paused';
