const SECOND_MS = 1_000;

export interface Neighbours {
  /** The change before, and the one after; each missing at the end of the row. */
  readonly earlier?: Date;
  readonly later?: Date;
}

/** The same time on another day. The order of the changes stays, as the newest one tells the phase, and none is in the future. */
export function withDay(time: Date, day: Date, { earlier, later }: Neighbours, now: Date = new Date()): Date {
  const moved = new Date(time);
  moved.setFullYear(day.getFullYear(), day.getMonth(), day.getDate());
  const earliest = earlier ? earlier.getTime() + SECOND_MS : Number.NEGATIVE_INFINITY;
  const latest = later ? later.getTime() - SECOND_MS : now.getTime();
  return new Date(Math.min(Math.max(moved.getTime(), earliest), latest));
}
