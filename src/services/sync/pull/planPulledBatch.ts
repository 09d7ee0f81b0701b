// Decides for each row of a pulled batch how it is applied. A row whose record has a queued local change is never
// overwritten: it is merged with the local row once the batch is written.

import { databaseService } from '../../../database/databaseService';
import { quoteIdentifier } from '../../../database/quoteIdentifier';
import {
  buildServerRowUpsert,
  isOverwriteWithNullColumn,
  NOT_PENDING_GUARD_SQL,
  type ServerRecord,
} from '../../../database/serverRowWriter';
import type { SqlCommand } from '../../../database/types';
import { type ConfigRepairNomination, STRANDED_CONFIG_COLUMNS } from '../repair/strandedConfigRepair';
import { keptStaleValueSampler } from '../status/keptStaleValueSampler';
import { guardInProgressStatus, trackedInProgressSessionId } from './inProgressPullGuard';
import { readPendingOperations } from './pendingChangeLookups';
import type { TablePullState } from './pullTypes';

export interface PulledBatchPlan extends Pick<TablePullState, 'table' | 'columnMap' | 'columnTypes'> {
  statements: SqlCommand[];
  /** Observations whose date may need its repair. */
  repairIds: string[];
  /** Rows whose record has a queued change, or may get one before the statements run. */
  reconcileRecords: Map<string, ServerRecord>;
  configRepairNominations: ConfigRepairNomination[];
  /** The session in progress that the guard protects, in lower case. */
  inProgressGuard: string | null;
  sessionRows: ServerRecord[];
  /** By local column, the rows that the server sent without a value where the local one is kept. */
  keptNullIds: Map<string, string[]>;
}

export async function planPulledBatch(
  state: TablePullState,
  rows: readonly ServerRecord[],
  repairStrandedConfig: boolean,
): Promise<PulledBatchPlan> {
  const { table, columnMap, columnTypes } = state;
  const ids = rows.map(idOf).filter((id) => id !== null);
  const queued = await readPendingOperations(table, ids, databaseService);
  const inProgressGuard = await trackedInProgressSessionId(table, rows);
  const isSampled = keptStaleValueSampler.wantsSample(table);
  const plan: PulledBatchPlan = {
    table,
    columnMap,
    columnTypes,
    statements: [],
    repairIds: table === 'msemr_observation' ? ids : [],
    reconcileRecords: new Map(),
    configRepairNominations: repairStrandedConfig ? nominate(table, rows) : [],
    inProgressGuard,
    sessionRows: [],
    keptNullIds: new Map(),
  };

  for (const row of rows) {
    const id = idOf(row);
    const isDeletion = row.deleted === true;
    if (id !== null && queued?.has(id)) {
      // The local change outlives a deletion on the server.
      if (!isDeletion) plan.reconcileRecords.set(id, row);
      continue;
    }
    const guard = id !== null && queued ? { table, id } : undefined;
    if (isDeletion) {
      if (id !== null) plan.statements.push(...deleteCommands(table, id, guard !== undefined));
      continue;
    }
    if (guard) plan.reconcileRecords.set(guard.id, row);
    if (table === 'kvt_encounterassignment') plan.sessionRows.push(row);
    const upsert = buildServerRowUpsert(
      table,
      guardInProgressStatus(row, inProgressGuard),
      columnMap,
      columnTypes,
      guard,
    );
    if (upsert) plan.statements.push([upsert.sql, upsert.values]);
    if (isSampled && id !== null) collectKeptNulls(plan, id, row);
  }
  return plan;
}

export function idOf(row: ServerRecord): string | null {
  return typeof row.id === 'string' && row.id !== '' ? row.id : null;
}

function deleteCommands(table: string, id: string, isGuarded: boolean): SqlCommand[] {
  const sql = `DELETE FROM ${quoteIdentifier(table)} WHERE "id" = ?`;
  const command: SqlCommand = isGuarded
    ? [`${sql} AND ${NOT_PENDING_GUARD_SQL}`, [id, table, id]]
    : [sql, [id]];
  // The server keeps a care team's note as an annotation of the same id.
  return table === 'kvt_careteamnote'
    ? [command, ['DELETE FROM "annotation" WHERE "id" = ?', [id]]]
    : [command];
}

function collectKeptNulls({ table, columnMap, keptNullIds }: PulledBatchPlan, id: string, row: ServerRecord) {
  for (const [key, value] of Object.entries(row)) {
    if (value !== null || key.startsWith('@')) continue;
    const column = columnMap.get(key.toLowerCase());
    if (!column || column.toLowerCase() === 'id' || isOverwriteWithNullColumn(table, column)) continue;
    const ids = keptNullIds.get(column);
    if (ids) ids.push(id);
    else keptNullIds.set(column, [id]);
  }
}

function nominate(table: string, rows: readonly ServerRecord[]): ConfigRepairNomination[] {
  const columns = STRANDED_CONFIG_COLUMNS[table] ?? [];
  return rows.flatMap((row) => {
    const id = idOf(row);
    if (id === null || row.deleted === true) return [];
    const nullColumns = columns.filter((column) => row[column] === null);
    return nullColumns.length > 0 ? [{ id, nullColumns }] : [];
  });
}
