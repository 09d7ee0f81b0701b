// Finds the columns in which a local row and the server's copy disagree, and who changed each since the local change
// began. Without the row as it was then, the columns that the user changed tell.

import { isComparableColumn, sameText, type ValueEquals } from './compareValues';
import { isOptionSetConflictColumn } from './optionSetLabels';
import { PropertyConflict } from './PropertyConflict';
import { lowerCased } from './rowFields';

type Row = Readonly<Record<string, unknown>>;

export interface CollectOptions {
  /** The columns that the user changed; none given means that it isn't known. */
  dirtyFields?: ReadonlySet<string> | null;
  equals?: ValueEquals;
  /** Looks at these columns only; names in lower case. */
  only?: ReadonlySet<string>;
  base?: Row | null;
}

export function collectPropertyConflicts(
  local: Row,
  remote: Row,
  { dirtyFields, equals = (_, a, b) => sameText(a, b), only, base }: CollectOptions = {},
): PropertyConflict[] {
  const dirty = dirtyFields && new Set([...dirtyFields].map((field) => field.toLowerCase()));
  const [locals, remotes, bases] = [lowerCased(local), lowerCased(remote), base && lowerCased(base)];
  const conflicts: PropertyConflict[] = [];
  for (const [key, propertyName] of columnsToCompare(local, remote, base)) {
    if (!isComparableColumn(propertyName, only)) continue;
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

/** From each column's name in lower case to the name as the local row spells it, or else the server's. */
function columnsToCompare(local: Row, remote: Row, base: Row | null | undefined): Map<string, string> {
  const named = (row: Row) => Object.keys(row).map((name): [string, string] => [name.toLowerCase(), name]);
  const [locals, remotes] = [new Map(named(local)), new Map(named(remote))];
  if (!base) return new Map([...remotes, ...locals]);
  return new Map(named(base).filter(([key]) => locals.has(key) && remotes.has(key)));
}

const isSomething = (value: unknown): boolean => value !== null && value !== undefined;
