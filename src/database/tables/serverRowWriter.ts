// Builds the statements that write server rows into the mirror tables: keys matched without regard to case, values
// coerced, many rows to a statement. It runs nothing; callers choose the batch, the transaction and the lock.

import { chunked } from '../../shared/chunked';
import { quoteIdentifier } from '../base/quoteIdentifier';
import type { SqlCommand, SqlValue } from '../base/types';
import { type ColumnCoercer, type ColumnTypes, columnCoercersOf } from './columnCoercers';

/** Each local column's name in lower case, mapped to the name as the table spells it. */
export type ColumnMap = ReadonlyMap<string, string>;
export type ServerRecord = Record<string, unknown>;

export interface MappedRow {
  filteredKeys: string[];
  values: SqlValue[];
}

/** Holds a write back while the record has a queued change. */
export interface PendingGuard {
  table: string;
  id: string;
}

export const MAX_ROWS_PER_STATEMENT = 50;

/** Its arguments are the guarded record's table and id. */
export const NOT_PENDING_GUARD_SQL =
  'NOT EXISTS (SELECT 1 FROM __pending_changes WHERE tableName = ? AND recordId = ?)';

/** What the server sends as null is empty here too, but for the columns that a caller names. */
const CLEARS_ALL: ReadonlySet<string> = new Set();

/** The record's values under their local column names; null when no key has a local column. */
export function mapServerRowColumns(
  table: string,
  record: ServerRecord,
  columnMap: ColumnMap,
  columnTypes?: ColumnTypes,
): MappedRow | null {
  const etag = record['@odata.etag'];
  const source =
    typeof etag === 'string' && etag !== '' && columnMap.has('version')
      ? { ...record, version: etag }
      : record;
  const coercerOf = columnCoercersOf(table, columnTypes);
  const filteredKeys: string[] = [];
  const values: SqlValue[] = [];
  for (const key of Object.keys(source)) {
    if (key.startsWith('@')) continue;
    const column = columnMap.get(key.toLowerCase());
    if (column === undefined) continue;
    filteredKeys.push(column);
    values.push(coercerOf(column)(source[key]));
  }
  return filteredKeys.length > 0 ? { filteredKeys, values } : null;
}

export function buildServerRowUpsert(
  table: string,
  record: ServerRecord,
  columnMap: ColumnMap,
  columnTypes?: ColumnTypes,
  guard?: PendingGuard,
  keptOverNull?: ReadonlySet<string>,
): (MappedRow & { sql: string }) | null {
  const row = mapServerRowColumns(table, record, columnMap, columnTypes);
  if (!row) return null;
  const sql = buildUpsertSql(table, row.filteredKeys, 1, { isGuarded: guard !== undefined, keptOverNull });
  return guard ? { ...row, sql, values: [...row.values, guard.table, guard.id] } : { ...row, sql };
}

/** Records that carry the same columns share statements; their order within such a group holds. */
export function buildServerRowUpsertBatches(
  table: string,
  records: readonly ServerRecord[],
  columnMap: ColumnMap,
  variableLimit: number,
  rowCeiling: number = MAX_ROWS_PER_STATEMENT,
  columnTypes?: ColumnTypes,
  keptOverNull?: ReadonlySet<string>,
): SqlCommand[] {
  const groups = new Map<string, MappedRow[]>();
  for (const record of records) {
    const row = mapServerRowColumns(table, record, columnMap, columnTypes);
    if (!row) continue;
    const key = row.filteredKeys.join('\n');
    const group = groups.get(key);
    if (group) group.push(row);
    else groups.set(key, [row]);
  }
  return [...groups.values()].flatMap((rows) => {
    const columns = rows[0]?.filteredKeys ?? [];
    const statementOf = keptStatements(table, columns, new Map(), keptOverNull);
    return chunked(rows, rowsPerStatement(columns.length, variableLimit, rowCeiling)).map(
      (chunk): SqlCommand => [statementOf(chunk.length), chunk.flatMap((row) => row.values)],
    );
  });
}

/** For rows given as value lists aligned with the columns; the caller keeps the statement cache for one table. */
export function buildColumnarUpsertBatches(
  table: string,
  localColumns: readonly string[],
  coercers: readonly ColumnCoercer[],
  rows: readonly (readonly unknown[])[],
  variableLimit: number,
  rowCeiling: number = MAX_ROWS_PER_STATEMENT,
  statementCache: Map<number, string> = new Map(),
  keptOverNull?: ReadonlySet<string>,
): SqlCommand[] {
  const width = localColumns.length;
  if (rows.length === 0 || width === 0) return [];
  const statementOf = keptStatements(table, localColumns, statementCache, keptOverNull);
  return chunked(rows, rowsPerStatement(width, variableLimit, rowCeiling)).map((chunk) => {
    const values = new Array<SqlValue>(chunk.length * width);
    let next = 0;
    for (const row of chunk) {
      for (let i = 0; i < width; i++) values[next++] = coercers[i]?.(row[i]);
    }
    return [statementOf(chunk.length), values];
  });
}

function rowsPerStatement(columnCount: number, variableLimit: number, rowCeiling: number): number {
  return Math.max(1, Math.min(rowCeiling, Math.floor(variableLimit / columnCount)));
}

function keptStatements(
  table: string,
  columns: readonly string[],
  cache: Map<number, string>,
  keptOverNull?: ReadonlySet<string>,
) {
  return (rowCount: number): string => {
    let sql = cache.get(rowCount);
    if (sql === undefined) {
      sql = buildUpsertSql(table, columns, rowCount, { keptOverNull });
      cache.set(rowCount, sql);
    }
    return sql;
  };
}

interface UpsertForm {
  isGuarded?: boolean;
  /** Names in lower case. */
  keptOverNull?: ReadonlySet<string>;
}

function buildUpsertSql(
  table: string,
  columns: readonly string[],
  rowCount: number,
  { isGuarded = false, keptOverNull = CLEARS_ALL }: UpsertForm,
): string {
  const target = quoteIdentifier(table);
  const placeholders = columns.map(() => '?').join(', ');
  // The WHERE of the guarded form also keeps ON CONFLICT from being read as a part of the SELECT.
  const source = isGuarded
    ? `SELECT ${placeholders} WHERE ${NOT_PENDING_GUARD_SQL}`
    : `VALUES ${new Array(rowCount).fill(`(${placeholders})`).join(', ')}`;
  const into = `INTO ${target} (${columns.map(quoteIdentifier).join(', ')}) ${source}`;
  const updates = columns
    .filter((column) => column.toLowerCase() !== 'id')
    .map((column) => {
      const name = quoteIdentifier(column);
      return keptOverNull.has(column.toLowerCase())
        ? `${name} = COALESCE(excluded.${name}, ${target}.${name})`
        : `${name} = excluded.${name}`;
    });
  return updates.length > 0
    ? `INSERT ${into} ON CONFLICT(id) DO UPDATE SET ${updates.join(', ')}`
    : `INSERT OR IGNORE ${into}`;
}
