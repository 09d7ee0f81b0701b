// Removes rows that the server no longer has, except those with a queued local change.

import { IN_ID_LIST, idList } from '../../../../database/base/idList';
import { quoteIdentifier } from '../../../../database/base/quoteIdentifier';
import { databaseService } from '../../../../database/databaseService';
import { chunked } from '../../../../shared/chunked';
import type { BeforeWriteCheck } from '../../syncParts';
import { PULL_ID_CHUNK } from '../pullTypes';

export async function deleteUnqueuedRows(
  table: string,
  ids: readonly string[],
  beforeWrite: BeforeWriteCheck,
): Promise<void> {
  const name = quoteIdentifier(table);
  for (const chunk of chunked(ids, PULL_ID_CHUNK)) {
    beforeWrite();
    await databaseService.executeSql(
      `DELETE FROM ${name} WHERE id ${IN_ID_LIST}
         AND NOT EXISTS (SELECT 1 FROM __pending_changes p WHERE p.tableName = ? AND p.recordId = ${name}.id)`,
      [idList(chunk), table],
    );
  }
}

/** The table's ids, less those of records with a queued change. */
export async function readUnqueuedIds(table: string): Promise<string[]> {
  const rows = await databaseService.executeSql<{ id: unknown }>(
    `SELECT t.id AS id FROM ${quoteIdentifier(table)} t
     WHERE NOT EXISTS (SELECT 1 FROM __pending_changes p WHERE p.tableName = ? AND p.recordId = t.id)`,
    [table],
  );
  return rows.map(({ id }) => id).filter((id) => typeof id === 'string');
}
