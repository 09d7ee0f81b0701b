// The columns of a session that only make sense together: a conflict in one of them is decided for the whole group.

import { byTable, type ColumnName } from '../../../database/tables/schema/TABLES';

interface PropertyGroup {
  groupName: string;
  propertyNames: readonly string[];
}

const PROPERTY_GROUPS: Readonly<Record<string, readonly PropertyGroup[]>> = byTable(
  ({ conflictGroups }) =>
    conflictGroups &&
    Object.entries(conflictGroups).map(([groupName, propertyNames]) => ({ groupName, propertyNames })),
);

/** When a session really began and ended. Only the device that ran it knows, whatever the plan says by now. */
export const MEASURED_TIMES: readonly string[] = [
  'kvt_actualperiodstart',
  'kvt_actualperiodend',
] satisfies ColumnName<'kvt_encounterassignment'>[];

export const propertyGroupsOf = (table: string): readonly PropertyGroup[] => PROPERTY_GROUPS[table] ?? [];

export const hasPropertyGroups = (table: string): boolean => propertyGroupsOf(table).length > 0;

/** The column's whole group, or the column alone; names in lower case. */
export function columnsDecidedWith(table: string, column: string): readonly string[] {
  const name = column.toLowerCase();
  const group = propertyGroupsOf(table).find(({ propertyNames }) => propertyNames.includes(name));
  return group?.propertyNames ?? [name];
}

/** The columns that have to come from the same side as this one: a session would else end before it begins. */
export function columnsOfOneSide(table: string, column: string): readonly string[] {
  const name = column.toLowerCase();
  if (MEASURED_TIMES.includes(name)) return [name];
  return columnsDecidedWith(table, name).filter((other) => !MEASURED_TIMES.includes(other));
}
