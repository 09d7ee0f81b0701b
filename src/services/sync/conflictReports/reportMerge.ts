// Tells how a merge has decided between the user's values and the server's.

import type { SqlRow } from '../../../database/base/types';
import { analyticsService } from '../../../ground/analytics/analyticsService';
import { logger } from '../../../ground/logger/logger';
import { SyncCancelledError } from '../../../shared/calls/SyncCancelledError';
import type { Merge } from '../conflict/Merge';
import { conflictOutcomeTelemetry } from '../status/conflictOutcomeTelemetry';
import { recordResolvedConflict } from './recordResolvedConflict';

const log = logger.child('Sync');

/** `written` holds the columns that the merge has stored; null when it couldn't. */
export async function reportMerge(merge: Merge, written: SqlRow | null): Promise<void> {
  const { attempt, conflicts, equals, flagsSource } = merge;
  const { id, tableName: table, recordId } = attempt.change;
  // Both sides may have changed a property to the same value; that is no difference and counts
  // nowhere below.
  const differing = conflicts.filter(
    ({ propertyName, localValue, remoteValue }) => !equals(propertyName, localValue, remoteValue),
  );
  // With 'none' there are no flags to tell who changed what, so no local write counts as kept or
  // discarded.
  const locallyChanged =
    flagsSource === 'none' ? [] : differing.filter(({ isLocalChanged }) => isLocalChanged);
  // A local write is discarded when the resolved value equals the server's, which by now is known
  // to differ from the local one.
  const discarded = locallyChanged
    .filter(({ propertyName, resolvedValue, remoteValue }) =>
      equals(propertyName, resolvedValue, remoteValue),
    )
    .map(({ propertyName }) => propertyName);
  try {
    analyticsService.logEvent('sync_conflict_resolved', {
      tags: { table, flags_source: flagsSource },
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
      flagsSource,
      fields: discarded,
    });
  }
  // Without stored columns the merge is only counted and logged above; no dropped edit is noted
  // and no history row is written.
  if (!written) return;
  // Column names are compared without regard to case, and a discarded field counts as dropped only
  // if the merge really wrote its column.
  const columns = new Set(Object.keys(written).map((column) => column.toLowerCase()));
  const dropped = discarded.filter((column) => columns.has(column.toLowerCase()));
  conflictOutcomeTelemetry.noteDroppedEdit(table, 'merge', dropped, id);
  try {
    await recordResolvedConflict(table, recordId, conflicts, equals, attempt.context.beforeWrite);
  } catch (error) {
    // A cancelled sync has to stop, so this error goes on to the caller. Any other failure costs
    // only the history row and is logged.
    if (error instanceof SyncCancelledError) throw error;
    log.debug('a resolved conflict could not be recorded', error);
  }
}
