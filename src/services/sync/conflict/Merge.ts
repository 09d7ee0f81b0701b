import type { SqlRow } from '../../../database/base/types';
import type { ServerRecord } from '../../../database/tables/serverRowWriter';
import type { RowAttempt } from '../push/rows/RowAttempt';
import type { ConflictFlagsSource } from '../status/conflictOutcomeTelemetry';
import type { VersionConflictError } from '../status/VersionConflictError';
import type { ValueEquals } from './compareValues';
import type { PropertyConflict } from './PropertyConflict';
import type { ConflictResolution } from './sendAgain';

export type VersionedRow = ServerRecord & { version: string };

/** One refused change on its way through the merge. */
export interface Merge {
  attempt: RowAttempt;
  serverItem: VersionedRow;
  /** The local row as it was sent. */
  localValues: SqlRow;
  /** The server's row as this device last knew it; null when nobody knows. */
  base: SqlRow | null;
  conflicts: PropertyConflict[];
  equals: ValueEquals;
  flagsSource: ConflictFlagsSource;
}

/** Null hands the conflict on to the next way; a new conflict is what the merged row met. */
export type MergeResult = ConflictResolution | VersionConflictError | null;
