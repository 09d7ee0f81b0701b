// The server sends again what changed shortly before the last pull. Rows that this window has taken in already, and that
// are here as they came, leave the batch: it writes nothing for them, and whoever shows data need not read again.

import { connectionGenerations } from '../../../../database/base/connectionGeneration';
import { IN_ID_LIST, idList } from '../../../../database/base/idList';
import { quoteIdentifier } from '../../../../database/base/quoteIdentifier';
import type { SqlRow } from '../../../../database/base/types';
import { databaseService } from '../../../../database/databaseService';
import { mapServerRowColumns } from '../../../../database/tables/serverRowWriter';
import { recordOf } from '../pullTypes';
import { buildPulledWrites, type PulledWrites } from './buildPulledWrites';
import type { PulledBatchPlan } from './planPulledBatch';

/** More than one pull repeats; of a whole download only the end is remembered. */
const MOST_REMEMBERED = 20_000;
const DELETED = 'deleted';

/** The version in which each row was taken in, by table and id; the oldest first. */
const taken = new Map<string, unknown>();
let takenBy = connectionGenerations.connectionGeneration;

const keyOf = (table: string, id: string): string => `${table}/${id}`;

/** To be called once all is done that follows from the batch: what was interrupted has to come again. */
export function rememberTakenRows({ table, columns, rows, deletedIds }: PulledWrites): void {
  forgetOtherConnections();
  const versionIndex = columns.indexOf('version');
  const remember = (id: string, version: unknown) => {
    const key = keyOf(table, id);
    taken.delete(key);
    if (version !== null && version !== undefined) taken.set(key, version);
  };
  for (const [id, values] of rows) remember(id, values[versionIndex]);
  for (const id of deletedIds) remember(id, DELETED);
  for (const key of taken.keys()) {
    if (taken.size <= MOST_REMEMBERED) break;
    taken.delete(key);
  }
}

/** The plan, or what is left of it. */
export async function withoutRepeatedRows(plan: PulledBatchPlan): Promise<PulledBatchPlan> {
  forgetOtherConnections();
  const { table, columns } = plan;
  const versionIndex = columns.indexOf('version');
  const isTaken = (id: string, version: unknown) => taken.get(keyOf(table, id)) === version;
  const repeated = [...plan.rows].filter(([id, values]) => isTaken(id, values[versionIndex] ?? null));
  const deletedAgain = [...plan.deletedIds].filter((id) => isTaken(id, DELETED));
  if (repeated.length + deletedAgain.length === 0) return plan;

  const stored = await readUnqueuedRows(table, [...repeated.map(([id]) => id), ...deletedAgain]);
  const rows = new Map(plan.rows);
  for (const [id, values] of repeated) if (isHeld(plan, stored.get(id), values)) rows.delete(id);
  const deletedIds = new Set(plan.deletedIds);
  for (const id of deletedAgain) if (!stored.has(id)) deletedIds.delete(id);
  const rest = { ...plan, rows, deletedIds };
  return { ...rest, statements: await buildPulledWrites(rest) };
}

/** Without those that have a queued change: they are merged each time. */
async function readUnqueuedRows(table: string, ids: readonly string[]): Promise<Map<string, SqlRow>> {
  const name = quoteIdentifier(table);
  const rows = await databaseService.executeSql(
    `SELECT * FROM ${name} WHERE id ${IN_ID_LIST}
       AND NOT EXISTS (SELECT 1 FROM __pending_changes p WHERE p.tableName = ? AND p.recordId = ${name}.id)`,
    [idList(ids), table],
  );
  return new Map(rows.map((row) => [String(row.id), row]));
}

/** Whether writing the values would leave the row as it is: it may have changed here, or be owed a new column. */
function isHeld(
  { table, columns, columnMap, columnTypes, keptOverNull }: PulledWrites,
  local: SqlRow | undefined,
  values: readonly unknown[],
): boolean {
  const pulled = mapServerRowColumns(table, recordOf(columns, values), columnMap, columnTypes);
  if (!local || !pulled) return false;
  return pulled.filteredKeys.every((column, index) => {
    const value = pulled.values[index] ?? null;
    return value === local[column] || (value === null && keptOverNull.has(column.toLowerCase()));
  });
}

function forgetOtherConnections(): void {
  const { connectionGeneration } = connectionGenerations;
  if (takenBy === connectionGeneration) return;
  takenBy = connectionGeneration;
  taken.clear();
}
