// Brings an existing database to the current schema at every open. A migration records its number only after all
// of its work, so a run that fails goes on at the first unrecorded one when the database opens next.

import { errorMessage } from '../../ground/logger/errorMessage';
import { logger } from '../../ground/logger/logger';
import { databaseParts } from '../base/databaseParts';
import { ensureColumn } from '../base/ensureColumn';
import { IN_ID_LIST, idList } from '../base/idList';
import type { OwedRepull } from '../base/owedRepulls';
import { selectRows, tableExists } from '../base/schemaProbes';
import type { ResultSetConnection, SqlCommand } from '../base/types';
import { DB_SCHEMA_VERSION, MIGRATIONS } from '../migrations/MIGRATIONS';
import type { Migration, Repulls } from '../migrations/Migration';
import { enrolStrandedConfigRepair } from '../repairs/enrolStrandedConfigRepair';
import { ensureSchemaOf } from '../tables/appLocalSchema';
import { CLINICAL_TABLES, ensureClinicalSchema, indexesOf } from '../tables/clinicalSchema';
import { columnsOf, TABLES } from '../tables/schema/TABLES';

/** A database without history was made by the version that began to count here. */
const BASELINE_VERSION = 5;

const CREATE_HISTORY =
  'CREATE TABLE IF NOT EXISTS _migrations (version INTEGER PRIMARY KEY, appliedAt TEXT NOT NULL)';

const log = logger.child('migrations');

/** The columns that reached devices by a migration: an initial sync that didn't bring one owes its table a re-pull. */
export const OWED_COLUMN_REPULLS: readonly OwedRepull[] = TABLES.flatMap((table) =>
  columnsOf(table).flatMap(([awaitedColumn, { awaited, since = 0 }]) =>
    awaited ? { table: table.name, awaitedColumn, since } : [],
  ),
)
  .sort((a, b) => a.since - b.since)
  .map(({ table, awaitedColumn }) => ({ table, awaitedColumn }));

/** Gives the versions it went from and to, or null when nothing was to do. */
export async function runSchemaMigrations(
  connection: ResultSetConnection,
): Promise<{ from: number; to: number } | null> {
  await connection.executeSql(CREATE_HISTORY, []);
  if (!(await tableExists(connection, 'msemr_encounter'))) {
    log.info('no synced schema yet — deferring migrations to the next open');
    return null;
  }
  await enrolStrandedConfigRepair();
  const from = await currentVersion(connection);
  if (from === DB_SCHEMA_VERSION) await completeIndexes(connection);
  if (from >= DB_SCHEMA_VERSION) return null;
  await applyMigrations(connection, from);
  return { from, to: DB_SCHEMA_VERSION };
}

/** They come last when a database is built: one that the power left unfinished would be slow for good. */
async function completeIndexes(connection: ResultSetConnection): Promise<void> {
  const names = CLINICAL_TABLES.flatMap(indexesOf).map(({ index }) => index);
  const [found] = await selectRows<{ count: number }>(
    connection,
    `SELECT count(*) AS count FROM sqlite_master WHERE type = 'index' AND name ${IN_ID_LIST}`,
    [idList(names)],
  );
  if (found?.count !== names.length) await ensureClinicalSchema(connection);
}

export async function applyMigrations(connection: ResultSetConnection, fromVersion: number): Promise<void> {
  if (fromVersion >= DB_SCHEMA_VERSION) return;
  await ensureIndexedColumns(connection);
  await ensureClinicalSchema(connection);
  for (const migration of MIGRATIONS) {
    if (migration.version > fromVersion) await applyMigration(connection, migration);
  }
}

/**
 * For a database that is built from nothing in its current shape: no migration ever runs on it. One that was there before
 * keeps its own history, and is migrated when it opens next.
 */
export function migrationHistoryCommands(): SqlCommand[] {
  const versions = Array.from({ length: DB_SCHEMA_VERSION }, (_, index) => index + 1);
  return [
    [CREATE_HISTORY, []],
    [
      `INSERT INTO _migrations (version, appliedAt) SELECT value, ? FROM json_each(?)
       WHERE NOT EXISTS (SELECT 1 FROM _migrations)`,
      [new Date().toISOString(), JSON.stringify(versions)],
    ],
  ];
}

/** Readers tolerate a table that a migration hasn't created yet. */
export function isNoSuchTableError(error: unknown): boolean {
  return /no such table/i.test(errorMessage(error));
}

async function currentVersion(connection: ResultSetConnection): Promise<number> {
  const [row] = await selectRows<{ version: number | null }>(
    connection,
    'SELECT MAX(version) AS version FROM _migrations',
  );
  if (row?.version) return row.version;
  await connection.executeSql('INSERT OR IGNORE INTO _migrations (version, appliedAt) VALUES (?, ?)', [
    BASELINE_VERSION,
    new Date().toISOString(),
  ]);
  log.info(`no migration history — baselined at ${BASELINE_VERSION}`);
  return BASELINE_VERSION;
}

/** A table from before an indexed column existed would fail the schema at every open, and never migrate. */
async function ensureIndexedColumns(connection: ResultSetConnection): Promise<void> {
  for (const table of CLINICAL_TABLES) {
    for (const [column, { index, type }] of columnsOf(table)) {
      if (index) await ensureColumn(connection, table.name, column, type);
    }
  }
}

async function applyMigration(connection: ResultSetConnection, migration: Migration): Promise<void> {
  await ensureSchemaOf(connection, migration.version);
  await migration.run?.(connection);
  if (migration.repull) await databaseParts.owedRepulls.oweFullRepull(entriesOf(migration.repull));
  if (migration.repullIfNotOwed)
    await databaseParts.owedRepulls.oweFullRepullIfNotOwed(entriesOf(migration.repullIfNotOwed));
  await connection.executeSql('INSERT INTO _migrations (version, appliedAt) VALUES (?, ?)', [
    migration.version,
    new Date().toISOString(),
  ]);
}

const entriesOf = (repulls: Repulls): OwedRepull[] =>
  Object.entries(repulls).map(([table, awaitedColumn]) => ({ table, awaitedColumn }));
