// The clock by which spans of time are measured, whatever is done to the time of the device meanwhile.

/** Less than this is the fine tuning of a clock. */
const TOLERANCE_MS = 1_000;

/** Another start of the app, or another window, has made up for other changes of the clock. */
export const STEADY_CLOCK_ID = crypto.randomUUID();

let last = { time: Date.now(), ticks: performance.now() };
let takenBackMs = 0;

/** As `Date.now()`, but goes on when the device's clock is set back. A time that the machine slept through counts. */
export function steadyNow(): number {
  const now = { time: Date.now(), ticks: performance.now() };
  const missingMs = Math.round(now.ticks - last.ticks) - (now.time - last.time);
  if (missingMs > TOLERANCE_MS) takenBackMs += missingMs;
  last = now;
  return now.time + takenBackMs;
}
