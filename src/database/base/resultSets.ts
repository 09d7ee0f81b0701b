// Small adapters between the two shapes of a statement's result: plain rows, and a list of one result set.
import type { ResultSetConnection, SqlRow, SqlRunner, SqlValue } from './types';

export const asResultSets = (db: SqlRunner): ResultSetConnection => ({
  async executeSql<Row = SqlRow>(sql: string, params?: SqlValue[]) {
    const rows = await db.executeSql<Row>(sql, params);
    return [{ rows: { length: rows.length, item: (index: number) => rows[index] ?? null } }];
  },
});

export const asRows = (connection: ResultSetConnection): SqlRunner => ({
  async executeSql<Row = SqlRow>(sql: string, params?: SqlValue[]) {
    const [result] = await connection.executeSql<Row>(sql, params);
    return Array.from({ length: result?.rows.length ?? 0 }, (_, index) => result?.rows.item(index) as Row);
  },
});
