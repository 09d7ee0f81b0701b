// The columns that each local table has, read once and remembered until a sync ends: a schema change adds columns.

import { quoteIdentifier } from '../../../../database/base/quoteIdentifier';
import type { ColumnTypes } from '../../../../database/tables/columnCoercers';
import type { ColumnMap } from '../../../../database/tables/serverRowWriter';
import { errorMessage } from '../../../../ground/logger/errorMessage';
import { logger } from '../../../../ground/logger/logger';
import { queryWithin, TABLE_READ_TIMEOUT_MS } from './queryWithin';

export type ColumnMapOutcome =
  | 'resolved'
  /** There is no such table. */
  | 'absent'
  /** The database did not answer. */
  | 'unavailable';

interface TableColumns {
  columns: ColumnMap;
  types: ColumnTypes;
}

const NO_COLUMNS: ReadonlyMap<string, string> = new Map();

const log = logger.child('schema');
const cache = new Map<string, TableColumns>();

export async function resolveColumnMap(
  table: string,
): Promise<{ columns: ColumnMap; outcome: ColumnMapOutcome }> {
  const cached = cache.get(table);
  if (cached) return { columns: cached.columns, outcome: 'resolved' };
  let rows: { name: string; type: string | null }[];
  try {
    rows = await queryWithin(TABLE_READ_TIMEOUT_MS, `PRAGMA table_info(${quoteIdentifier(table)})`);
  } catch (error) {
    const hasTimedOut = errorMessage(error, '').includes('timed out');
    if (hasTimedOut) log.warn('getColumnMap: PRAGMA timed out — returning empty map', { table });
    else log.debug('getColumnMap: table not available yet — returning empty map', { table });
    return { columns: NO_COLUMNS, outcome: 'unavailable' };
  }
  if (rows.length === 0) return { columns: NO_COLUMNS, outcome: 'absent' };
  const columns = new Map(rows.map(({ name }) => [name.toLowerCase(), name]));
  cache.set(table, {
    columns,
    types: new Map(rows.map(({ name, type }) => [name, (type ?? '').toUpperCase()])),
  });
  return { columns, outcome: 'resolved' };
}

/** Each column's name in lower case with its name as the table spells it; empty when the table can't be read. */
export async function getColumnMap(table: string): Promise<ColumnMap> {
  return (await resolveColumnMap(table)).columns;
}

/** Reads nothing: empty until `getColumnMap` has read the table. */
export function getColumnTypes(table: string): ColumnTypes {
  return cache.get(table)?.types ?? NO_COLUMNS;
}

export function clearColumnMapCache(): void {
  cache.clear();
}

export async function primeColumnMaps(tables: readonly string[]): Promise<void> {
  for (const table of tables) await resolveColumnMap(table);
}
