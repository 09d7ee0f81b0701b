// Which columns a queued change is about.

import type { PendingChange, SqlRow } from '../../../../database/base/types';
import { parseDirtyFields } from '../../../../database/queue/mergePendingChange';
import { parseSentValues } from '../../../../database/queue/settlePendingChange';
import { hasServerEtag, NON_PUSHED_COLUMNS } from '../../../../database/tables/pushColumns';
import { parseJsonFields } from '../../../../shared/text/parseJson';
import { isComparableColumn } from '../../conflict/compareValues';
import { changedColumns } from '../../conflict/localForm';

let lastParsed: { stored: string | null; columns: ReadonlySet<string> | null } = {
  stored: null,
  columns: null,
};

/**
 * Names in lower case; null when the whole row changed or the stored list can't be read. The rows of a long push are
 * mostly about the same columns.
 */
export function dirtyColumnsOf(stored: string | null): ReadonlySet<string> | null {
  if (stored !== lastParsed.stored) {
    const names = parseDirtyFields(stored);
    lastParsed = { stored, columns: names && new Set(names.map((name) => name.toLowerCase())) };
  }
  return lastParsed.columns;
}

/** The columns in which the row may differ from the server's, in lower case; null when nothing tells. */
export function unsentColumnsOf(
  { dirtyFields, baseValues, sentValues }: PendingChange,
  row: SqlRow,
): ReadonlySet<string> | null {
  const dirty = dirtyColumnsOf(dirtyFields);
  if (dirty) return dirty;
  const base = parseJsonFields(baseValues);
  if (base && 'id' in base) return changedColumns(base as SqlRow, row);
  // A row that was new when it was sent first is on the server as it was then, or isn't there yet.
  const [first] = parseSentValues(sentValues);
  return first && 'id' in first && !hasServerEtag(first.version) ? changedColumns(first, row) : null;
}

/** The change's own columns when they are known, else every column that it sends. */
export function changedColumnsOf(change: PendingChange, content: SqlRow | null): string[] {
  const dirty = dirtyColumnsOf(change.dirtyFields);
  return dirty ? [...dirty] : Object.keys(content ?? {}).filter(isPushedColumn);
}

export const isPushedColumn = (name: string): boolean =>
  !name.startsWith('_') && !NON_PUSHED_COLUMNS.has(name.toLowerCase()) && isComparableColumn(name);
