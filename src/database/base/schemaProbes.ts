// Tells whether a table or columns exist, over the connection that migrations and repairs use.

import { asRows } from './resultSets';
import type { ResultSetConnection, SqlValue } from './types';

export async function tableExists(connection: ResultSetConnection, table: string): Promise<boolean> {
  const [row] = await selectRows<{ cnt: number }>(
    connection,
    "SELECT count(*) AS cnt FROM sqlite_master WHERE type='table' AND name=?",
    [table],
  );
  return (row?.cnt ?? 0) > 0;
}

/** True only when the table exists and has every column, spelled exactly so. A failed look counts as false. */
export async function hasColumns(
  connection: ResultSetConnection,
  table: string,
  columns: string[],
): Promise<boolean> {
  try {
    const present = await columnNames(connection, table);
    return present.size > 0 && columns.every((column) => present.has(column));
  } catch {
    return false;
  }
}

export async function columnNames(connection: ResultSetConnection, table: string): Promise<Set<string>> {
  const rows = await selectRows<{ name: string }>(connection, `PRAGMA table_info(${table})`);
  return new Set(rows.map((row) => row.name));
}

export const selectRows = <Row>(
  connection: ResultSetConnection,
  sql: string,
  params: SqlValue[] = [],
): Promise<Row[]> => asRows(connection).executeSql<Row>(sql, params);
