// Keeps the query planner's statistics current on the worker engine, after the initial sync and after later ones.
// Speed only: a failure is logged and never reaches the caller.

import { logger } from '../../ground/logger/logger';
import type { DesktopDbConnection } from '../files/desktopDb';
import type { DatabaseConnection } from './DatabaseConnection';

/**
 * Compared with a strict `>`: a run of 250 ms goes unlogged, one of 251 ms is noted.
 */
const SLOW_OPTIMIZE_MS = 250;

const log = logger.child('DatabaseService.web');

export class PlannerStatistics {
  constructor(private readonly connection: DatabaseConnection) {}

  /** ANALYZE, when the database has no statistics yet. */
  async ensurePlannerStatistics(label: string): Promise<void> {
    // Set only while the worker engine is open; with the in-memory engine all three methods do
    // nothing.
    const { workerDb } = this.connection;
    if (!workerDb) return;
    try {
      if (await hasStatistics(workerDb)) return;
      const ms = await runTimed(workerDb, 'ANALYZE');
      log.note(`[DB] analyze (${label}): ${ms}ms`);
    } catch (error) {
      log.warn(`[DB] analyze skipped (${label}):`, error);
    }
  }

  /**
   * Unlike `ensurePlannerStatistics`, runs ANALYZE even when statistics exist, so that figures
   * from a smaller database are replaced.
   */
  async refreshPlannerStatistics(label: string): Promise<void> {
    const { workerDb } = this.connection;
    if (!workerDb) return;
    try {
      const ms = await runTimed(workerDb, 'ANALYZE');
      log.note(`[DB] re-analyze (${label}): ${ms}ms`);
    } catch (error) {
      log.warn(`[DB] re-analyze skipped (${label}):`, error);
    }
  }

  async runPostSyncPlannerMaintenance(): Promise<void> {
    const { workerDb } = this.connection;
    if (!workerDb) return;
    try {
      const ms = await runTimed(workerDb, 'PRAGMA optimize');
      if (ms > SLOW_OPTIMIZE_MS) log.note(`[DB] post-sync PRAGMA optimize took ${ms}ms`);
    } catch (error) {
      log.debug('post-sync PRAGMA optimize failed (non-fatal):', error);
    }
  }
}

/**
 * SQLite creates `sqlite_stat1` with the first ANALYZE, and counting its rows before that would
 * throw, so the table is looked for first. An empty table counts as no statistics.
 */
async function hasStatistics(worker: DesktopDbConnection): Promise<boolean> {
  const count = async (sql: string) => (await worker.executeSql<{ n: number }>(sql))[0].rows.item(0)?.n ?? 0;
  const hasTable =
    (await count("SELECT count(*) AS n FROM sqlite_master WHERE type = 'table' AND name = 'sqlite_stat1'")) >
    0;
  return hasTable && (await count('SELECT count(*) AS n FROM sqlite_stat1')) > 0;
}

async function runTimed(worker: DesktopDbConnection, statement: string): Promise<number> {
  const start = Date.now();
  // Makes ANALYZE look at roughly 400 rows per index instead of all, which keeps it short on large
  // tables. Set before each run, as the setting belongs to the connection and is lost with it; its
  // time is part of the result.
  await worker.executeSql('PRAGMA analysis_limit=400');
  await worker.executeSql(statement);
  return Date.now() - start;
}
