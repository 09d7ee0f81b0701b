// Merges a pulled row into a local row that has a queued change: what the user changed stays, the rest is the server's.

import { PUSH_ORDERED_TABLES } from '../../../database/tables/syncedTables';
import { applyPropertyGroups } from './applyPropertyGroups';
import { collectPropertyConflicts } from './collectPropertyConflicts';
import { differsForConflict, isComparableColumn, sameStoredValue } from './compareValues';
import { isOptionSetConflictColumn, optionSetLabel } from './optionSetLabels';
import { PropertyConflict } from './PropertyConflict';
import { columnsDecidedWith, hasPropertyGroups } from './propertyGroups';
import { keyOf } from './rowFields';

type Row = Readonly<Record<string, unknown>>;

/**
 * Gives the row to write. Without dirty fields the whole local row counts as changed. The base is the row as it was before
 * its first queued change, where that is known.
 */
export function mergePulledRow(
  table: string,
  local: Row,
  pulled: Row,
  dirtyFields?: ReadonlySet<string> | null,
  base?: Row | null,
): Record<string, unknown> {
  return dirtyFields?.size && !hasPropertyGroups(table)
    ? keepDirtyColumns(local, pulled, dirtyFields)
    : mergeByGroups(table, local, pulled, dirtyFields, base ?? {});
}

function keepDirtyColumns(
  local: Row,
  pulled: Row,
  dirtyFields: ReadonlySet<string>,
): Record<string, unknown> {
  const dirty = new Set([...dirtyFields].map((field) => field.toLowerCase()));
  const merged = { ...pulled };
  for (const [column, value] of Object.entries(local)) {
    if (!isComparableColumn(column)) continue;
    const pulledKey = keyOf(pulled, column);
    if (pulledKey === undefined || dirty.has(column.toLowerCase())) merged[pulledKey ?? column] = value;
  }
  return merged;
}

function mergeByGroups(
  table: string,
  local: Row,
  pulled: Row,
  dirtyFields: ReadonlySet<string> | null | undefined,
  base: Row,
): Record<string, unknown> {
  /** A row may come again as it was: the server then hasn't changed what the user has. */
  const isSameAsBefore = (column: string, serverValue: unknown) => {
    const key = keyOf(base, column);
    return key !== undefined && !differsForConflict(serverValue, optionSetLabel(column, base[key]));
  };
  const dirty = dirtyFields && new Set([...dirtyFields].map((field) => field.toLowerCase()));
  const conflicts = collectPropertyConflicts(local, pulled).map(
    ({ propertyName, localValue, remoteValue }) => {
      const isOptionSet = isOptionSetConflictColumn(propertyName);
      const serverValue = isOptionSet ? optionSetLabel(propertyName, remoteValue) : remoteValue;
      const isPulled = keyOf(pulled, propertyName) !== undefined;
      const conflict = new PropertyConflict({
        propertyName,
        localValue,
        remoteValue: serverValue,
        isLocalChanged: dirty?.has(propertyName.toLowerCase()) ?? true,
        isRemoteChanged:
          isOptionSet &&
          hasPropertyGroups(table) &&
          isPulled &&
          differsForConflict(serverValue, localValue) &&
          !isSameAsBefore(propertyName, serverValue),
      });
      const isUntouched = dirty && !columnsDecidedWith(table, propertyName).some((name) => dirty.has(name));
      if (isUntouched && isPulled) conflict.takeRemote();
      return conflict;
    },
  );
  applyPropertyGroups(table, conflicts);

  const merged: Record<string, unknown> = { ...pulled };
  let keepsLocalValue = false;
  for (const { handled, propertyName, remoteValue, resolvedValue } of conflicts) {
    if (!handled) continue;
    const pulledKey = keyOf(pulled, propertyName);
    merged[pulledKey ?? propertyName] = resolvedValue;
    if (pulledKey !== undefined && !sameStoredValue(resolvedValue, remoteValue)) keepsLocalValue = true;
  }
  // With the server's version the push of the kept values would not meet the conflict that it has to resolve.
  if (keepsLocalValue && PUSH_ORDERED_TABLES.has(table)) {
    merged.version = local.version ?? null;
    delete merged['@odata.etag'];
  }
  return merged;
}
