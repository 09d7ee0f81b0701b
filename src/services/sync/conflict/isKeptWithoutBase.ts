// What a merge leaves as it is here when nobody knows the row that the change began from.

import { isOverwriteWithNullColumn } from '../../../database/tables/serverRowWriter';
import type { PropertyConflict } from './PropertyConflict';

/**
 * Somebody else may have changed what the user did, or not; and the server may have emptied a value, or never had it.
 * `dirty` holds names in lower case.
 */
export function isKeptWithoutBase(
  table: string,
  { propertyName, remoteValue }: PropertyConflict,
  dirty: ReadonlySet<string> | null,
): boolean {
  if (dirty?.has(propertyName.toLowerCase())) return true;
  return (remoteValue ?? null) === null && !isOverwriteWithNullColumn(table, propertyName);
}
