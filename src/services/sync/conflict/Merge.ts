import type { SqlRow } from '../../../database/base/types';
import { databaseService } from '../../../database/databaseService';
import type { ServerRecord } from '../../../database/tables/serverRowWriter';
import type { RowAttempt } from '../push/rows/RowAttempt';
import type { ConflictFlagsSource } from '../status/conflictOutcomeTelemetry';
import type { VersionConflictError } from '../status/VersionConflictError';
import type { ValueEquals } from './compareValues';
import type { PropertyConflict } from './PropertyConflict';
import type { ConflictResolution } from './sendAgain';

/** One refused change on its way through the merge. */
export interface Merge {
  attempt: RowAttempt;
  serverItem: ServerRecord;
  localValues: SqlRow;
  base: SqlRow | null;
  conflicts: PropertyConflict[];
  equals: ValueEquals;
  flagsSource: ConflictFlagsSource;
}

/** Null hands the conflict on to the next way; a new conflict is what the merged row met. */
export type MergeResult = ConflictResolution | VersionConflictError | null;

export const removeQueueRow = (
  { change, context }: RowAttempt,
  options: Parameters<typeof databaseService.removePendingChange>[1] = {},
): Promise<void> =>
  databaseService.removePendingChange(change.id, {
    revision: change.revision,
    beforeWrite: context.beforeWrite,
    ...options,
  });
