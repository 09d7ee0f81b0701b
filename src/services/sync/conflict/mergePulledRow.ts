// Merges a pulled row into a local row that has a queued change: what the user changed stays, the rest is the server's.

import type { SqlRow } from '../../../database/base/types';
import type { ServerRecord } from '../../../database/tables/serverRowWriter';
import { PUSH_ORDERED_TABLES } from '../../../database/tables/syncedTables';
import { applyPropertyGroups } from './applyPropertyGroups';
import { differsForConflict, isComparableColumn, sameStoredValue } from './compareValues';
import { isOptionSetConflictColumn, optionSetLabel } from './optionSetLabels';
import { PropertyConflict } from './PropertyConflict';
import { columnsDecidedWith, hasPropertyGroups } from './propertyGroups';
import { columnNamesOf, fieldValue, keyOf } from './rowFields';

/** A pulled row with what the device has for the same record. */
export interface QueuedRow {
  local: SqlRow;
  pulled: ServerRecord;
  /** The columns that the user changed, in lower case; null when the whole row counts as changed. */
  dirty: ReadonlySet<string> | null;
  /** The server's row as the queued change builds on it; null when nobody knows. */
  base: SqlRow | null;
  /** What went out of the change without an answer. */
  sent: readonly SqlRow[];
}

/** Gives the row to write. */
export const mergePulledRow = (table: string, row: QueuedRow): ServerRecord =>
  row.dirty && !hasPropertyGroups(table)
    ? keepDirtyColumns(table, row, row.dirty)
    : mergeByGroups(table, row);

function keepDirtyColumns(
  table: string,
  { local, pulled, sent }: QueuedRow,
  dirty: ReadonlySet<string>,
): ServerRecord {
  const merged = { ...pulled };
  for (const [column, value] of Object.entries(local)) {
    if (!isComparableColumn(column)) continue;
    const pulledKey = keyOf(pulled, column);
    if (pulledKey === undefined || dirty.has(column.toLowerCase())) merged[pulledKey ?? column] = value;
  }
  // The change may have arrived, and others may have changed it there since.
  if (sent.length > 0) keepVersion(table, merged, local);
  return merged;
}

function mergeByGroups(table: string, { local, pulled, dirty, base }: QueuedRow): ServerRecord {
  /** A row may come again as it was: the server then hasn't changed what the user has. */
  const isSameAsBefore = (column: string, serverValue: unknown) => {
    const key = base ? keyOf(base, column) : undefined;
    return key !== undefined && !differsForConflict(serverValue, optionSetLabel(column, base?.[key]));
  };
  const columns = [...columnNamesOf(pulled, local)].filter(([, name]) => isComparableColumn(name));
  const conflicts = columns.map(([column, propertyName]) => {
    const isPulled = keyOf(pulled, column) !== undefined;
    const localValue = fieldValue(local, propertyName);
    const pulledValue = fieldValue(pulled, propertyName);
    const isOptionSet = isOptionSetConflictColumn(column);
    const remoteValue = isOptionSet ? optionSetLabel(column, pulledValue) : pulledValue;
    const conflict = new PropertyConflict({
      propertyName,
      localValue,
      remoteValue,
      isLocalChanged: dirty?.has(column) ?? true,
      isRemoteChanged:
        isOptionSet &&
        hasPropertyGroups(table) &&
        isPulled &&
        differsForConflict(remoteValue, localValue) &&
        !isSameAsBefore(column, remoteValue),
    });
    const isUntouched = dirty && !columnsDecidedWith(table, column).some((name) => dirty.has(name));
    if (isUntouched && isPulled) conflict.takeRemote();
    return conflict;
  });
  applyPropertyGroups(table, conflicts);

  const merged: ServerRecord = { ...pulled };
  let keepsLocalValue = false;
  for (const { propertyName, remoteValue, resolvedValue } of conflicts) {
    const pulledKey = keyOf(pulled, propertyName);
    merged[pulledKey ?? propertyName] = resolvedValue;
    if (pulledKey !== undefined && !sameStoredValue(resolvedValue, remoteValue)) keepsLocalValue = true;
  }
  if (keepsLocalValue) keepVersion(table, merged, local);
  return merged;
}

/** With the server's version the push of the kept values would not meet the conflict that it has to resolve. */
function keepVersion(table: string, merged: ServerRecord, local: SqlRow): void {
  if (!PUSH_ORDERED_TABLES.has(table)) return;
  merged.version = local.version ?? null;
  delete merged['@odata.etag'];
}
