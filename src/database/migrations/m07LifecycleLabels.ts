/*
 * Rewrites the lifecycle columns of two tables from stored codes to their labels, one update per
 * code and column.
 */
import { LIFECYCLE_STATUS_OPTIONS } from '../../config/optionSets';
import type { Migration } from './Migration';

const LIFECYCLE_COLUMNS = [
  ['kvt_goallifecycleactivity', 'kvt_lifecyclestatus'],
  ['msemr_goal', 'kvtemr_lifecyclestatus'],
];

/** Lifecycle statuses that were stored as codes become labels. */
export const m07LifecycleLabels: Migration = {
  version: 7,
  run: async (connection) => {
    for (const [table, column] of LIFECYCLE_COLUMNS) {
      await connection.executeSql(
        `UPDATE ${table} SET ${column} = 'Accepted' WHERE ${column} = 'Baseline'`,
        [],
      );
      for (const [code, label] of Object.entries(LIFECYCLE_STATUS_OPTIONS)) {
        // The cast to text catches both ways a number may be stored: a code 7 matches as '7' and,
        // kept as a real, as '7.0'.
        await connection.executeSql(
          `UPDATE ${table} SET ${column} = ? WHERE CAST(${column} AS TEXT) IN (?, ?)`,
          [label, code, `${code}.0`],
        );
      }
    }
  },
};
