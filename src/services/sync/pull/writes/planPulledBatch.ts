// Prepares a pulled batch while the one before it is being written. Which of its records have a queued local change, and
// are merged instead of written, is only known when its own turn comes.

import type { DeliveryWatch } from '../../../../database/base/deliveryWatch';
import type { SqlCommand } from '../../../../database/base/types';
import type { ServerRecord } from '../../../../database/tables/serverRowWriter';
import { type ConfigRepairNomination, STRANDED_CONFIG_COLUMNS } from '../../repair/strandedConfigRepair';
import { keptStaleValueSampler } from '../../status/keptStaleValueSampler';
import { columnsKeptOverNull } from '../owed/columnsKeptOverNull';
import { type PulledRows, recordOf, type TablePullState } from '../pullTypes';
import { buildPulledWrites, type PulledWrites } from './buildPulledWrites';
import { trackedInProgressSessionId } from './inProgressPullGuard';

export interface PulledBatchPlan extends PulledWrites {
  /** Writes the batch when no record of it has a queued change. */
  statements: SqlCommand[];
  configRepairNominations: ConfigRepairNomination[];
  /** By local column, the rows that the server sent without a value where the local one is kept. */
  keptNullIds: Map<string, string[]>;
  deliveries: DeliveryWatch;
}

export async function planPulledBatch(
  { table, columnMap, columnTypes }: TablePullState,
  { columns, values }: PulledRows,
  deliveries: DeliveryWatch,
  repairStrandedConfig: boolean,
): Promise<PulledBatchPlan> {
  const idIndex = columns.indexOf('id');
  const deletedIndex = columns.indexOf('deleted');
  const rows: PulledBatchPlan['rows'] = new Map();
  const deletedIds = new Set<string>();
  // Should a record come twice, its later row counts.
  for (const row of values) {
    const id = row[idIndex];
    if (typeof id !== 'string' || id === '') continue;
    if (row[deletedIndex] === true) {
      deletedIds.add(id);
      rows.delete(id);
    } else {
      rows.set(id, row);
      deletedIds.delete(id);
    }
  }
  const inProgressGuard = await trackedInProgressSessionId(table, () => recordsOf({ columns, rows }));
  const writes = {
    table,
    columnMap,
    columnTypes,
    columns,
    rows,
    deletedIds,
    inProgressGuard,
    keptOverNull: columnsKeptOverNull(table),
  };
  return {
    ...writes,
    deliveries,
    statements: await buildPulledWrites(writes),
    configRepairNominations: repairStrandedConfig ? nominate(writes) : [],
    keptNullIds: keptStaleValueSampler.wantsSample(table) ? collectKeptNulls(writes) : new Map(),
  };
}

export function recordsOf({ columns, rows }: Pick<PulledBatchPlan, 'columns' | 'rows'>): ServerRecord[] {
  return [...rows.values()].map((values) => recordOf(columns, values));
}

type Writes = Pick<PulledBatchPlan, 'table' | 'columnMap' | 'columns' | 'rows' | 'keptOverNull'>;

function collectKeptNulls({ columnMap, columns, rows, keptOverNull }: Writes): Map<string, string[]> {
  const keptNullIds = new Map<string, string[]>();
  columns.forEach((name, index) => {
    const column = columnMap.get(name.toLowerCase());
    if (!column || !keptOverNull.has(column.toLowerCase())) return;
    const ids = [...rows].filter(([, values]) => (values[index] ?? null) === null).map(([id]) => id);
    if (ids.length > 0) keptNullIds.set(column, ids);
  });
  return keptNullIds;
}

function nominate({ table, columns, rows }: Writes): ConfigRepairNomination[] {
  const configuration = (STRANDED_CONFIG_COLUMNS[table] ?? [])
    .map((column) => ({ column, index: columns.indexOf(column) }))
    .filter(({ index }) => index >= 0);
  return [...rows].flatMap(([id, values]) => {
    const nullColumns = configuration.filter(({ index }) => (values[index] ?? null) === null);
    return nullColumns.length > 0 ? [{ id, nullColumns: nullColumns.map(({ column }) => column) }] : [];
  });
}
