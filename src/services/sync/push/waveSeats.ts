import type { WaveSeat } from './brevanPushBatches';
import type { PushHold } from './pushHolds';

const seats = new WeakMap<PushHold, WaveSeat>();

export function assignWave(hold: PushHold, seat: WaveSeat): void {
  seats.set(hold, seat);
}

/** Only the row's first request travels in the wave: a second one would wait for a wave that waits for the row. */
export function takeWave(hold: PushHold | undefined): WaveSeat | null {
  const seat = hold && seats.get(hold);
  if (hold) seats.delete(hold);
  return seat ?? null;
}
