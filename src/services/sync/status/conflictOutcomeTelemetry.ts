// Counts what the handling of conflicts does to clinical data: whose values were overwritten, which edits were dropped.
// Only names of tables and columns leave the device. A count that fails never reaches the sync.

import type { PendingOperation } from '../../../database/base/types';
import { analyticsService } from '../../../ground/analytics/analyticsService';
import { isComparableColumn, sameStoredValue, type ValueEquals } from '../conflict/compareValues';
import type { PropertyConflict } from '../conflict/PropertyConflict';
import { brevanPushOrgIdIfEnabled } from '../push/platform/brevanPushRoute';
import { ConflictOutcomeBucket, type DropCause } from './ConflictOutcomeBucket';

type Row = Readonly<Record<string, unknown>>;

interface ResendComparison {
  equals: ValueEquals;
  /** Names in lower case, as in `editedColumns`. */
  comparableColumns: ReadonlySet<string>;
  /** The columns that the user edited, when they are known. */
  editedColumns: ReadonlySet<string> | null;
}

/** How it is known which side changed a value. */
export type ConflictFlagsSource = 'none' | 'base' | 'dirty_fields';

/**
 * The note methods pass a counting callback to `note`, which picks the bucket for the table and
 * the current push route and swallows what the callback throws. `flush` then sends one event for
 * each bucket and starts over with none.
 */
class ConflictOutcomeTelemetry {
  /**
   * Keyed by `route:table`, so a table whose changes went out by both routes since the last flush
   * has two buckets.
   */
  private buckets = new Map<string, { table: string; route: string; bucket: ConflictOutcomeBucket }>();

  /** A row is sent again after a conflict. */
  noteResend(table: string, sent: Row, server: Row | null, comparison: ResendComparison): void {
    // One resend adds to one counter: uncompared, identical, unattributed, ownEdit or reverting,
    // tested in that order.
    this.note(table, (bucket) => {
      const { equals, comparableColumns, editedColumns } = comparison;
      // Without a server row this list is empty, so a missing row and a row with nothing
      // comparable both end as uncompared.
      const columns = Object.keys(server ?? {}).filter((name) => isComparableColumn(name, comparableColumns));
      if (!server || columns.length === 0) {
        bucket.resend.uncompared += 1;
        return;
      }
      // The sent row and the server's may spell the same column in different case, so values are
      // looked up by lower-case name.
      const serverValues = byLowerCaseName(server);
      // A sent column that the server's row lacks is left out: there is no value that it could be
      // said to overwrite.
      const changed = Object.entries(sent)
        .filter(([name]) => isComparableColumn(name, comparableColumns))
        .filter(([name]) => serverValues.has(name.toLowerCase()))
        .filter(([name, value]) => !equals(name, value, serverValues.get(name.toLowerCase())))
        .map(([name]) => name);
      if (changed.length === 0) {
        bucket.resend.identical += 1;
      } else if (!editedColumns) {
        bucket.resend.unattributed += 1;
      } else {
        // A changed column that the user did not edit puts an older value back over the server's.
        // With sent {a: 1, b: 2}, server {a: 1, b: 3} and only `a` edited, `b` is reverted; had
        // `b` been edited, this would be an ownEdit. One such column makes the whole resend
        // reverting, and only the reverted columns are named.
        const reverted = changed.filter((name) => !editedColumns.has(name.toLowerCase()));
        if (reverted.length === 0) bucket.resend.ownEdit += 1;
        else countReverting(bucket, reverted);
      }
    });
  }

  /** A merged row is sent: counts the server's values that it overwrites. */
  noteMergeResend(
    table: string,
    conflicts: readonly PropertyConflict[],
    flagsSource: ConflictFlagsSource,
    equals: ValueEquals,
  ): void {
    this.note(table, (bucket) => {
      // Overwriting takes two things: the sides differ, and the merge did not settle on the
      // server's value. With local 5 and remote 7, a result of 5 or 6 counts and a result of 7
      // does not.
      const overwritten = conflicts.filter(
        ({ propertyName, localValue, remoteValue, resolvedValue }) =>
          !equals(propertyName, localValue, remoteValue) && !equals(propertyName, resolvedValue, remoteValue),
      );
      if (overwritten.length === 0) return;
      // Without a source the change flags say nothing about who changed the value, so they must
      // not be read below.
      if (flagsSource === 'none') {
        bucket.resend.unattributed += 1;
        return;
      }
      // A base shows the server's change directly, so a column that both sides changed counts as
      // reverted. Dirty fields show only the local edits: there a column counts only when it was
      // not edited here.
      const reverted = overwritten.filter(({ isLocalChanged, isRemoteChanged }) =>
        flagsSource === 'base' ? isRemoteChanged : !isLocalChanged,
      );
      if (reverted.length > 0)
        countReverting(
          bucket,
          reverted.map(({ propertyName }) => propertyName),
        );
    });
  }

