// Pulls an older stretch of history, and tells its caller table by table how far it is.

import { OPTIONAL_SYNC_TABLES, SYNCED_TABLES } from '../../../../database/tables/syncedTables';
import { logger } from '../../../../ground/logger/logger';
import { BREADCRUMB_ONLY } from '../../../../ground/logger/logRecord';
import { isUnknownPullEntitiesError } from '../../../http/requestErrors';
import type { PullResult } from '../pullTypes';
import { UNREADABLE_LINE_MESSAGE } from '../requests/createPullLineReader';
import { isTableEnabled } from '../requests/isTableEnabled';
import { syncMonthsFor } from '../requests/pullScope';
import { runIncrementalPull } from '../runIncrementalPull';
import { oweFullRepullIfNotOwed } from './owedRepulls';

export interface BackdatedPullProgress {
  table: string;
  /** 0 for the first table that completed. */
  tableIndex: number;
  tableCount: number;
  recordsDone: number;
  totalRecords: number;
}

export interface BackdatedPullOptions {
  /** Matched without regard to case. */
  skipTables?: Iterable<string>;
  monthsOfData?: number;
  monthsUpTo?: number;
  /** Told of every table that need not be asked for again. */
  onTableComplete?: (table: string) => Promise<void> | void;
}

export interface BackdatedPullResult {
  failures: { table: string; message: string }[];
}

type PulledTables = Pick<PullResult, 'attempted' | 'completed' | 'failures' | 'serverFailed'>;

const log = logger.child('Sync');

export async function runBackdatedPull(
  since: string,
  expectedCounts: Readonly<Record<string, number>>,
  signal: AbortSignal,
  onProgress?: (progress: BackdatedPullProgress) => void,
  options: BackdatedPullOptions = {},
): Promise<BackdatedPullResult> {
  const { monthsOfData = syncMonthsFor(since), monthsUpTo, onTableComplete } = options;
  const skipped = new Set([...(options.skipTables ?? [])].map((table) => table.toLowerCase()));
  const remaining = SYNCED_TABLES.filter((table) => !skipped.has(table));
  const hasSkipped = remaining.length < SYNCED_TABLES.length;
  const tables = hasSkipped ? remaining.filter(isTableEnabled) : remaining;
  if (tables.length === 0) return { failures: [] };

  const expected = new Map(
    Object.entries(expectedCounts).map(([table, count]) => [table.toLowerCase(), count]),
  );
  const expectedOf = (table: string) => expected.get(table) ?? 0;
  let totalRecords = tables.reduce((sum, table) => sum + expectedOf(table), 0);
  let recordsDone = 0;
  let tableIndex = 0;

  const pull = (named?: readonly string[]): Promise<PulledTables> =>
    runIncrementalPull({
      modifiedSince: since,
      monthsOfData,
      monthsUpTo,
      signal,
      tables: named,
      onTableDone: async (table, rowsApplied) => {
        totalRecords += rowsApplied - expectedOf(table);
        recordsDone += rowsApplied;
        onProgress?.({ table, tableIndex, tableCount: tables.length, recordsDone, totalRecords });
        tableIndex += 1;
        await onTableComplete?.(table);
      },
    });
  const {
    attempted,
    completed,
    failures,
    serverFailed = [],
  } = await pull(hasSkipped ? tables : undefined).catch(async (error): Promise<PulledTables> => {
    // A server that lacks one of the optional tables refuses every list that names it.
    const optional = hasSkipped ? tables.filter((table) => OPTIONAL_SYNC_TABLES.has(table)) : [];
    if (!isUnknownPullEntitiesError(error) || optional.length === 0) throw error;
    await oweWholeTables(optional);
    for (const table of optional) await onTableComplete?.(table);
    const others = tables.filter((table) => !optional.includes(table));
    if (others.length > 0) return pull(others);
    return { attempted: new Set(), completed: new Set(), failures: new Map() };
  });

  // An answer that somebody else gave, or that a proxy cut off between two lines, ends like a whole one.
  const leftOut = [...attempted].filter((table) => !completed.has(table) && !failures.has(table));
  await oweWholeTables(leftOut);
  // A table that failed on this device has rows on the server that never arrived: it is still to be fetched.
  for (const table of [...serverFailed, ...leftOut]) await onTableComplete?.(table);
  if (failures.size > 0) {
    log.warn(
      `[sync] backdated pull finished with ${failures.size} failed table(s): ${[...failures.keys()].join(', ')}`,
      ...([...failures.values()].every((reason) => reason === UNREADABLE_LINE_MESSAGE)
        ? [BREADCRUMB_ONLY]
        : []),
    );
  }
  return { failures: [...failures].map(([table, message]) => ({ table, message })) };
}

const oweWholeTables = (tables: readonly string[]): Promise<void> =>
  oweFullRepullIfNotOwed(tables.map((table) => ({ table, awaitedColumn: null })));
