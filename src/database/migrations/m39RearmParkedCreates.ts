/*
 * Resets to 0 the attempt counter of queued inserts on session data tables that had reached the
 * park threshold.
 */
import { PUSH_ATTEMPT_PARK_THRESHOLD } from '../../config/constants';
import { logger } from '../../ground/logger/logger';
import { hasColumns } from '../base/schemaProbes';
import { changedRowCount } from '../repairs/changedRowCount';
import { SESSION_DATA_TABLES } from '../tables/syncedTables';
import type { Migration } from './Migration';

/** New session data whose push had been given up is tried again. */
export const m39RearmParkedCreates: Migration = {
  version: 39,
  run: async (connection) => {
    // A queue without these three columns can't be searched this way, so the run then ends with
    // nothing changed.
    if (!(await hasColumns(connection, '__pending_changes', ['attempts', 'tableName', 'operation']))) return;
    // Updates, deletes and inserts still below the threshold keep their count.
    const results = await connection.executeSql(
      `UPDATE __pending_changes SET attempts = 0
       WHERE attempts >= ? AND operation = 'insert' AND tableName IN (SELECT value FROM json_each(?))`,
      [PUSH_ATTEMPT_PARK_THRESHOLD, JSON.stringify(SESSION_DATA_TABLES)],
    );
    const rearmed = await changedRowCount(connection, results);
    if (rearmed === 0) return;
    logger
      .child('migrations')
      .info(
        `migration 39: re-armed ${rearmed} parked pending change(s) on ${SESSION_DATA_TABLES.join(', ')}`,
      );
  },
};
