// Sends a tier that doesn't fit into one request, a request at a time: a long queue neither fills the memory nor keeps
// the interface from its thread. While one request is on the wire, the next is made ready. Once a request fails as a
// whole, the rows after it stay for the next push.

import type { PendingChange } from '../../../database/types';
import { chunked } from '../../../shared/chunked';
import { SyncCancelledBeforeSendError } from '../status/SyncCancelledBeforeSendError';
import { closePushWave, createPushWave, type PushWave, WaveSeat } from './brevanPushBatches';
import { BREVAN_PUSH_CHUNK_SIZE } from './brevanPushClient';
import type { PushContext } from './PushContext';
import { pushRow } from './pushRow';
import type { RowPushResult } from './pushTypes';

type Outcome = PromiseSettledResult<RowPushResult>;

export interface PartListener {
  onDispatch: (rows: readonly PendingChange[]) => void;
  onPushed: (rows: readonly PendingChange[]) => void;
}

/** One is made ready, one is on the wire, and one is settled by its answer. */
const PARTS_AT_ONCE = 3;
const LEFT: Outcome = { status: 'fulfilled', value: { pushed: false, transient: true } };

/** One outcome for each row, in order; none for the rows that were not tried after a failure that ends the push. */
export async function pushInParts(
  rows: readonly PendingChange[],
  context: PushContext,
  { onDispatch, onPushed }: PartListener,
): Promise<Outcome[]> {
  const { signal, beforeWrite } = context;
  const parts: Promise<Outcome[]>[] = [];
  /** Whether every request so far got its answer. */
  let areAnswered = Promise.resolve(true);
  for (const part of chunked(rows, BREVAN_PUSH_CHUNK_SIZE)) {
    const earlier = await parts.at(-PARTS_AT_ONCE);
    if (earlier?.some((outcome) => outcome.status === 'rejected')) break;
    if (signal.aborted) {
      parts.push(Promise.resolve([{ status: 'rejected', reason: new SyncCancelledBeforeSendError() }]));
      break;
    }
    const wave = createPushWave(beforeWrite);
    const seats = part.map(() => new WaveSeat(wave));
    const pushes = part.map((change, index) => pushRow(change, context, seats[index]));
    onDispatch(part);
    parts.push(settle(part, pushes, onPushed));
    areAnswered = sendInTurn(wave, haveAllArrived(seats, pushes), areAnswered, signal);
  }
  const isComplete = await areAnswered;
  const outcomes = (await Promise.all(parts)).flat();
  if (isComplete) return outcomes;
  return rows.map((_, index) => {
    const outcome = outcomes[index];
    return !outcome || (!signal.aborted && wasNotSent(outcome)) ? LEFT : outcome;
  });
}

/** One request at a time, in the order of the parts. False when this one or one before it failed. */
async function sendInTurn(
  wave: PushWave,
  isReady: Promise<unknown>,
  areEarlierAnswered: Promise<boolean>,
  signal: AbortSignal,
): Promise<boolean> {
  await isReady;
  const isSent = await areEarlierAnswered;
  await closePushWave(wave, isSent && !signal.aborted);
  return isSent && !wave.hasFailed;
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
