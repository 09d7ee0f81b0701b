// Sends a tier that doesn't fit into one request, a request at a time: a long queue neither fills the memory nor keeps
// the interface from its thread. Once a request fails as a whole, the rows after it stay for the next push.

import type { PendingChange } from '../../../database/types';
import { chunked } from '../../../shared/chunked';
import { SyncCancelledBeforeSendError } from '../status/SyncCancelledBeforeSendError';
import { closePushWave, createPushWave, joinPushWave, type WaveSeat } from './brevanPushBatches';
import { BREVAN_PUSH_CHUNK_SIZE } from './brevanPushClient';
import type { PushContext } from './PushContext';
import { pushRow } from './pushRow';
import type { RowPushResult } from './pushTypes';

type Outcome = PromiseSettledResult<RowPushResult>;

const LEFT: Outcome = { status: 'fulfilled', value: { pushed: false, transient: true } };

/** One outcome for each row, in order, up to the first that ends the push. */
export async function pushInParts(
  rows: readonly PendingChange[],
  context: PushContext,
  onDispatch: (rows: readonly PendingChange[]) => void,
): Promise<Outcome[]> {
  const outcomes: Outcome[] = [];
  for (const part of chunked(rows, BREVAN_PUSH_CHUNK_SIZE)) {
    if (context.signal.aborted) {
      return [...outcomes, { status: 'rejected', reason: new SyncCancelledBeforeSendError() }];
    }
    const wave = createPushWave(context.beforeWrite);
    const seats = part.map(() => joinPushWave(wave));
    const pushes = part.map((change, index) => pushRow(change, context, seats[index]));
    onDispatch(part);
    await haveAllArrived(seats, pushes);
    closePushWave(wave, !context.signal.aborted);
    const settled = await Promise.allSettled(pushes);
    outcomes.push(...settled);
    if (settled.some(({ status }) => status === 'rejected')) return outcomes;
    if (wave.hasFailed) return [...outcomes, ...rows.slice(outcomes.length).map(() => LEFT)];
  }
  return outcomes;
}

/** Ends once each row waits in the wave or is through; false when some didn't come to the wave. */
export async function haveAllArrived(
  seats: readonly (WaveSeat | null)[],
  pushes: readonly Promise<RowPushResult>[],
): Promise<boolean> {
  const arrivals = await Promise.all(
    pushes.map((push, index) =>
      Promise.race([
        push.then(
          () => false,
          () => false,
        ),
        seats[index]?.arrived.then(() => true) ?? false,
      ]),
    ),
  );
  return arrivals.every(Boolean);
}
