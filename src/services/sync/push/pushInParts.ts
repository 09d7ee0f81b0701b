// Sends a tier that doesn't fit into one request, a request at a time: a long queue neither fills the memory nor keeps
// the interface from its thread. While the rows of one request are settled, those of the next are read. Once a request
// fails as a whole, the rows after it stay for the next push.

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

export interface PartListener {
  onDispatch: (rows: readonly PendingChange[]) => void;
  onPushed: (rows: readonly PendingChange[]) => void;
}

/** One outcome for each row, in order; none for the rows that were not tried after a failure that ends the push. */
export async function pushInParts(
  rows: readonly PendingChange[],
  context: PushContext,
  { onDispatch, onPushed }: PartListener,
): Promise<Outcome[]> {
  const parts: Promise<Outcome[]>[] = [];
  let hasRequestFailed = false;
  for (const part of chunked(rows, BREVAN_PUSH_CHUNK_SIZE)) {
    const earlier = await parts.at(-2);
    if (hasRequestFailed || earlier?.some(({ status }) => status === 'rejected')) break;
    if (context.signal.aborted) {
      parts.push(Promise.resolve([{ status: 'rejected', reason: new SyncCancelledBeforeSendError() }]));
      break;
    }
    const wave = createPushWave(context.beforeWrite);
    const seats = part.map(() => joinPushWave(wave));
    const pushes = part.map((change, index) => pushRow(change, context, seats[index]));
    onDispatch(part);
    parts.push(settle(part, pushes, onPushed));
    await haveAllArrived(seats, pushes);
    await closePushWave(wave, !context.signal.aborted);
    hasRequestFailed = wave.hasFailed;
  }
  const outcomes = (await Promise.all(parts)).flat();
  return hasRequestFailed ? [...outcomes, ...rows.slice(outcomes.length).map(() => LEFT)] : outcomes;
}

async function settle(
  part: readonly PendingChange[],
  pushes: readonly Promise<RowPushResult>[],
  onPushed: PartListener['onPushed'],
): Promise<Outcome[]> {
  const outcomes = await Promise.allSettled(pushes);
  onPushed(
    part.filter((_, index) => {
      const outcome = outcomes[index];
      return outcome?.status === 'fulfilled' && outcome.value.pushed;
    }),
  );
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
