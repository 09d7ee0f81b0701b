// The rows of queued changes as this device holds them; a deleted one has none.
import { IN_ID_LIST, idList } from '../../../../database/base/idList';
import { quoteIdentifier } from '../../../../database/base/quoteIdentifier';
import type { PendingChange, SqlRow } from '../../../../database/base/types';
import { databaseService } from '../../../../database/databaseService';

/**
 * Runs one query for each table, so the rows come back grouped by table and not in the order of
 * the changes. A record that is gone leaves no gap: match rows by their values, never by position.
 */
export async function readLocalRows(changes: readonly PendingChange[]): Promise<SqlRow[]> {
  const rows: SqlRow[] = [];
  for (const table of new Set(changes.map(({ tableName }) => tableName))) {
    const ids = changes.flatMap(({ tableName, recordId }) => (tableName === table ? recordId : []));
    rows.push(
      ...(await databaseService.executeSql(`SELECT * FROM ${quoteIdentifier(table)} WHERE id ${IN_ID_LIST}`, [
        idList(ids),
      ])),
    );
  }
  return rows;
}