  noteDroppedEdit(table: string, cause: DropCause, columns: readonly string[], changeId: string): void {
    // A merge that dropped no column lost nothing. Other causes are counted even without column
    // names.
    if (cause === 'merge' && columns.length === 0) return;
    this.note(table, (bucket) => bucket.countDrop(cause, columns, changeId));
  }

  noteNoBaseConflict(table: string, operation: PendingOperation): void {
    this.note(table, ({ noBase }) => {
      // Whatever is not an insert is counted as an update.
      noBase[operation === 'insert' ? 'insert' : 'update'] += 1;
    });
  }

  noteVersionlessDelete(table: string): void {
    this.note(table, (bucket) => {
      bucket.versionlessDeletes += 1;
    });
  }

  /** A pulled row differs in columns that wait here to be pushed. */
  notePullStamp(table: string, columns: readonly string[], base: Row | null, server: Row): void {
    if (columns.length === 0) return;
    this.note(table, (bucket) => {
      // Without a base it can't be told whether the server's value is new or was there before the
      // local edit.
      if (!base) {
        bucket.pullStamps.unknown += 1;
        return;
      }
      const [before, now] = [byLowerCaseName(base), byLowerCaseName(server)];
      // A clash means that the server changed a column since the base while a local edit of it
      // waits. A base of 4 and a server value of 5 clash; a column missing from either row is
      // passed over.
      const clashing = columns.filter((column) => {
        const name = column.toLowerCase();
        return before.has(name) && now.has(name) && !isSameValue(before.get(name), now.get(name));
      });
      if (clashing.length === 0) return;
      // The first counter grows by one for the row, however many columns clash; their names are
      // collected separately.
      bucket.pullStamps.clash += 1;
      bucket.pullStamp.add(clashing);
    });
  }

  flush(): void {
    // The map is replaced before anything is sent, so each count goes out at most once: a bucket
    // whose event throws is not kept for the next flush.
    const { buckets } = this;
    this.buckets = new Map();
    for (const { table, route, bucket } of buckets.values()) {
      try {
        analyticsService.logEvent('sync_conflict_outcome', {
          tags: { table, push_route: route },
          data: bucket.toData(),
        });
      } catch {
        // The other tables are still to be sent.
      }
    }
  }

  private note(table: string, count: (bucket: ConflictOutcomeBucket) => void): void {
    try {
      // Looked up at each count and inside the `try`: the route may change between flushes, and a
      // failing lookup may cost the count but not the sync.
      const route = brevanPushOrgIdIfEnabled() === null ? 'ostrel' : 'brevan';
      const key = `${route}:${table}`;
      const entry = this.buckets.get(key) ?? { table, route, bucket: new ConflictOutcomeBucket() };
      this.buckets.set(key, entry);
      count(entry.bucket);
    } catch {
      // What is being counted has happened all the same.
    }
  }
}

/**
 * Adds one for the row, whatever the number of columns. Callers pass at least one column.
 */
function countReverting(bucket: ConflictOutcomeBucket, columns: readonly string[]): void {
  bucket.resend.reverting += 1;
  bucket.reverted.add(columns);
}

/**
 * Names that differ only in case fall together, and the later one wins.
 */
const byLowerCaseName = (row: Row): Map<string, unknown> =>
  new Map(Object.entries(row).map(([name, value]) => [name.toLowerCase(), value]));

/**
 * Only the first argument has its booleans turned into 1 or 0, so the base value has to come
 * first.
 */
const isSameValue = (before: unknown, now: unknown): boolean =>
  sameStoredValue(typeof before === 'boolean' ? Number(before) : before, now);

export const conflictOutcomeTelemetry = new ConflictOutcomeTelemetry();

export const flushConflictOutcomeTelemetry = (): void => conflictOutcomeTelemetry.flush();
