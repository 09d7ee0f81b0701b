// The rows of local tables, as merges read, compare and write them.

import { quoteIdentifier } from '../../../database/base/quoteIdentifier';
import type { SqlRow, SqlRunner } from '../../../database/base/types';
import { mapServerRowColumns } from '../../../database/tables/serverRowWriter';
import { getColumnMap, getColumnTypes } from '../pull/writes/columnMaps';

/** The server's row as the local table stores it; the row itself when the table can't be read. */
export async function serverRowToLocal(
  table: string,
  row: Readonly<Record<string, unknown>>,
): Promise<SqlRow> {
  const mapped = mapServerRowColumns(table, row, await getColumnMap(table), getColumnTypes(table));
  return mapped
    ? (Object.fromEntries(
        mapped.filteredKeys.map((key, index) => [key, mapped.values[index] ?? null]),
      ) as SqlRow)
    : (row as SqlRow);
}

export async function readRow(db: SqlRunner, table: string, id: string): Promise<SqlRow | null> {
  const [row] = await db.executeSql<SqlRow>(`SELECT * FROM ${quoteIdentifier(table)} WHERE id = ?`, [id]);
  return row ?? null;
}

/** What the queued change builds on from now on; merges decide against it. */
export async function writeConflictBase(
  tx: SqlRunner,
  table: string,
  recordId: string,
  base: Readonly<Record<string, unknown>>,
): Promise<void> {
  await tx.executeSql('UPDATE __pending_changes SET baseValues = ? WHERE tableName = ? AND recordId = ?', [
    JSON.stringify(base),
    table,
    recordId,
  ]);
}

/** Columns in which the second row differs from the first, in lower case. */
export function changedColumns(before: SqlRow, after: SqlRow): Set<string> {
  const changed = Object.keys(after).filter((column) => (before[column] ?? null) !== (after[column] ?? null));
  return new Set(changed.map((column) => column.toLowerCase()));
}
