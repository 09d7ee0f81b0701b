// The columns that each local table has, read once for each connection. A schema change adds columns: each sync asks first
// whether there was one.

import { connectionGenerations } from '../../../../database/base/connectionGeneration';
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

/** Another connection begins anew: an answer of the one before comes into what is forgotten. */
let known = { generation: -1, schemaVersion: -1, tables: new Map<string, TableColumns>() };

function knownTables(): Map<string, TableColumns> {
  const { connectionGeneration: generation } = connectionGenerations;
  if (known.generation !== generation) known = { generation, schemaVersion: -1, tables: new Map() };
  return known.tables;
}

export async function resolveColumnMap(
  table: string,
): Promise<{ columns: ColumnMap; outcome: ColumnMapOutcome }> {
  const tables = knownTables();
  const cached = tables.get(table);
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
  tables.set(table, {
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
  return knownTables().get(table)?.types ?? NO_COLUMNS;
}

export function clearColumnMapCache(): void {
  known.tables = new Map();
}

/** To be called as a sync begins. Never rejects. */
export async function forgetOutdatedColumnMaps(): Promise<void> {
  knownTables();
  const asked = known;
  const schemaVersion = await queryWithin<{ schema_version: number }>(
    TABLE_READ_TIMEOUT_MS,
    'PRAGMA schema_version',
  ).then(
    ([row]) => row?.schema_version ?? -1,
    () => -1,
  );
  if (schemaVersion !== -1 && schemaVersion === asked.schemaVersion) return;
  asked.tables = new Map();
  asked.schemaVersion = schemaVersion;
}

export async function primeColumnMaps(tables: readonly string[]): Promise<void> {
  for (const table of tables) await resolveColumnMap(table);
}
