// Sends chosen changes in the order in which the server needs them. After a failure nothing goes that may need what failed.

import type { PendingChange } from '../../../../database/base/types';
import { throwIfSyncCancelled } from '../../status/cancellation';
import type { PushContext } from '../PushContext';
import type { PostPushCallback, RowPushResult } from '../pushTypes';
import { pushRow } from '../rows/pushRow';
import type { GoalDeleteWaits } from './goalDeletes';
import { findSubmitsAheadOfData } from './planPush';
import { HELD_SUBMITTED_ASSIGNMENT_PRIORITY, priorityAfterGoalDelete, tablePriority } from './pushTables';
import { OWED_PARENT_BOOST, type PushableChanges, tablesHeldByParked } from './splitPushableChanges';

export interface ChosenChanges extends PushableChanges {
  goalDeletes: GoalDeleteWaits;
}

/**
 * One instance serves one run: what was pushed, what failed and which tables are held builds up
 * from tier to tier and is never reset.
 */
export class ChosenPush {
  /**
   * A copy, because failures add tables during the run and the caller's list must stay as it was.
   */
  private readonly heldTables: Set<string>;
  private readonly pushedIds = new Set<string>();
  /**
   * A set, so a callback object that several rows hand over runs once.
   */
  private readonly callbacks = new Set<PostPushCallback>();
  private hasFailed = false;

  /** `withValidationPolls`: has the server's verdict on pushed sessions watched. */
  constructor(
    private readonly chosen: ChosenChanges,
    private readonly context: PushContext,
    private readonly withValidationPolls: boolean,
  ) {
    this.heldTables = new Set(chosen.held);
  }

  async run(): Promise<void> {
    const { pushable } = this.chosen;
    const submits = await findSubmitsAheadOfData(pushable);
    const priorityOf = (change: PendingChange) => this.priorityOf(change, submits.has(change.id));
    try {
      // Rows of equal priority form one tier, and the lowest number goes first. The comparator is
      // needed because a plain sort compares as text and would put 10 before 9.
      for (const priority of [...new Set(pushable.map(priorityOf))].sort((a, b) => a - b)) {
        throwIfSyncCancelled(this.context.signal);
        this.context.beforeWrite();
        // Asked again for each tier, so that failures and finished goal deletes of earlier tiers
        // count.
        const sendable = pushable.filter(
          (change) => priorityOf(change) === priority && this.isSendable(change),
        );
        // The server takes no more data of a session that it holds as submitted.
        const early = await findSubmitsAheadOfData(sendable.filter(({ id }) => submits.has(id)));
        // A submit still ahead of its data among what is sendable now stays queued, for instance
        // when a failure has just held that data back.
        await this.push(sendable.filter(({ id }) => !early.has(id)));
      }
    } finally {
      // Callbacks of rows that did go out run even when a later tier throws or the sync is
      // cancelled.
      for (const { run } of this.callbacks) run();
    }
  }

  /**
   * The first match wins: a change that waits for goal deletes takes their follow-up priority even
   * if it is also a submit or owed. Subtracting the boost moves an owed row to an earlier tier.
   */
  private priorityOf({ id, tableName }: PendingChange, isSubmitAheadOfData: boolean): number {
    const { goalDeletes, owed } = this.chosen;
    if (goalDeletes.has(id)) return priorityAfterGoalDelete(tableName);
    if (isSubmitAheadOfData) return HELD_SUBMITTED_ASSIGNMENT_PRIORITY;
    return tablePriority(tableName) - (owed.has(id) ? OWED_PARENT_BOOST : 0);
  }

  private isSendable({ id, tableName, operation }: PendingChange): boolean {
    if (this.context.sweptIds.has(id)) return false;
    const goalDeletes = [...(this.chosen.goalDeletes.get(id) ?? [])];
    // Each goal delete that this change waits for must have been pushed in this run. A change that
    // waits for none passes.
    if (!goalDeletes.every((goalDelete) => this.pushedIds.has(goalDelete))) return false;
    // Deletes still go after a failure and from held tables.
    return operation === 'delete' || (!this.hasFailed && !this.heldTables.has(tableName));
  }

  private async push(rows: readonly PendingChange[]): Promise<void> {
    const outcomes = await Promise.allSettled(rows.map((change) => pushRow(change, this.context)));
    for (const [index, outcome] of outcomes.entries()) {
      const change = rows[index];
      if (!change) continue;
      // The whole tier has ended by now. The first rejection in row order ends the run, and the
      // rows after it are not recorded.
      if (outcome.status === 'rejected') throw outcome.reason;
      this.keepCallbacks(change, outcome.value);
      if (outcome.value.pushed) this.pushedIds.add(change.id);
      else if (change.operation !== 'delete') this.holdBackAfter(change);
    }
  }

  private keepCallbacks(
    { operation }: PendingChange,
    { pushed, postPushCallbacks = [] }: RowPushResult,
  ): void {
    for (const callback of postPushCallbacks) {
      const isUpload = callback.kind === 'signatureUploads';
      // Signature uploads need a pushed row that isn't a delete. Callbacks of other kinds depend
      // on the polling option alone, even if the row wasn't pushed.
      if (isUpload ? pushed && operation !== 'delete' : this.withValidationPolls)
        this.callbacks.add(callback);
    }
  }

  private holdBackAfter(failed: PendingChange): void {
    // A failed owed row holds back just the tables that may depend on it; any other failed insert
    // or update stops all later ones.
    if (!this.chosen.owed.has(failed.id)) this.hasFailed = true;
    else for (const table of tablesHeldByParked([failed])) this.heldTables.add(table);
  }
}
