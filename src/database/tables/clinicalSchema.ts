// The statements that create the clinical mirror tables and their indexes, and the run that applies them.
// Every statement says IF NOT EXISTS: a run adds what a database lacks and changes nothing that it has.

import { logger } from '../../ground/logger/logger';
import type { SqlCommand, SqlValue } from '../base/types';
import { type AnyTable, columnsOf, TABLES } from './schema/TABLES';
import { BOOKKEEPING_COLUMNS } from './schema/table';

/** The service, a transaction, or the connection of a migration: only that statements run matters here. */
export interface StatementRunner {
  executeSql(sql: string, params?: SqlValue[]): Promise<unknown>;
}

/** Those that no migration creates. */
export const CLINICAL_TABLES = TABLES.filter(({ since }) => since === undefined);

export const CLINICAL_TABLE_STATEMENTS: readonly string[] = CLINICAL_TABLES.map(tableStatement);
export const CLINICAL_INDEX_STATEMENTS: readonly string[] = CLINICAL_TABLES.flatMap((table) =>
  indexStatements(table, indexesOf(table)),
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

export function tableStatement({ name, columns, lastColumns = {} }: AnyTable): string {
  const definitions = [
    ...Object.entries(columns),
    ...BOOKKEEPING_COLUMNS,
    ...Object.entries(lastColumns),
  ].map(([column, { type }]) => `[${column}] ${type}`);
  return `CREATE TABLE IF NOT EXISTS [${name}] ([id] TEXT PRIMARY KEY, ${definitions.join(', ')})`;
}

export interface TableIndex {
  index: string;
  column: string;
  /** That of the column. */
  since?: number;
}

// The column stands in square brackets: one engine reads a name in double quotes that no column has as a text, and
// would index that instead of failing.
export function indexStatements({ name }: AnyTable, indexes: readonly TableIndex[]): string[] {
  return indexes.map(
    ({ index, column }) => `CREATE INDEX IF NOT EXISTS "${index}" ON "${name}" ([${column}])`,
  );
}

/** By name. */
export function indexesOf(table: AnyTable): TableIndex[] {
  return columnsOf(table)
    .flatMap(([column, { index, since }]) => (index ? { index, column, since } : []))
    .sort((a, b) => (a.index < b.index ? -1 : 1));
}
