// Pushes chosen changes, and the new records that they refer to, without the rest of the queue: what a session's submit
// needs on the server first.

import { makeConnectionGenerationGuard } from '../../../database/connectionGeneration';
import { databaseService } from '../../../database/databaseService';
import type { PendingChange } from '../../../database/types';
import { supportSessionId } from '../../accounts/supportSession';
import { stampBlankPerformer } from '../repair/stampBlankPerformer';
import { throwIfSyncCancelled } from '../status/cancellation';
import { checkPushIdentity } from './checkPushIdentity';
import { type GoalDeleteWaits, goalDeleteWaits } from './goalDeletes';
import { createPushContext, type PushContext } from './PushContext';
import { findSubmitsAheadOfData } from './planPush';
import { type HoldTest, readPushHolds } from './pushHeldWork';
import { pushRow } from './pushRow';
import { waitForOwingPushes } from './pushRuns';
import { HELD_SUBMITTED_ASSIGNMENT_PRIORITY, priorityAfterGoalDelete, tablePriority } from './pushTables';
import { type PostPushCallback, type QueuedRow, rowKeyOf } from './pushTypes';
import {
  OWED_PARENT_BOOST,
  type PushableChanges,
  splitPushableChanges,
  tablesHeldByParked,
} from './splitPushableChanges';
import { beginSyncActivity } from './syncActivity';

export interface PushOnlyOptions {
  /** Also takes the care-plan links of new goals along. */
  withTargetLinks?: boolean;
  /** Has the server's verdict on pushed sessions watched. */
  withValidationPolls?: boolean;
}

interface ChosenChanges extends PushableChanges {
  goalDeletes: GoalDeleteWaits;
}

/** Rejects on cancellation, and when the credential slot holds another identity. */
export async function pushOnlyChanges(
  changeIds: readonly string[],
  signal: AbortSignal,
  generation: number,
  { withTargetLinks = false, withValidationPolls = false }: PushOnlyOptions = {},
): Promise<void> {
  if (supportSessionId()) return;
  const startedAt = Date.now();
  const checkGeneration = makeConnectionGenerationGuard(generation);
  const endActivity = beginSyncActivity();
  try {
    await checkPushIdentity(signal);
    await waitForOwingPushes(async () => {
      const queue = await databaseService.getPendingChanges();
      const { pushable } = await chooseChanges(changeIds, queue, () => false, withTargetLinks);
      return new Set(pushable.map(rowKeyOf));
    }, signal);
    checkGeneration();
    await stampBlankPerformer(undefined, checkGeneration);
    const isHeld = await readPushHolds({ signal, generation, checkGeneration }, false);
    const queue = await databaseService.getPendingChanges();
    const chosen = await chooseChanges(changeIds, queue, isHeld, withTargetLinks);
    const allKeys = new Set(chosen.pushable.map(rowKeyOf));
    const context = createPushContext(signal, generation, startedAt, allKeys);
    await pushInOrder(chosen, context, withValidationPolls);
  } finally {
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
  const goalDeletes = goalDeleteWaits(queue);
  const requested = new Set(changeIds.flatMap((id) => [id, ...(goalDeletes.get(id) ?? [])]));
  const available = queue.filter((change) => !isHeld(change));
  return { ...(await splitPushableChanges(requested, available, withTargetLinks)), goalDeletes };
}

async function pushInOrder(
  { pushable, owed, held, goalDeletes }: ChosenChanges,
  context: PushContext,
  withValidationPolls: boolean,
): Promise<void> {
  const submits = await findSubmitsAheadOfData(pushable);
  const priorityOf = ({ id, tableName }: PendingChange) => {
    if (goalDeletes.has(id)) return priorityAfterGoalDelete(tableName);
    if (submits.has(id)) return HELD_SUBMITTED_ASSIGNMENT_PRIORITY;
    return tablePriority(tableName) - (owed.has(id) ? OWED_PARENT_BOOST : 0);
  };
  const heldTables = new Set(held);
  const pushedIds = new Set<string>();
  const callbacks = new Set<PostPushCallback>();
  let hasFailed = false;
  const isSendable = ({ id, tableName, operation }: PendingChange) =>
    !context.sweptIds.has(id) &&
    [...(goalDeletes.get(id) ?? [])].every((goalDelete) => pushedIds.has(goalDelete)) &&
    (operation === 'delete' || (!hasFailed && !heldTables.has(tableName)));

  try {
    for (const priority of [...new Set(pushable.map(priorityOf))].sort((a, b) => a - b)) {
      throwIfSyncCancelled(context.signal);
      context.beforeWrite();
      const sendable = pushable.filter((change) => priorityOf(change) === priority && isSendable(change));
      // The server takes no more data of a session that it holds as submitted.
      const early = await findSubmitsAheadOfData(sendable.filter(({ id }) => submits.has(id)));
      const rows = sendable.filter(({ id }) => !early.has(id));
      const outcomes = await Promise.allSettled(rows.map((change) => pushRow(change, context)));
      for (const [index, outcome] of outcomes.entries()) {
        const change = rows[index];
        if (!change) continue;
        if (outcome.status === 'rejected') throw outcome.reason;
        const { pushed, postPushCallbacks = [] } = outcome.value;
        for (const callback of postPushCallbacks) {
          const isUpload = callback.kind === 'signatureUploads';
          if (isUpload ? pushed && change.operation !== 'delete' : withValidationPolls)
            callbacks.add(callback);
        }
        if (pushed) pushedIds.add(change.id);
        else if (change.operation === 'delete') continue;
        else if (owed.has(change.id)) for (const table of tablesHeldByParked([change])) heldTables.add(table);
        else hasFailed = true;
      }
    }
  } finally {
    for (const { run } of callbacks) run();
  }
}
