const SECOND_MS = 1_000;

/** The same time on another day, after the earlier change and not in the future. */
export function withDay(time: Date, day: Date, earlier: Date | undefined, now: Date = new Date()): Date {
  const moved = new Date(time);
  moved.setFullYear(day.getFullYear(), day.getMonth(), day.getDate());
  const earliest = earlier ? earlier.getTime() + SECOND_MS : Number.NEGATIVE_INFINITY;
  return new Date(Math.min(Math.max(moved.getTime(), earliest), now.getTime()));
}
