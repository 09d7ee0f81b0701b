// Two pulls of one phase as one result: the second asked for tables that the first did not complete.

import type { PullResult } from './pullTypes';

export function mergePullResults(base: PullResult, next: PullResult): PullResult {
  const completed = new Set([...base.completed, ...next.completed]);
  const failures = new Map([...base.failures, ...next.failures].filter(([table]) => !completed.has(table)));
  // While nothing completes, a table that isn't mentioned may still come.
  const isBlank = base.cutBy !== undefined && completed.size === 0;
  const unserved = new Set([...base.unserved, ...(isBlank ? [] : next.unserved)]);
  const serverFailed = new Set(
    [...failures.keys()].filter((table) =>
      [base, next].every((result) => failedAtMostOnServer(result, table)),
    ),
  );
  const cutBy = next.cutBy ?? (isBlank ? base.cutBy : undefined);
  return {
    rows: sumRows(base.rows, next.rows),
    completed,
    failures,
    attempted: base.attempted,
    unserved,
    totalRows: base.totalRows + next.totalRows,
    allComplete: failures.size === 0 && isEachSettled(base.attempted, completed, unserved),
    advertisedColumns: new Map([...base.advertisedColumns, ...next.advertisedColumns]),
    scopeRevisions: new Map([...base.scopeRevisions, ...next.scopeRevisions]),
    ...(cutBy && { cutBy }),
    ...(serverFailed.size > 0 && { serverFailed }),
  };
}

/** Every attempted table was completed or is not served. */
export function isEachSettled(
  attempted: ReadonlySet<string>,
  completed: ReadonlySet<string>,
  unserved: ReadonlySet<string>,
): boolean {
  return [...attempted].every((table) => completed.has(table) || unserved.has(table));
}

function failedAtMostOnServer({ failures, serverFailed }: PullResult, table: string): boolean {
  return !failures.has(table) || serverFailed?.has(table) === true;
}

function sumRows(base: PullResult['rows'], next: PullResult['rows']): Map<string, number> {
  const rows = new Map(base);
  for (const [table, count] of next) rows.set(table, (rows.get(table) ?? 0) + count);
  return rows;
}
