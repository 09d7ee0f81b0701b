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

/** The first of them is on the wire: while the database settles the rows before it, this thread makes more ready. */
const UNANSWERED_PARTS = 2;
/** Conflicts may keep a part long after its answer. */
const UNSETTLED_PARTS = 4;
const LEFT: Outcome = { status: 'fulfilled', value: { pushed: false, transient: true } };

/** One outcome for each row, in order; none for the rows that were not tried after a failure that ends the push. */
export async function pushInParts(
  rows: readonly PendingChange[],
  context: PushContext,
  { onDispatch, onPushed }: PartListener,
): Promise<Outcome[]> {
  const { signal, beforeWrite } = context;
  const parts: Promise<Outcome[]>[] = [];
  /** For each part, whether every request so far got its answer. */
  const answers: Promise<boolean>[] = [];
  for (const part of chunked(rows, BREVAN_PUSH_CHUNK_SIZE)) {
    const earlier = await parts.at(-UNSETTLED_PARTS);
    const areAnswered = await answers.at(-UNANSWERED_PARTS);
    if (areAnswered === false || earlier?.some(({ status }) => status === 'rejected')) break;
    if (signal.aborted) {
      parts.push(Promise.resolve([{ status: 'rejected', reason: new SyncCancelledBeforeSendError() }]));
      break;
    }
    const wave = createPushWave(beforeWrite);
    const seats = part.map(() => joinPushWave(wave));
    const pushes = part.map((change, index) => pushRow(change, context, seats[index]));
    onDispatch(part);
    parts.push(settle(part, pushes, onPushed));
    answers.push(sendInTurn(wave, haveAllArrived(seats, pushes), answers.at(-1), signal));
  }
  const isComplete = (await answers.at(-1)) ?? true;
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
  areEarlierAnswered: Promise<boolean> | undefined,
  signal: AbortSignal,
): Promise<boolean> {
  await isReady;
  const isSent = (await areEarlierAnswered) ?? true;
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
