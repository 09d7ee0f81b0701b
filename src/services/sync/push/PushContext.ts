// What the steps of one push share: how to stop it, and what it has found out about its rows.

import { makeConnectionGenerationGuard } from '../../../database/base/connectionGeneration';
import type { PendingChange } from '../../../database/base/types';
import type { BeforeWriteCheck } from '../syncParts';
import type { PushHold } from './order/pushHolds';
import { type QueuedRow, rowKeyOf } from './pushTypes';

export interface PushContext {
  readonly signal: AbortSignal;
  /** The connection generation that the push works on. */
  readonly generation: number;
  readonly startedAt: number;
  /** Throws once that connection is closing or gone: runs right before each write. */
  readonly beforeWrite: BeforeWriteCheck;
  /** Ids of queue rows that the refusal of another row took along. */
  readonly sweptIds: Set<string>;
  /** Whether the row with this key is one that the push may send. */
  readonly maySend: (key: string) => boolean;
  /** One answer for each missing parent, shared by the rows that refer to it. */
  readonly parentChecks: Map<string, Promise<boolean>>;
}

/** One row on its way, under the hold that its push took. */
export interface RowPush {
  readonly context: PushContext;
  readonly change: PendingChange;
  readonly hold: PushHold;
}

export function createPushContext(
  signal: AbortSignal,
  generation: number,
  startedAt: number,
  rows: readonly QueuedRow[],
): PushContext {
  let keys: ReadonlySet<string> | undefined;
  return {
    signal,
    generation,
    startedAt,
    beforeWrite: makeConnectionGenerationGuard(generation),
    sweptIds: new Set(),
    maySend(key) {
      keys ??= new Set(rows.map(rowKeyOf));
      return keys.has(key);
    },
    parentChecks: new Map(),
  };
}
