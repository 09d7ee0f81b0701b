// Gathers the changes of concurrent callers into shared requests. A wave holds the changes of several tiers back until
// it closes, so that they travel in one request in their order.

import { GUID_PATTERN } from '../../../../ground/ids/ids';
import { logger } from '../../../../ground/logger/logger';
import type { PushChange, PushResult } from '../../../http/pushLines';
import { httpStatusOf, rethrowIfCancelled } from '../../../http/requestErrors';
import { SyncCancelledBeforeSendError } from '../../status/SyncCancelledBeforeSendError';
import {
  BREVAN_PUSH_CHUNK_SIZE,
  type BrevanPushOptions,
  isRefusalOfOne,
  postBrevanPushChunks,
} from './brevanPushClient';

/** A batch goes out once no change has joined it for this long. */
const QUIET_MS = 10;

export interface HeldChange {
  change: PushChange;
  /** Asked right before the change is sent; false drops it unsent. */
  stillHeld?: () => boolean;
}

export interface EnqueueOptions extends BrevanPushOptions {
  wave?: WaveSeat | null;
}

/** Null when the change got no answer or was dropped unsent. */
export type PushAnswer = PromiseSettledResult<PushResult | null>;

interface Waiter extends HeldChange {
  /** To be called once. */
  settle: (answer: PushAnswer) => void;
}

interface Batch {
  options: BrevanPushOptions;
  waiters: Waiter[];
  timer?: ReturnType<typeof setTimeout>;
}

export interface PushWave {
  closed: boolean;
  batch: Batch | null;
  beforeSend?: () => void;
  /** A request failed as a whole, and not because of one of its changes. */
  hasFailed: boolean;
}

/** The place that one change takes in a wave. */
export class WaveSeat {
  private hasArrived = false;
  private listener?: () => void;

  constructor(readonly wave: PushWave) {}

  arrive(): void {
    this.hasArrived = true;
    this.listener?.();
  }

  /** Also tells of an arrival that was earlier. */
  onArrival(listener: () => void): void {
    if (this.hasArrived) listener();
    else this.listener = listener;
  }
}

const log = logger.child('BrevanPush');
let pending: Batch | null = null;

/** The change's answer; null when it got none or was dropped unsent. */
export function enqueueBrevanPushChange(
  change: PushChange,
  { stillHeld, ...options }: EnqueueOptions & Pick<HeldChange, 'stillHeld'>,
): Promise<PushResult | null> {
  return new Promise((resolve, reject) => {
    const settle = (answer: PushAnswer) =>
      answer.status === 'fulfilled' ? resolve(answer.value) : reject(answer.reason);
    enqueue({ change, stillHeld, settle }, options);
  });
}

/**
 * For a long push: one promise for all of these changes. Gives one answer for each, in order; a change that was refused
 * before the push was cancelled stays refused.
 */
export function enqueueBrevanPushChanges(
  changes: readonly HeldChange[],
  options: EnqueueOptions,
): Promise<PushAnswer[]> {
  return new Promise((resolve) => {
    const answers: PushAnswer[] = Array(changes.length);
    let openCount = changes.length;
    if (openCount === 0) resolve(answers);
    for (const [index, { change, stillHeld }] of changes.entries()) {
      const settle = (answer: PushAnswer) => {
        answers[index] = answer.status === 'fulfilled' ? answer : orCancelled(answer, options.signal);
        openCount -= 1;
        if (openCount === 0) resolve(answers);
      };
      enqueue({ change, stillHeld, settle }, options);
    }
  });
}

function orCancelled(answer: PromiseRejectedResult, signal: AbortSignal | undefined): PromiseRejectedResult {
  try {
    rethrowIfCancelled(answer.reason, signal);
    return answer;
  } catch (reason) {
    return { status: 'rejected', reason };
  }
}

