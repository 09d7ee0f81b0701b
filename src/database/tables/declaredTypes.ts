// The types with which the tables declare their columns, for code that has no database at hand.

import { byTable, columnsOf } from './schema/TABLES';

const TYPES = byTable(
  (table) => new Map(columnsOf(table).map(([name, { type }]) => [name.toLowerCase(), type])),
);

/** Undefined for a column that no table of its own declares. */
export const declaredTypeOf = (table: string, column: string): string | undefined =>
  TYPES[table]?.get(column.toLowerCase());
