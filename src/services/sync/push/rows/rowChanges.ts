// Which columns a queued change is about.

import type { PendingChange, SqlRow } from '../../../../database/base/types';
import { parseDirtyFields } from '../../../../database/queue/mergePendingChange';
import { NON_PUSHED_COLUMNS } from '../../../../database/tables/pushColumns';
import { isComparableColumn } from '../../conflict/compareValues';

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

/** The change's own columns when they are known, else every column that it sends. */
export function changedColumnsOf(change: PendingChange, content: SqlRow | null): string[] {
  const dirty = dirtyColumnsOf(change.dirtyFields);
  return dirty ? [...dirty] : Object.keys(content ?? {}).filter(isPushedColumn);
}

export const isPushedColumn = (name: string): boolean =>
  !name.startsWith('_') && !NON_PUSHED_COLUMNS.has(name.toLowerCase()) && isComparableColumn(name);
