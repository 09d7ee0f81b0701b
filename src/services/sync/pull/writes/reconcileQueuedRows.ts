// Merges pulled rows into local rows that have a queued change. The caller's transaction holds the write lock: no change
// can be queued between the look at the queue and the write.

import { IN_ID_LIST, idList } from '../../../../database/base/idList';
import { quoteIdentifier } from '../../../../database/base/quoteIdentifier';
import type { SqlRow, SqlTransaction } from '../../../../database/base/types';
import { databaseService } from '../../../../database/databaseService';
import { buildServerRowUpsert } from '../../../../database/tables/serverRowWriter';
import { VALUE_TEXT_COLUMN } from '../../../../shared/observations/observationNotes';
import { changedColumns, serverRowToLocal, writeConflictBase } from '../../conflict/localForm';
import { mergeObservationState } from '../../conflict/mergeObservationState';
import { mergePulledRow } from '../../conflict/mergePulledRow';
import { keyOf } from '../../conflict/rowFields';
import { isFirstNarrative, keepOwnNarrative } from '../../conflict/sessionNarrative';
import { recordOf } from '../pullTypes';
import { guardInProgressStatus, isInProgress } from './inProgressPullGuard';
import { notePullStampClashes, type QueuedRow } from './notePullStampClashes';
import { readPendingOperations, readQueuedStates } from './pendingChangeLookups';
import type { PulledBatchPlan } from './planPulledBatch';

/**
 * Gives the records of the batch that nothing else may write: those with a queued change, and those that the server had
 * not taken a change of yet when it was asked.
 */
export async function reconcileQueuedRows(tx: SqlTransaction, plan: PulledBatchPlan): Promise<Set<string>> {
  const ids = [...plan.rows.keys(), ...plan.deletedIds];
  const queued = (await readPendingOperations(plan.table, ids, tx)) ?? new Map();
  const outdated = new Set(ids.filter((id) => plan.deliveries.wasDelivered(plan.table, id)));
  // A queued delete keeps the local deletion, and a queued change outlives a deletion on the server.
  const mergedIds = [...queued].flatMap(([id, operation]) =>
    operation !== 'delete' && plan.rows.has(id) && !outdated.has(id) ? [id] : [],
  );
  const rows = await readQueuedRows(tx, plan, mergedIds);
  notePullStampClashes(plan, rows);
  for (const row of rows) await mergeRow(tx, plan, row);
  return new Set([...queued.keys(), ...outdated]);
}

async function readQueuedRows(
  tx: SqlTransaction,
  { table, columns, rows }: PulledBatchPlan,
  ids: readonly string[],
): Promise<QueuedRow[]> {
  if (ids.length === 0) return [];
  const locals = await tx.executeSql(`SELECT * FROM ${quoteIdentifier(table)} WHERE id ${IN_ID_LIST}`, [
    idList(ids),
  ]);
  const dirtyFields = await databaseService.getDirtyFieldsMap(table, ids);
  const states = await readQueuedStates(tx, table, ids);
  return locals.flatMap((local) => {
    const id = String(local.id);
    const values = rows.get(id);
    if (!values) return [];
    const pulled = recordOf(columns, values);
    const { base, sent } = states.get(id) ?? { base: null, sent: [] };
    const changed = dirtyFields.get(id) ?? (base && 'id' in base ? changedColumns(base, local) : null);
    return [{ id, local, pulled, dirtyFields: changed, base, sent }];
  });
}

async function mergeRow(tx: SqlTransaction, plan: PulledBatchPlan, row: QueuedRow): Promise<void> {
  const { table, columnMap, columnTypes, keptOverNull } = plan;
  const { id, local, pulled, dirtyFields, base, sent } = row;
  // The session may have ended here since the batch was planned.
  const inProgressGuard = isInProgress(local) ? plan.inProgressGuard : null;
  const merged = guardInProgressStatus(
    mergePulledRow(table, local, pulled, dirtyFields, base),
    inProgressGuard,
  );
  // A narrative that was begun here may meet one that another device has begun.
  const isDecidedHere = base !== null || (!dirtyFields && isFirstNarrative(table, local));
  const state = isDecidedHere ? mergeObservationState(table, { local, server: pulled, base, sent }) : {};
  for (const [column, value] of Object.entries(state)) merged[keyOf(merged, column) ?? column] = value;
  const upsert = buildServerRowUpsert(table, merged, columnMap, columnTypes, undefined, keptOverNull);
  if (upsert) await tx.executeSql(upsert.sql, upsert.values);
  await keepOwnNarrative(tx, table, local, { dirtyFields, base });
  if (!base) return;

  const server = await serverRowToLocal(table, pulled);
  const taken =
    'id' in base ? takenValues(server, await serverRowToLocal(table, merged), row, keptOverNull) : {};
  // It holds the server's text by now: what differs from that was added here.
  if (VALUE_TEXT_COLUMN in state) taken[VALUE_TEXT_COLUMN] = server[VALUE_TEXT_COLUMN] ?? null;
  await writeConflictBase(tx, table, id, { ...base, ...taken });
}

/**
 * What the local change builds on from now on: it has seen these values. Against the row as it was before, the push would
 * take them for changes of this device, and bring them back when somebody else has changed them again.
 */
function takenValues(
  server: SqlRow,
  merged: SqlRow,
  { dirtyFields }: Pick<QueuedRow, 'dirtyFields'>,
  keptOverNull: ReadonlySet<string>,
): SqlRow {
  const kept = new Set(['id', 'version', ...[...(dirtyFields ?? [])].map((field) => field.toLowerCase())]);
  return Object.fromEntries(
    Object.entries(server).filter(([column, value]) => {
      const name = column.toLowerCase();
      return merged[column] === value && !kept.has(name) && !(value === null && keptOverNull.has(name));
    }),
  );
}
