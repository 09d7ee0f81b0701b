// Takes seeded rows out of the database, with what tests have made of them since: sessions, data and signatures, and the
// changes that wait to be sent.

import { IN_ID_LIST, idList } from '../database/base/idList';
import { quoteIdentifier } from '../database/base/quoteIdentifier';
import type { SqlTransaction } from '../database/base/types';
import { databaseService } from '../database/databaseService';
import { partsOf } from '../database/tables/schema/TABLES';
import type { SeedRow } from './SeedRow';

/** Rows that belong to the record in their column; each after those it may belong to. */
const FOLLOWING_ROWS = [
  { table: 'kvt_encounterassignment', column: 'kvt_authorizationservice_id' },
  { table: 'kvt_attestation', column: 'kvt_regardingobjectid' },
  { table: 'msemr_observation', column: 'kvt_encounterservice_id' },
  ...partsOf('msemr_goal'),
];

export async function clearSeededRows(rows: readonly SeedRow[]): Promise<void> {
  await databaseService.ensurePendingChangesTable();
  await databaseService.transaction(async (tx) => {
    const ids = new Set(rows.map(({ id }) => id));
    for (const { table, column } of FOLLOWING_ROWS) {
      const followers = await tx.executeSql<{ id: string }>(
        `SELECT id FROM ${table} WHERE ${column} ${IN_ID_LIST}`,
        [idList(ids)],
      );
      for (const { id } of followers) ids.add(id);
    }
    const tables = new Set([...rows.map(({ table }) => table), ...FOLLOWING_ROWS.map(({ table }) => table)]);
    for (const table of tables) await deleteRows(tx, table, ids);
    await tx.executeSql(`DELETE FROM __pending_changes WHERE recordId ${IN_ID_LIST}`, [idList(ids)]);
  });
}

const deleteRows = (tx: SqlTransaction, table: string, ids: ReadonlySet<string>) =>
  tx.executeSql(`DELETE FROM ${quoteIdentifier(table)} WHERE id ${IN_ID_LIST}`, [idList(ids)]);
