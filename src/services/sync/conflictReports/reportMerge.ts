// Tells how a merge has decided between the user's values and the server's.

import type { SqlRow } from '../../../database/base/types';
import { analyticsService } from '../../../ground/analytics/analyticsService';
import { logger } from '../../../ground/logger/logger';
import { SyncCancelledError } from '../../../shared/calls/SyncCancelledError';
import type { Merge } from '../conflict/Merge';
import { type ConflictFlagsSource, conflictOutcomeTelemetry } from '../status/conflictOutcomeTelemetry';
import { recordResolvedConflict } from './recordResolvedConflict';

const FLAGS_SOURCE_TAGS: Readonly<Record<ConflictFlagsSource, string>> = {
  base: 'base',
  dirtyFields: 'dirty_fields',
  none: 'none',
};

const log = logger.child('Sync');

/** The columns in which the user's value gave way to the server's. */
const discardedWrites = ({ conflicts, equals, flagsSource }: Merge): string[] =>
  flagsSource === 'none'
    ? []
    : conflicts
        .filter(
          ({ propertyName, localValue, remoteValue, isLocalChanged, handled, resolvedValue }) =>
            isLocalChanged &&
            !equals(propertyName, localValue, remoteValue) &&
            handled &&
            equals(propertyName, resolvedValue, remoteValue),
        )
        .map(({ propertyName }) => propertyName);

export function reportMerge(merge: Merge): void {
  const { attempt, conflicts, equals, flagsSource } = merge;
  const table = attempt.change.tableName;
  const source = FLAGS_SOURCE_TAGS[flagsSource];
  const differing = conflicts.filter(
    ({ propertyName, localValue, remoteValue }) => !equals(propertyName, localValue, remoteValue),
  );
  const locallyChanged =
    flagsSource === 'none' ? [] : differing.filter(({ isLocalChanged }) => isLocalChanged);
  const discarded = discardedWrites(merge);
  try {
    analyticsService.logEvent('sync_conflict_resolved', {
      tags: { table, flags_source: source },
      data: {
        conflicting_fields_count: differing.length,
        local_write_discarded_count: discarded.length,
        local_write_kept_count: locallyChanged.length - discarded.length,
      },
    });
  } catch {
    // The conflict is resolved whether it is counted or not.
  }
  if (discarded.length > 0) {
    log.note('[sync] property-groups merge took the server value over a local write', {
      table,
      flagsSource: source,
      fields: discarded,
    });
  }
}

/** Once the merged values are stored: the organisation can review what met, and which side won. */
export async function recordMerge(merge: Merge, written: SqlRow): Promise<void> {
  const { attempt, conflicts, equals } = merge;
  const { id, tableName: table, recordId } = attempt.change;
  const columns = new Set(Object.keys(written).map((column) => column.toLowerCase()));
  const dropped = discardedWrites(merge).filter((column) => columns.has(column.toLowerCase()));
  conflictOutcomeTelemetry.noteDroppedEdit(table, 'merge', dropped, id);
  try {
    await recordResolvedConflict(table, recordId, conflicts, equals, attempt.context.beforeWrite);
  } catch (error) {
    if (error instanceof SyncCancelledError) throw error;
    log.debug('a resolved conflict could not be recorded', error);
  }
}
