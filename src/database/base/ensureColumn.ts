// Adds a column that a table lacks. A table that doesn't exist stays away, a column that exists stays as it is.

import { columnNames } from './schemaProbes';
import type { ResultSetConnection } from './types';

export async function ensureColumn(
  connection: ResultSetConnection,
  table: string,
  column: string,
  type: string,
): Promise<void> {
  const present = await columnNames(connection, table);
  if (present.size === 0 || present.has(column)) return;
  await connection.executeSql(`ALTER TABLE ${table} ADD COLUMN ${column} ${type}`, []);
}
