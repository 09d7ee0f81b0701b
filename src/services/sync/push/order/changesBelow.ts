// What has to wait for new records that the server doesn't have yet.
import type { PendingChange } from '../../../../database/base/types';
import { dependentTablesOf } from '../../../../database/tables/syncedTables';
import { rowKeyOf } from '../pushTypes';
import { readLocalRows } from './readLocalRows';

/** Those of the candidates whose rows name one of the records, or another new one that does. */
export async function changesBelow(
  records: readonly PendingChange[],
  candidates: readonly PendingChange[],
): Promise<PendingChange[]> {
  const texts = new Map<string, readonly string[]>();
  for (const table of dependentTablesOf(records.map(({ tableName }) => tableName))) {
    const changes = candidates.filter(({ tableName }) => tableName === table);
    for (const row of await readLocalRows(changes)) {
      const values = Object.values(row).filter((value) => typeof value === 'string');
      texts.set(
        rowKeyOf({ tableName: table, recordId: String(row.id) }),
        values.map((value) => value.toLowerCase()),
      );
    }
  }
  const missing = new Set(records.map(({ recordId }) => recordId.toLowerCase()));
  const below = new Set<PendingChange>();
  let count: number;
  do {
    count = below.size;
    for (const change of candidates) {
      if (below.has(change) || !texts.get(rowKeyOf(change))?.some((text) => missing.has(text))) continue;
      below.add(change);
      if (change.operation === 'insert') missing.add(change.recordId.toLowerCase());
    }
  } while (below.size > count);
  return [...below];
}
