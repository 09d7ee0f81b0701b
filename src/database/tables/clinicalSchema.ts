// The statements that create the clinical mirror tables and their indexes, and the run that applies them.
// Every statement says IF NOT EXISTS: a run adds what a database lacks and changes nothing that it has.

import { logger } from '../../ground/logger/logger';
import type { SqlCommand, SqlValue } from '../base/types';
import { CLINICAL_TABLES, type ClinicalTable } from './clinicalTables';

/** The service, a transaction, or the connection of a migration: only that statements run matters here. */
export interface StatementRunner {
  executeSql(sql: string, params?: SqlValue[]): Promise<unknown>;
}

const BOOKKEEPING_COLUMNS =
  'version TEXT, CreatedAt DATETIME, UpdatedAt DATETIME, Deleted BOOLEAN, statecode TEXT';

export const CLINICAL_TABLE_STATEMENTS: readonly string[] = CLINICAL_TABLES.map(tableStatement);

// The column stands in square brackets: one engine reads a name in double quotes that no column has as a text, and
// would index that instead of failing.
export const CLINICAL_INDEX_STATEMENTS: readonly string[] = CLINICAL_TABLES.flatMap((table) =>
  Object.entries(table.indexes ?? {}).map(
    ([index, column]) => `CREATE INDEX IF NOT EXISTS "${index}" ON "${table.name}" ([${column}])`,
  ),
);

export async function ensureClinicalSchema(db: StatementRunner): Promise<void> {
  for (const statement of CLINICAL_TABLE_STATEMENTS) await db.executeSql(statement, []);
  for (const statement of CLINICAL_INDEX_STATEMENTS) await db.executeSql(statement, []);
  logger
    .child('clinicalSchema')
    .info(
      `clinical schema ensured (${CLINICAL_TABLE_STATEMENTS.length} tables, ` +
        `${CLINICAL_INDEX_STATEMENTS.length} indexes)`,
    );
}

/** Apart from the indexes, so that a bulk load fills tables that carry only their primary keys. */
export const clinicalTableStatements = (): SqlCommand[] => asCommands(CLINICAL_TABLE_STATEMENTS);
export const clinicalIndexStatements = (): SqlCommand[] => asCommands(CLINICAL_INDEX_STATEMENTS);

function asCommands(statements: readonly string[]): SqlCommand[] {
  return statements.map((statement) => [statement, []]);
}

function tableStatement({ name, columns, lastColumns }: ClinicalTable): string {
  const definitions = ['id TEXT PRIMARY KEY', columns, BOOKKEEPING_COLUMNS, lastColumns]
    .filter((part) => part !== undefined)
    .flatMap((part) => part.split(','))
    .map((definition) => definition.trim().replace(/^\w+/, '[$&]'));
  return `CREATE TABLE IF NOT EXISTS [${name}] (${definitions.join(', ')})`;
}