function enqueue(waiter: Waiter, options: EnqueueOptions): void {
  const { t, id } = waiter.change;
  const { wave: seat } = options;
  if (!GUID_PATTERN.test(id)) {
    waiter.settle(answerOf({ t, id, error: 'id is not a GUID', code: 'invalid_id' }));
  } else if (seat && !seat.wave.closed && (!seat.wave.batch || hasSameOptions(seat.wave.batch, options))) {
    seat.wave.batch ??= createBatch(options);
    seat.wave.batch.waiters.push(waiter);
    seat.arrive();
  } else {
    joinPendingBatch(waiter, options);
  }
}

export function createPushWave(beforeSend?: () => void): PushWave {
  return { closed: false, batch: null, beforeSend, hasFailed: false };
}

/** Gives a change its place in the wave. */
export const joinPushWave = (wave: PushWave): WaveSeat => new WaveSeat(wave);

/** Ends once every change has its answer. Without `send`, whoever waits in the wave learns that nothing was sent. */
export async function closePushWave(wave: PushWave, send = true): Promise<void> {
  wave.closed = true;
  const { batch } = wave;
  wave.batch = null;
  if (!batch) return;
  let isCancelled = !send;
  try {
    if (send) wave.beforeSend?.();
  } catch {
    isCancelled = true;
  }
  if (!isCancelled) await sendBatch(batch, wave);
  else for (const { settle } of batch.waiters) settle(failedWith(new SyncCancelledBeforeSendError()));
}

function joinPendingBatch(waiter: Waiter, options: EnqueueOptions): void {
  if (pending && !hasSameOptions(pending, options)) void sendPending();
  pending ??= createBatch(options);
  pending.waiters.push(waiter);
  clearTimeout(pending.timer);
  if (pending.waiters.length >= BREVAN_PUSH_CHUNK_SIZE) void sendPending();
  else pending.timer = setTimeout(sendPending, QUIET_MS);
}

async function sendPending(): Promise<void> {
  const batch = pending;
  pending = null;
  if (batch) await sendBatch(batch);
}

/** Settles every waiter; never rejects. */
async function sendBatch({ options, waiters, timer }: Batch, wave?: PushWave): Promise<void> {
  clearTimeout(timer);
  const open = waiters.filter(isStillHeld);
  let answered = 0;
  try {
    await postBrevanPushChunks(
      open.map(({ change }) => change),
      {
        ...options,
        onChunkAnswered: (firstIndex, results) => {
          for (const [index, result] of results.entries()) open[firstIndex + index]?.settle(answerOf(result));
          answered = firstIndex + results.length;
        },
      },
    );
  } catch (error) {
    const rest = open.slice(answered);
    if (isRefusalOfOne(error) && rest.length > 1) {
      const count = rest.length;
      log.note(
        `brevan push batch of ${count} refused (${httpStatusOf(error)}) — resending its rows one at a time`,
      );
      await sendOneByOne(rest, options);
      return;
    }
    if (wave) wave.hasFailed = true;
    for (const { settle } of rest) settle(failedWith(error));
  }
}

/** One malformed or oversized change must not keep the others of its batch from the server. */
async function sendOneByOne(waiters: readonly Waiter[], options: BrevanPushOptions): Promise<void> {
  for (const waiter of waiters) {
    if (!isStillHeld(waiter)) continue;
    try {
      const [result] = await postBrevanPushChunks([waiter.change], options);
      waiter.settle(answerOf(result ?? null));
    } catch (error) {
      waiter.settle(failedWith(error));
    }
  }
}

function isStillHeld({ stillHeld, settle }: Waiter): boolean {
  if (stillHeld?.() !== false) return true;
  settle(answerOf(null));
  return false;
}

const answerOf = (value: PushResult | null): PushAnswer => ({ status: 'fulfilled', value });

const failedWith = (reason: unknown): PushAnswer => ({ status: 'rejected', reason });

const createBatch = ({ orgId, signal, expectSubject }: BrevanPushOptions): Batch => ({
  options: { orgId, signal, expectSubject },
  waiters: [],
});

const hasSameOptions = ({ options }: Batch, { orgId, signal, expectSubject }: BrevanPushOptions): boolean =>
  options.orgId === orgId && options.signal === signal && options.expectSubject === expectSubject;
