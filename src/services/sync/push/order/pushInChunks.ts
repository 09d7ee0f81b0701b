// Sends a tier that doesn't fit into one request, a request at a time: a long queue neither fills the memory nor keeps
// the interface from its thread. While one request is on the wire, the next is made ready. Once a request fails as a
// whole, the rows after it stay for the next push.

import type { PendingChange } from '../../../../database/base/types';
import { chunked } from '../../../../shared/chunked';
import { SyncCancelledBeforeSendError, wasNotSent } from '../../status/SyncCancelledBeforeSendError';
import type { PushContext } from '../PushContext';
import { closePushWave, createPushWave, type PushWave } from '../platform/brevanPushBatches';
import { BREVAN_PUSH_CHUNK_SIZE } from '../platform/brevanPushClient';
import { LEFT_QUEUED, type RowOutcome } from '../pushTypes';
import { SettleTurns } from './SettleTurns';
import { pushChunk } from './TablePush';

export interface ChunkListener {
  onDispatch: (rows: readonly PendingChange[]) => void;
  onPushed: (rows: readonly PendingChange[]) => void;
}

/** The first of these chunks is on the wire: while the database settles the rows before it, this thread makes more ready. */
const UNANSWERED_CHUNKS = 8;
/** Conflicts may keep a chunk long after its answer. */
const UNSETTLED_CHUNKS = 12;

/** One outcome for each row, in order; none for the rows that were not tried after a failure that ends the push. */
export async function pushInChunks(
  rows: readonly PendingChange[],
  context: PushContext,
  { onDispatch, onPushed }: ChunkListener,
): Promise<RowOutcome[]> {
  const { signal, beforeWrite } = context;
  const pushes: Promise<RowOutcome[]>[] = [];
  const settleTurns = new SettleTurns();
  /** For each chunk, whether every request so far got its answer. */
  const answers: Promise<boolean>[] = [];
  const tellPushed = (chunk: readonly PendingChange[], outcomes: RowOutcome[]) => {
    onPushed(chunk.filter((_, index) => isPushed(outcomes[index])));
    return outcomes;
  };
  for (const chunk of chunked(rows, BREVAN_PUSH_CHUNK_SIZE)) {
    const earlier = await pushes.at(-UNSETTLED_CHUNKS);
    const areAnswered = await answers.at(-UNANSWERED_CHUNKS);
    if (areAnswered === false || earlier?.some(({ status }) => status === 'rejected')) break;
    if (signal.aborted) {
      pushes.push(Promise.resolve([{ status: 'rejected', reason: new SyncCancelledBeforeSendError() }]));
      break;
    }
    const wave = createPushWave(beforeWrite);
    const { areInWave, outcomes } = pushChunk(chunk, context, wave, settleTurns);
    onDispatch(chunk);
    pushes.push(outcomes.then((found) => tellPushed(chunk, found)));
    answers.push(sendInTurn(wave, areInWave, answers.at(-1), signal));
  }
  const isComplete = (await answers.at(-1)) ?? true;
  settleTurns.end();
  const outcomes = (await Promise.all(pushes)).flat();
  if (isComplete) return outcomes;
  return rows.map((_, index) => {
    const outcome = outcomes[index];
    return !outcome || (!signal.aborted && wasNotSent(outcome)) ? LEFT_QUEUED : outcome;
  });
}

/** One request at a time, in the order of the chunks. False when this one or one before it failed. */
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

const isPushed = (outcome: RowOutcome | undefined): boolean =>
  outcome?.status === 'fulfilled' && outcome.value.pushed;
