// After a full re-pull, the local rows that the server no longer returns go. Only rows that were here before the
// re-pull, and that no local change waits for, are candidates.

import { guardCurrentConnectionGeneration } from '../../../../database/base/connectionGeneration';
import { databaseService } from '../../../../database/databaseService';
import { tablesWhere } from '../../../../database/tables/schema/TABLES';
import { envKey } from '../../../../ground/environment/accountStorageNames';
import { logger } from '../../../../ground/logger/logger';
import type { BeforeWriteCheck } from '../../syncParts';
import { oweFullRepullIfNotOwed } from '../owed/owedRepulls';
import { REQUIRED_SCOPE_REVISIONS } from '../owed/scopeRevisions';
import { deleteUnqueuedRows, readUnqueuedIds } from './deleteUnqueuedRows';

/** Tables of which the server removes rows without sending a deletion. */
const PERIODIC_PRUNE_TABLES: readonly string[] = tablesWhere(({ pull }) => pull?.losesRows);
const FULL_REPULL_REFRESH_MS = 6 * 60 * 60_000;

const log = logger.child('Sync');

/** By table and account, for the life of the app. */
const lastFullPullAt = new Map<string, number>();

export interface PruneSnapshot {
  table: string;
  ids: readonly string[];
  assertCurrentDatabase: BeforeWriteCheck;
}

/** Null for a table that is never pruned, and when its rows can't be read. */
export async function snapshotForPrune(table: string): Promise<PruneSnapshot | null> {
  if (!PERIODIC_PRUNE_TABLES.includes(table) && !(table in REQUIRED_SCOPE_REVISIONS)) return null;
  const assertCurrentDatabase = guardCurrentConnectionGeneration();
  try {
    await databaseService.ensurePendingChangesTable();
    return { table, ids: await readUnqueuedIds(table), assertCurrentDatabase };
  } catch (error) {
    log.note(`[sync] ${table}: could not read local rows before the full re-pull; not reconciling`, error);
    return null;
  }
}

/** Gives the number of rows removed. The delivered ids are in lower case. */
export async function pruneUndelivered(
  { table, ids, assertCurrentDatabase }: PruneSnapshot,
  delivered: ReadonlySet<string> | undefined,
): Promise<number> {
  assertCurrentDatabase();
  const isScoped = table in REQUIRED_SCOPE_REVISIONS;
  if (!delivered && isScoped) {
    throw new Error(`${table}: the pull reported no delivered ids to prune against`);
  }
  lastFullPullAt.set(envKey(table), Date.now());
  // An empty answer proves nothing about a table whose scope the server doesn't vouch for.
  if (!delivered || (delivered.size === 0 && !isScoped)) return 0;
  const gone = ids.filter((id) => !delivered.has(id.toLowerCase()));
  await deleteUnqueuedRows(table, gone, assertCurrentDatabase);
  if (gone.length > 0) {
    log.note(`[sync] ${table}: removed ${gone.length} row(s) the server no longer returns`);
  }
  return gone.length;
}

export async function oweAnnotationRepullIfDue(completed: ReadonlySet<string>, now: number): Promise<void> {
  const due = PERIODIC_PRUNE_TABLES.filter((table) => {
    const prunedAt = lastFullPullAt.get(envKey(table));
    return completed.has(table) && (prunedAt === undefined || now - prunedAt >= FULL_REPULL_REFRESH_MS);
  });
  await oweFullRepullIfNotOwed(due.map((table) => ({ table, awaitedColumn: null })));
}
