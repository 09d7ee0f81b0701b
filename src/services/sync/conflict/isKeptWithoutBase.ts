// What a merge leaves as it is here when nobody knows the row that the change began from.

import { columnsKeptOverNull } from '../pull/owed/columnsKeptOverNull';
import type { PropertyConflict } from './PropertyConflict';

/**
 * Somebody else may have changed what the user did, or not; and a value that the server lacks may never have reached it.
 * `dirty` holds names in lower case.
 */
export function isKeptWithoutBase(
  table: string,
  { propertyName, remoteValue }: PropertyConflict,
  dirty: ReadonlySet<string> | null,
): boolean {
  if (dirty?.has(propertyName.toLowerCase())) return true;
  return (remoteValue ?? null) === null && columnsKeptOverNull(table).has(propertyName.toLowerCase());
}
