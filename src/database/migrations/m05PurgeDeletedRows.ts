import { quoteIdentifier } from '../base/quoteIdentifier';
import { selectRows } from '../base/schemaProbes';
import type { Migration } from './Migration';

/** Rows that the server had marked deleted leave the device. */
export const m05PurgeDeletedRows: Migration = {
  version: 5,
  run: async (connection) => {
    const tables = await selectRows<{ name: string }>(
      connection,
      `SELECT name FROM sqlite_master WHERE type = 'table'
         AND substr(name, 1, 7) <> 'sqlite_' AND substr(name, 1, 1) <> '_'`,
    );
    for (const { name } of tables) {
      try {
        await connection.executeSql(`DELETE FROM ${quoteIdentifier(name)} WHERE Deleted = 1`, []);
      } catch {
        // Tables of this device only have no such mark.
      }
    }
  },
};
