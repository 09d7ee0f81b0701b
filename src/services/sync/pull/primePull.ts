// Reads which columns the requested tables have on this device, before any of their rows arrive.

import { SYNCED_TABLES } from '../../../database/tables/syncedTables';
import type { TablePullState } from './pullTypes';
import { getColumnTypes, resolveColumnMap } from './writes/columnMaps';

export interface PrimedTables {
  states: Map<string, TablePullState>;
  /** The database did not answer for these: their rows must come again. */
  unprimed: Set<string>;
}

/** A table that doesn't exist here is in neither: its rows are dropped. */
export async function primePull(tables: readonly string[] = []): Promise<PrimedTables> {
  const states = new Map<string, TablePullState>();
  const unprimed = new Set<string>();
  for (const table of tables.length > 0 ? tables : SYNCED_TABLES) {
    const { columns, outcome } = await resolveColumnMap(table);
    if (outcome === 'unavailable') unprimed.add(table);
    if (outcome !== 'resolved') continue;
    states.set(table, {
      table,
      columnMap: columns,
      columnTypes: getColumnTypes(table),
      wireColumns: null,
      buffer: { columns: [], values: [] },
      applied: 0,
    });
  }
  return { states, unprimed };
}
