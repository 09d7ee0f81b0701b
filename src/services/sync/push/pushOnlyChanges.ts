// Pushes chosen changes, and the new records that they refer to, without the rest of the queue: what a session's submit
// needs on the server first.

import { makeConnectionGenerationGuard } from '../../../database/base/connectionGeneration';
import type { PendingChange } from '../../../database/base/types';
import { databaseService } from '../../../database/databaseService';
import { supportSessionId } from '../../accounts/records/supportSession';
import { repairPerformers } from '../repair/repairBeforePush';
import { settleRestoredRows } from '../repair/settleRestoredRows';
import { checkPushIdentity } from './checkPushIdentity';
import { type ChosenChanges, ChosenPush } from './order/ChosenPush';
import { goalDeleteWaits } from './order/goalDeletes';
import { waitForOwingPushes } from './order/pushRuns';
import { splitPushableChanges } from './order/splitPushableChanges';
import { createPushContext } from './PushContext';
import { type HoldTest, readPushHolds } from './pushHeldWork';
import { type QueuedRow, rowKeyOf } from './pushTypes';
import { beginSyncActivity } from './syncActivity';

/**
 * Narrows the queue to the requested changes, the goal deletes they wait for and what the split
 * adds, then sends these through `ChosenPush`. The choice is made twice: first without regard to
 * holds, to learn which rows other pushes may still owe, then on a fresh queue with the holds
 * applied. Held work is only asked about here, never sent. Listing uses the same choice, but
 * neither checks the identity nor waits for other pushes.
 */
export interface PushOnlyOptions {
  /** Also takes the care-plan links of new goals along. */
  withTargetLinks?: boolean;
  /** Has the server's verdict on pushed sessions watched. */
  withValidationPolls?: boolean;
}

/** Rejects on cancellation, and when the credential slot holds another identity. */
export async function pushOnlyChanges(
  changeIds: readonly string[],
  signal: AbortSignal,
  generation: number,
  { withTargetLinks = false, withValidationPolls = false }: PushOnlyOptions = {},
): Promise<void> {
  // Resolves without an error, so the caller can't tell from the promise that nothing was sent.
  if (supportSessionId()) return;
  const startedAt = Date.now();
  const checkGeneration = makeConnectionGenerationGuard(generation);
  const endActivity = beginSyncActivity();
  try {
    await checkPushIdentity(signal);
    await waitForOwingPushes(async () => {
      const queue = await databaseService.getPendingChanges();
      // The test that holds nothing back keeps held rows in the set, so a push that owes one of
      // them is waited for as well.
      const { pushable } = await chooseChanges(changeIds, queue, () => false, withTargetLinks);
      return new Set(pushable.map(rowKeyOf));
    }, signal);
    await repairPerformers(checkGeneration);
    const isHeld = await readPushHolds({ signal, generation, checkGeneration }, false);
    // Read anew, because the pushes waited for and the repair may have changed the queue since the
    // first choice.
    const queue = await databaseService.getPendingChanges();
    const chosen = await chooseChanges(changeIds, queue, isHeld, withTargetLinks);
    const context = createPushContext(signal, generation, startedAt, chosen.pushable);
    await settleRestoredRows(context);
    await new ChosenPush(chosen, context, withValidationPolls).run();
  } finally {
    // Runs on success, failure and cancellation alike; otherwise the activity begun above would
    // stay open after a rejected push.
    endActivity();
  }
}

/** The rows that `pushOnlyChanges` would push, in its order. */
export async function listPushableChanges(
  changeIds: readonly string[],
  { withTargetLinks = false }: Pick<PushOnlyOptions, 'withTargetLinks'> = {},
): Promise<QueuedRow[]> {
  const generation = databaseService.connectionGeneration;
  const checkGeneration = makeConnectionGenerationGuard(generation);
  // Nobody keeps the controller, so this signal never aborts; it only fills the place that the
  // hold options require.
  const { signal } = new AbortController();
  const isHeld = await readPushHolds({ signal, generation, checkGeneration }, false);
  const queue = await databaseService.getPendingChanges();
  const { pushable } = await chooseChanges(changeIds, queue, isHeld, withTargetLinks);
  return pushable.map(({ tableName, recordId }) => ({ tableName, recordId }));
}

async function chooseChanges(
  changeIds: readonly string[],
  queue: readonly PendingChange[],
  isHeld: HoldTest,
  withTargetLinks: boolean,
): Promise<ChosenChanges> {
  // Worked out from the whole queue, before held rows are taken away, so that a wait for a held
  // delete stays known to the push.
  const goalDeletes = goalDeleteWaits(queue);
  // If change `a` waits for goal delete `x`, asking for `a` requests both. When `x` is held, it is
  // still requested but missing from `available`.
  const requested = new Set(changeIds.flatMap((id) => [id, ...(goalDeletes.get(id) ?? [])]));
  const available = queue.filter((change) => !isHeld(change));
  return { ...(await splitPushableChanges(requested, available, withTargetLinks)), goalDeletes };
}
