// The clocks by which spans of time are measured, whatever is done to the time of the device meanwhile.

/** Less than this is the fine tuning of a clock. */
const TOLERANCE_MS = 1_000;

/** A clock that differs by less is as good as any. */
export const WRONG_CLOCK_MS = 5 * 60_000;

/** People set a clock to the minute. */
const CORRECTION_TOLERANCE_MS = 2 * 60_000;

/** Another start of the app, or another window, has made up for other changes of the clock. */
export const STEADY_CLOCK_ID = crypto.randomUUID();

let last = { time: Date.now(), ticks: performance.now() };
let takenBackMs = 0;
/** By how much the device's clock is behind the true time, as far as anybody has told. */
let behindMs = 0;
let putRightMs = 0;

/** As `Date.now()`, but goes on when the device's clock is set back. A time that the machine slept through counts. */
export function steadyNow(): number {
  const now = { time: Date.now(), ticks: performance.now() };
  const missingMs = Math.round(now.ticks - last.ticks) - (now.time - last.time);
  if (missingMs > TOLERANCE_MS) {
    takenBackMs += missingMs;
    behindMs += missingMs;
  } else if (isCorrection(-missingMs)) {
    putRightMs -= missingMs;
    behindMs = 0;
  }
  last = now;
  return now.time + takenBackMs;
}

/**
 * As `steadyNow`, but doesn't leap either when a clock that was behind is put right. Only for what is recorded: a sleep as long
 * as that looks the same.
 */
export const stopwatchNow = (): number => steadyNow() - putRightMs;

export function noteTrueTime(time: number): void {
  behindMs = time - Date.now();
}

const isCorrection = (leapMs: number): boolean =>
  behindMs > WRONG_CLOCK_MS && Math.abs(leapMs - behindMs) < CORRECTION_TOLERANCE_MS;
