// What the descriptions of the tables give to each migration. A fresh database gets all of it at once, an older one step by
// step. Steps may run again.

import { errorMessage } from '../../ground/logger/errorMessage';
import { logger } from '../../ground/logger/logger';
import { ensureColumn } from '../base/ensureColumn';
import type { ResultSetConnection } from '../base/types';
import { indexesOf, indexStatements, tableStatement } from './clinicalSchema';
import { DEVICE_TABLES } from './schema/deviceTables';
import { columnsOf, TABLES } from './schema/TABLES';

interface AddedColumn {
  table: string;
  column: string;
  type: string;
  since: number;
}

const ADDED_COLUMNS: readonly AddedColumn[] = [
  ...TABLES.flatMap((table) =>
    columnsOf(table).flatMap(([column, { type, since }]) =>
      since === undefined ? [] : { table: table.name, column, type, since },
    ),
  ),
  ...DEVICE_TABLES.flatMap(({ name, laterColumns = {} }) =>
    Object.entries(laterColumns).flatMap(([since, columns]) =>
      Object.entries(columns).map(([column, type]) => ({ table: name, column, type, since: Number(since) })),
    ),
  ),
];

/** Makes the look-up of a session's observations by code fast; no result depends on it. */
export async function ensureObservationSessionCodeIndex(connection: ResultSetConnection): Promise<void> {
  try {
    await connection.executeSql(
      `CREATE INDEX IF NOT EXISTS idx_msemr_observation_encounterservice_code
         ON msemr_observation(kvt_encounterservice_id, msemr_code_id)`,
      [],
    );
  } catch (error) {
    logger
      .child('migrationSchema')
      .warn('observation index create failed (perf-only, continuing):', errorMessage(error));
  }
}

/** The tables and columns that came with the migration of this number. */
export async function ensureSchemaOf(connection: ResultSetConnection, version: number): Promise<void> {
  const isNew = ({ since }: { since?: number }) => since === version;
  const created = [
    ...TABLES.filter(isNew).map(tableStatement),
    ...DEVICE_TABLES.filter(isNew).map(deviceTableStatement),
  ];
  for (const statement of created) await connection.executeSql(statement, []);
  for (const { table, column, type } of ADDED_COLUMNS.filter(isNew)) {
    await ensureColumn(connection, table, column, type);
  }
  // Those of the oldest tables are made apart: a first load is faster without them.
  const indexes = TABLES.filter(({ since }) => since !== undefined).flatMap((table) =>
    indexStatements(
      table,
      indexesOf(table).filter((index) => isNew(table) || isNew(index)),
    ),
  );
  for (const statement of indexes) await connection.executeSql(statement, []);
}

/** For a database that is built from nothing. */
export async function ensureAppLocalSchema(connection: ResultSetConnection): Promise<void> {
  await ensureObservationSessionCodeIndex(connection);
  const versions = [...TABLES, ...DEVICE_TABLES, ...ADDED_COLUMNS].flatMap(({ since }) => since ?? []);
  for (const version of [...new Set(versions)].sort((a, b) => a - b)) {
    await ensureSchemaOf(connection, version);
  }
}

function deviceTableStatement({ name, columns, laterColumns = {} }: (typeof DEVICE_TABLES)[number]): string {
  const definitions = [columns, ...Object.values(laterColumns)]
    .flatMap((part) => Object.entries(part))
    .map(([column, definition]) => `${column} ${definition}`);
  return `CREATE TABLE IF NOT EXISTS ${name} (${definitions.join(', ')})`;
}
