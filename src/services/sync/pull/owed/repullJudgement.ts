// Whether a pull brought what a table's full re-pull was owed for.

import type { PullResult } from '../pullTypes';
import { oweFullRepullIfNotOwed } from './owedRepulls';
import { isBelowRequiredScopeRevision, REQUIRED_SCOPE_REVISIONS } from './scopeRevisions';

/** A table without a header sent no columns at all: only its rows then prove that the column is missing. */
export function isAwaitedColumnMissing(
  { advertisedColumns, rows }: Pick<PullResult, 'advertisedColumns' | 'rows'>,
  table: string,
  column: string,
): boolean {
  const columns = advertisedColumns.get(table);
  return columns ? !columns.includes(column) : (rows.get(table) ?? 0) > 0;
}

/** What the re-pull still lacks, or null when it brought everything. */
export function missingFromRepull(
  result: PullResult,
  table: string,
  awaitedColumn: string | null,
): string | null {
  if (awaitedColumn !== null && isAwaitedColumnMissing(result, table, awaitedColumn)) return awaitedColumn;
  if (!isBelowRequiredScopeRevision(result, table)) return null;
  return `scope revision ${REQUIRED_SCOPE_REVISIONS[table]}`;
}

/** A pull that completed nothing says nothing about what the server serves. */
export async function oweUnservedTables({
  completed,
  unserved,
}: Pick<PullResult, 'completed' | 'unserved'>): Promise<void> {
  if (completed.size === 0) return;
  await oweFullRepullIfNotOwed([...unserved].map((table) => ({ table, awaitedColumn: null })));
}
