import type { WaveSeat } from '../platform/brevanPushBatches';
import type { RowPushResult } from '../pushTypes';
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

/** Ends once each row waits in the wave or is through; false when some didn't come to the wave. */
export function haveAllArrived(
  seats: readonly (WaveSeat | null)[],
  pushes: readonly Promise<RowPushResult>[],
): Promise<boolean> {
  return new Promise((resolve) => {
    const expected = new Set(pushes);
    let areAllInWave = true;
    const settle = (push: Promise<RowPushResult>, isInWave: boolean) => {
      if (!expected.delete(push)) return;
      areAllInWave &&= isInWave;
      if (expected.size === 0) resolve(areAllInWave);
    };
    for (const [index, push] of pushes.entries()) {
      const leave = () => settle(push, false);
      push.then(leave, leave);
      seats[index]?.onArrival(() => settle(push, true));
    }
    if (expected.size === 0) resolve(true);
  });
}
