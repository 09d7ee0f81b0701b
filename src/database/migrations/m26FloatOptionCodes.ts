/*
 * Repairs option codes and, where that touched a table, resets the attempt counters of queued
 * changes for the repaired tables.
 */
import { logger } from '../../ground/logger/logger';
import { hasColumns } from '../base/schemaProbes';
import { repairFloatOptionSetCodes } from '../repairs/repairFloatOptionSetCodes';
import { SESSION_DATA_TABLES } from '../tables/syncedTables';
import type { Migration } from './Migration';

/** Option codes stored as real numbers are repaired; changes that had failed because of them get new attempts. */
export const m26FloatOptionCodes: Migration = {
  version: 26,
  run: async (connection) => {
    const tables = await repairFloatOptionSetCodes(connection);
    if (tables.length === 0) return;
    if (!(await hasColumns(connection, '__pending_changes', ['attempts', 'tableName', 'operation']))) return;
    // Updates and deletes on session data tables keep their count, while inserts there and
    // operations on other repaired tables start again at 0. With 12 attempts on a session data
    // table, an insert goes to 0 and an update stays at 12.
    await connection.executeSql(
      `UPDATE __pending_changes SET attempts = 0
       WHERE attempts > 0 AND tableName IN (SELECT value FROM json_each(?))
         AND NOT (operation IN ('update', 'delete') AND tableName IN (SELECT value FROM json_each(?)))`,
      [JSON.stringify(tables), JSON.stringify(SESSION_DATA_TABLES)],
    );
    logger
      .child('migrations')
      .info(
        `migration 26: repaired float option-set codes in ${tables.join(', ')}; pending changes re-armed`,
      );
  },
};
