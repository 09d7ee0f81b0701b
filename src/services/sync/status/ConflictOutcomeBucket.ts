// The counts of one table on one push route, and the form in which they are sent.

import { type ColumnClass, columnClassOf, summarizeColumns } from './columnClasses';

/**
 * Why an edit was given up. Each cause has its own counter in droppedBy and its own field in
 * toData.
 */
export type DropCause = 'merge' | 'submitted' | 'locked' | 'business_rule';

/** Columns counted by class; each name is told once. */
class ColumnTally {
  /**
   * Goes up with every column added, while the names are kept once in lower case: adding 'Note'
   * and then 'note' counts 2 but lists one name.
   */
  private readonly counts: Record<ColumnClass, number> = { trial_value: 0, clinical: 0, other: 0 };
  private readonly names = new Set<string>();

  add(columns: Iterable<string>): void {
    for (const column of columns) {
      this.counts[columnClassOf(column)] += 1;
      this.names.add(column.toLowerCase());
    }
  }

  /**
   * The prefix keeps the tallies apart in one flat record: 'dropped' gives
   * 'dropped_clinical_columns_count', for example.
   */
  countFields(prefix: string): Record<string, number> {
    return {
      [`${prefix}_trial_value_columns_count`]: this.counts.trial_value,
      [`${prefix}_clinical_columns_count`]: this.counts.clinical,
      [`${prefix}_other_columns_count`]: this.counts.other,
    };
  }

  summary(): string {
    return summarizeColumns(this.names);
  }
}

/**
 * Collects counts until toData reads them. Most are raised directly on the public fields, but
 * drops go through countDrop, which remembers the columns of each change.
 */
export class ConflictOutcomeBucket {
  /** What re-sends after a conflict did to the server's values. */
  readonly resend = { reverting: 0, ownEdit: 0, unattributed: 0, identical: 0, uncompared: 0 };
  readonly reverted = new ColumnTally();

  readonly dropped = new ColumnTally();
  readonly droppedBy: Record<DropCause, number> = { merge: 0, submitted: 0, locked: 0, business_rule: 0 };

  readonly noBase = { insert: 0, update: 0 };
  versionlessDeletes = 0;

  readonly pullStamp = new ColumnTally();
  readonly pullStamps = { clash: 0, unknown: 0 };

  /** The columns already counted of each change whose edits were dropped. */
  private readonly droppedColumnsOf = new Map<string, Set<string>>();

  /**
   * The cause is counted at each call, a column once per change. If change A loses 'Note' and
   * 'note' to 'merge', then 'note' and 'plan' to 'locked', both causes stand at 1, and the tally
   * has two columns, 'note' and 'plan'.
   */
  countDrop(cause: DropCause, columns: Iterable<string>, changeId: string): void {
    const counted = this.droppedColumnsOf.get(changeId) ?? new Set<string>();
    this.droppedColumnsOf.set(changeId, counted);
    this.droppedBy[cause] += 1;
    // Lower case comes before the comparison, so that spellings of one column aren't taken for
    // several.
    const fresh = [...new Set([...columns].map((column) => column.toLowerCase()))].filter(
      (column) => !counted.has(column),
    );
    for (const column of fresh) counted.add(column);
    this.dropped.add(fresh);
  }

  /**
   * Reads without resetting, so a second call repeats the totals. dropped_edit_count is the number
   * of distinct changes and can be lower than the sum of the causes: 1 against 2 for a change
   * dropped twice.
   */
  toData(): Record<string, string | number> {
    const { resend, droppedBy, noBase, pullStamps } = this;
    return {
      resend_reverting_count: resend.reverting,
      resend_own_edit_count: resend.ownEdit,
      resend_unattributed_count: resend.unattributed,
      resend_identical_count: resend.identical,
      resend_uncompared_count: resend.uncompared,
      ...this.reverted.countFields('reverted'),
      reverted_columns: this.reverted.summary(),
      dropped_edit_count: this.droppedColumnsOf.size,
      dropped_merge_count: droppedBy.merge,
      dropped_submitted_count: droppedBy.submitted,
      dropped_locked_count: droppedBy.locked,
      dropped_business_rule_count: droppedBy.business_rule,
      ...this.dropped.countFields('dropped'),
      dropped_columns: this.dropped.summary(),
      no_base_insert_count: noBase.insert,
      no_base_update_count: noBase.update,
      versionless_delete_count: this.versionlessDeletes,
      pull_stamp_clash_count: pullStamps.clash,
      pull_stamp_unknown_count: pullStamps.unknown,
      ...this.pullStamp.countFields('pull_stamp'),
      pull_stamp_columns: this.pullStamp.summary(),
    };
  }
}
