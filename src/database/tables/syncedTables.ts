// The server tables that this device mirrors: which are pulled and in which order, which a feature flag gates,
// and in which order local changes go back, parents before their children.

import type { FeatureFlag } from '../../ground/flags/featureFlags';
import type { PendingOperation } from '../base/types';
import { byTable, TABLES, type TableName, tablesWhere } from './schema/TABLES';

/** Consumers walk the tables in this order, and send and record the list in it. */
export const SYNCED_TABLES: readonly string[] = TABLES.flatMap(({ name, pull }) =>
  pull ? { name, place: pull.place } : [],
)
  .sort((a, b) => a.place - b.place)
  .map(({ name }) => name);

/** A table without an entry is always on. */
export const TABLE_FEATURE_FLAGS: Readonly<Record<string, FeatureFlag>> = byTable(({ pull }) => pull?.flag);

/** Tables that a server may not offer: a pull never waits for them. */
export const OPTIONAL_SYNC_TABLES: ReadonlySet<string> = new Set(tablesWhere(({ pull }) => pull?.optional));

/** Lower tiers are pushed first. */
export const PUSH_TABLE_PRIORITY: Readonly<Record<string, number>> = byTable(({ push }) => push?.tier);

export const PUSH_ORDERED_TABLES: ReadonlySet<string> = new Set(Object.keys(PUSH_TABLE_PRIORITY));

/** The tables whose rows a table's rows refer to and must follow. */
export const PUSH_PARENT_TABLES: Readonly<Record<string, readonly string[]>> = byTable(
  ({ push }) => push?.after,
);

export const SESSION_DATA_TABLES: readonly string[] = tablesWhere(({ push }) => push?.givesUpUpdates);

/** The tables with all whose rows theirs must follow, directly or through others. */
export function withParentTables(...tables: readonly TableName[]): ReadonlySet<string> {
  const found = new Set<string>(tables);
  // The set grows while it is walked.
  for (const table of found) for (const parent of PUSH_PARENT_TABLES[table] ?? []) found.add(parent);
  return found;
}

/** Every table that depends on one of the given tables, directly or through others. */
export function dependentTablesOf(tables: Iterable<string>): Set<string> {
  const dependents = new Set<string>();
  const work = [...tables];
  // The list grows while it is walked.
  for (const parent of work) {
    for (const [table, parents] of Object.entries(PUSH_PARENT_TABLES)) {
      if (!parents.includes(parent) || dependents.has(table)) continue;
      dependents.add(table);
      work.push(table);
    }
  }
  return dependents;
}

/** A parked update of session data is not retried on schedule. */
export function isParkedRetryWithheld(
  table: string | null | undefined,
  operation: PendingOperation,
): boolean {
  return operation === 'update' && table != null && SESSION_DATA_TABLES.includes(table);
}
