// How a lookup column is written as a reference for the server, and which table the reference leads to.

import { byTable, columnsOf, type TableName, tablesWhere } from './schema/TABLES';

export interface NavPropertyBinding {
  property: string;
  table: TableName;
  entitySet: string;
}

/** By table, then by lookup column in lower case. */
export const NAV_PROPERTY_BINDINGS: Readonly<Record<string, Readonly<Record<string, NavPropertyBinding>>>> =
  byTable((table) => {
    const bindings = columnsOf(table).flatMap(([name, { reference }]) =>
      reference
        ? [[name.toLowerCase(), { ...reference, entitySet: entitySetNameOf(reference.table) }] as const]
        : [],
    );
    return bindings.length > 0 ? Object.fromEntries(bindings) : undefined;
  });

/** Only rows of these tables are reported as inactive when the server holds them so. */
export const INACTIVE_AWARE_LOOKUP_TABLES: ReadonlySet<string> = new Set(
  tablesWhere(({ heldWhileActive }) => heldWhileActive),
);

export function entitySetNameOf(table: string): string {
  if (table === '') return '';
  if (table.endsWith('y')) return `${table.slice(0, -1)}ies`;
  return table.endsWith('s') ? `${table}es` : `${table}s`;
}
