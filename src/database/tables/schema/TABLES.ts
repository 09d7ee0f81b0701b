// Every table of the server that this database keeps. The lists of tables and columns elsewhere are read off here.
// A new table is described in the file of its subject, a new column is a line in its table: both with the number of their
// migration as `since`, and that entry in `MIGRATIONS`, which also has the table pulled again.
// The practice server is the other side and keeps a list of its own: `practice-server/store/tables.ts`.

import type { SqlValue } from '../../base/types';
import { ATTESTATION_TABLES } from './attestationTables';
import { AUTHORIZATION_TABLES } from './authorizationTables';
import { CARE_TEAM_TABLES } from './careTeamTables';
import { CLIENT_FIELD_TABLES } from './clientFieldTables';
import { CODE_SYSTEM_TABLES } from './codeSystemTables';
import { COVERAGE_TABLES } from './coverageTables';
import { ENVIRONMENT_VARIABLE_TABLES } from './environmentVariableTables';
import { GOAL_TABLES } from './goalTables';
import { NOTE_TEMPLATE_TABLES } from './noteTemplateTables';
import { OBSERVATION_TABLES } from './observationTables';
import { PERSON_TABLES } from './personTables';
import { PHASE_RULE_TABLES } from './phaseRuleTables';
import { PROMPT_LEVEL_TABLES } from './promptLevelTables';
import { SESSION_TABLES } from './sessionTables';
import { BOOKKEEPING_COLUMNS, type Column, type Table } from './table';
import { TARGET_LIBRARY_TABLES } from './targetLibraryTables';
import { TARGET_TABLES } from './targetTables';

const DESCRIBED = [
  ...PERSON_TABLES,
  ...COVERAGE_TABLES,
  ...AUTHORIZATION_TABLES,
  ...CARE_TEAM_TABLES,
  ...GOAL_TABLES,
  ...TARGET_TABLES,
  ...PHASE_RULE_TABLES,
  ...PROMPT_LEVEL_TABLES,
  ...TARGET_LIBRARY_TABLES,
  ...SESSION_TABLES,
  ...OBSERVATION_TABLES,
  ...ATTESTATION_TABLES,
  ...CODE_SYSTEM_TABLES,
  ...CLIENT_FIELD_TABLES,
  ...ENVIRONMENT_VARIABLE_TABLES,
  ...NOTE_TEMPLATE_TABLES,
] as const;

export type TableName = (typeof DESCRIBED)[number]['name'];
/** Those whose rows people change here: a description without `push` is for reading. */
export type SentTableName = Exclude<(typeof DESCRIBED)[number], { push?: undefined }>['name'];
type Described<Name extends TableName> = Extract<(typeof DESCRIBED)[number], { name: Name }>;
type KeysOf<Columns> = Columns extends unknown ? keyof Columns & string : never;
/** Besides `id` and what all tables have. */
export type ColumnName<Name extends TableName> =
  KeysOf<Described<Name>['columns']> | KeysOf<NonNullable<Described<Name>['lastColumns']>>;
/** What a write gives a row. */
export type FieldsOf<Name extends TableName> = Partial<
  Record<ColumnName<Name> | 'id' | 'version' | 'statecode' | 'Deleted' | 'CreatedAt' | 'UpdatedAt', SqlValue>
>;
export type TableColumn = {
  [Name in TableName]: readonly [table: Name, column: ColumnName<Name>];
}[TableName];

export type AnyTable = Table<TableName, string, string, TableName>;

/** In the order in which a new database is built. A description that names a table which isn't there fails here. */
export const TABLES: readonly AnyTable[] = DESCRIBED;

export const columnsOf = (table: AnyTable): [name: string, column: Column<TableName>][] =>
  Object.entries({ ...table.columns, ...table.lastColumns, ...table.formerColumns });

export const tablesWhere = (holds: (table: AnyTable) => unknown): readonly TableName[] =>
  TABLES.filter(holds).map(({ name }) => name);

export interface TablePart {
  table: TableName;
  column: string;
  ownerTable: TableName;
}

/** What belongs to the rows of a table, down to the parts of parts; owners stand before what they own. */
export const partsOf = (ownerTable: TableName): readonly TablePart[] =>
  TABLES.flatMap(({ name, partOf }) =>
    partOf?.table === ownerTable
      ? [{ table: name, column: partOf.column, ownerTable }, ...partsOf(name)]
      : [],
  );

/** Tables of which there is nothing to tell are absent. */
export function byTable<T>(tell: (table: AnyTable) => T | undefined): Readonly<Record<string, T>> {
  const told = TABLES.map((table) => [table.name, tell(table)] as const);
  return Object.fromEntries(told.filter((entry): entry is [TableName, T] => entry[1] !== undefined));
}

/** By table, the columns that this holds for: their names in lower case. */
export const columnsWhere = (
  holds: (column: Column<TableName>) => unknown,
): Readonly<Record<string, ReadonlySet<string>>> =>
  byTable((table) => {
    const names = columnsOf(table).flatMap(([name, column]) => (holds(column) ? name.toLowerCase() : []));
    return names.length > 0 ? new Set(names) : undefined;
  });

export const EVERY_COLUMN: readonly [name: string, column: Column][] = [
  ...BOOKKEEPING_COLUMNS,
  ...TABLES.flatMap(columnsOf),
];

/** Of any table, in lower case: some rules go by the column's name alone. */
export const columnNamesWhere = (holds: (column: Column) => unknown): ReadonlySet<string> =>
  new Set(EVERY_COLUMN.flatMap(([name, column]) => (holds(column) ? name.toLowerCase() : [])));
