// Sends a tier that doesn't fit into one request, a request at a time: a long queue neither fills the memory nor keeps
// the interface from its thread. While one request is on the wire, the next is made ready. Once a request fails as a
// whole, the rows after it stay for the next push.

import type { PendingChange } from '../../../database/types';
import { chunked } from '../../../shared/chunked';
import { SyncCancelledBeforeSendError } from '../status/SyncCancelledBeforeSendError';
import {
  closePushWave,
  createPushWave,
  joinPushWave,
  type PushWave,
  type WaveSeat,
} from './brevanPushBatches';
import { BREVAN_PUSH_CHUNK_SIZE } from './brevanPushClient';
import type { PushContext } from './PushContext';
import { pushRow } from './pushRow';
import type { RowPushResult } from './pushTypes';

type Outcome = PromiseSettledResult<RowPushResult>;

export interface PartListener {
  onDispatch: (rows: readonly PendingChange[]) => void;
  onPushed: (rows: readonly PendingChange[]) => void;
}

const LEFT: Outcome = { status: 'fulfilled', value: { pushed: false, transient: true } };

/** One outcome for each row, in order; none for the rows that were not tried after a failure that ends the push. */
export async function pushInParts(
  rows: readonly PendingChange[],
  context: PushContext,
  { onDispatch, onPushed }: PartListener,
): Promise<Outcome[]> {
  const { signal, beforeWrite } = context;
  const parts: Promise<Outcome[]>[] = [];
  let request: { wave: PushWave; answered: Promise<void> } | null = null;
  const hasRequestFailed = async () => {
    await request?.answered;
    return request?.wave.hasFailed ?? false;
  };
  for (const part of chunked(rows, BREVAN_PUSH_CHUNK_SIZE)) {
    const earlier = await parts.at(-2);
    if (earlier?.some(({ status }) => status === 'rejected')) break;
    if (signal.aborted) {
      parts.push(Promise.resolve([{ status: 'rejected', reason: new SyncCancelledBeforeSendError() }]));
      break;
    }
    const wave = createPushWave(beforeWrite);
    const seats = part.map(() => joinPushWave(wave));
    const pushes = part.map((change, index) => pushRow(change, context, seats[index]));
    onDispatch(part);
    parts.push(settle(part, pushes, onPushed));
    await haveAllArrived(seats, pushes);
    if (await hasRequestFailed()) {
      void closePushWave(wave, false);
      break;
    }
    request = { wave, answered: closePushWave(wave, !signal.aborted) };
  }
  const isLeft = await hasRequestFailed();
  const outcomes = (await Promise.all(parts)).flat();
  if (!isLeft) return outcomes;
  return rows.map((_, index) => {
    const outcome = outcomes[index];
    return !outcome || (!signal.aborted && wasNotSent(outcome)) ? LEFT : outcome;
  });
}

const wasNotSent = (outcome: Outcome): boolean =>
  outcome.status === 'rejected' && outcome.reason instanceof SyncCancelledBeforeSendError;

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
