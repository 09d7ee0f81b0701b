// The rules for a session's start and end that the form shows and the writers enforce.
import { getEnvironmentVariableInt } from '../../../queries/environmentVariables';

const MINUTE_MS = 60_000;

/** The session wasn't saved; the message is for the user. */
class InvalidSessionTimesError extends Error {
  override readonly name = 'InvalidSessionTimesError';
}

export function wholeMinutesBetween(start: Date, end: Date): number {
  return Math.max(0, Math.floor((end.getTime() - start.getTime()) / MINUTE_MS));
}

export function floorToMinute(time: Date): Date {
  return new Date(Math.floor(time.getTime() / MINUTE_MS) * MINUTE_MS);
}

/** What is wrong with the times, or null. */
export function sessionTimesProblem(
  start: Date,
  end: Date,
  minimumMinutes: number | null | undefined,
): string | null {
  if (!(start < end)) return 'End Time must be after Start Time.';
  if (!minimumMinutes || wholeMinutesBetween(start, end) >= minimumMinutes) return null;
  return `Session must be at least ${minimumMinutes} ${minimumMinutes === 1 ? 'minute' : 'minutes'}.`;
}

export const getMinimumSessionDuration = (): Promise<number | null> =>
  getEnvironmentVariableInt('kvt_MinimumSessionDuration');

export async function assertSessionTimes(start: Date, end: Date): Promise<void> {
  const problem = sessionTimesProblem(start, end, await getMinimumSessionDuration());
  if (problem) throw new InvalidSessionTimesError(problem);
}
