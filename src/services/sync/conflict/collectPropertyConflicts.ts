// Finds the columns in which a local row and the server's copy disagree, and who changed each since the local change
// began. Without the row as it was then, the columns that the user changed tell.

import { isComparableColumn, type ValueEquals } from './compareValues';
import { isOptionSetConflictColumn } from './optionSetLabels';
import { PropertyConflict } from './PropertyConflict';
import { columnNamesOf, lowerCased } from './rowFields';

type Row = Readonly<Record<string, unknown>>;

interface Comparison {
  /** The columns that the user changed, in lower case; null when it isn't known. */
  dirty: ReadonlySet<string> | null;
  equals: ValueEquals;
  /** Looks at these columns only; names in lower case. */
  only: ReadonlySet<string>;
  base: Row | null;
}

export function collectPropertyConflicts(
  local: Row,
  remote: Row,
  { dirty, equals, only, base }: Comparison,
): PropertyConflict[] {
  const [locals, remotes, bases] = [lowerCased(local), lowerCased(remote), base && lowerCased(base)];
  const conflicts: PropertyConflict[] = [];
  for (const [key, propertyName] of columnNamesOf(remote, local)) {
    if (!isComparableColumn(propertyName, only)) continue;
    if (bases && !(key in bases && key in locals && key in remotes)) continue;
    const [localValue, remoteValue, baseValue] = [locals[key], remotes[key], bases?.[key]];
    const sides = { propertyName, localValue, remoteValue, ...(bases && { baseValue }) };
    const isSame = equals(propertyName, localValue, remoteValue);
    const isDirty = dirty?.has(key) ?? false;
    const hadValue = bases ? isSomething(baseValue) : !dirty;

    if (!isSame && !isSomething(localValue) && !isDirty && !hadValue) {
      // The server filled a column that is empty here and that nobody here touched.
      const conflict = new PropertyConflict({ ...sides, isLocalChanged: false, isRemoteChanged: true });
      conflict.takeRemote();
      conflicts.push(conflict);
    } else if (bases) {
      const isLocalChanged = !equals(propertyName, baseValue, localValue);
      const isRemoteChanged = !equals(propertyName, baseValue, remoteValue);
      if (isSame || !(isLocalChanged || isRemoteChanged)) continue;
      conflicts.push(new PropertyConflict({ ...sides, isLocalChanged, isRemoteChanged }));
    } else {
      const isLocalChanged = !dirty || isDirty;
      const isRemoteChanged = !isSame && (!isDirty || isOptionSetConflictColumn(propertyName));
      conflicts.push(new PropertyConflict({ ...sides, isLocalChanged, isRemoteChanged }));
    }
  }
  return conflicts;
}

const isSomething = (value: unknown): boolean => value !== null && value !== undefined;
