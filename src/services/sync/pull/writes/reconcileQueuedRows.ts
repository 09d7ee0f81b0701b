// Merges pulled rows into local rows that have a queued change. The caller's transaction holds the write lock: no change
// can be queued between the look at the queue and the write.

import { IN_ID_LIST, idList } from '../../../../database/base/idList';
import { quoteIdentifier } from '../../../../database/base/quoteIdentifier';
import type { PendingChange, SqlRow, SqlTransaction } from '../../../../database/base/types';
import { isNoSuchTableError } from '../../../../database/connection/runSchemaMigrations';
import { parseSentValues } from '../../../../database/queue/settlePendingChange';
import { buildServerRowUpsert } from '../../../../database/tables/serverRowWriter';
import { VALUE_TEXT_COLUMN } from '../../../../shared/observations/observationNotes';
import { parseJsonFields } from '../../../../shared/text/parseJson';
import { changedColumns, serverRowToLocal, writeConflictBase } from '../../conflict/localForm';
import { mergeObservationState } from '../../conflict/mergeObservationState';
import { mergePulledRow, type QueuedRow } from '../../conflict/mergePulledRow';
import { keyOf } from '../../conflict/rowFields';
import { isFirstNarrative, keepOwnNarrative } from '../../conflict/sessionNarrative';
import { dirtyColumnsOf } from '../../push/rows/rowChanges';
import { recordOf } from '../pullTypes';
import { guardInProgressStatus, isInProgress } from './inProgressPullGuard';
import { notePullStampClashes } from './notePullStampClashes';
import type { PulledBatchPlan } from './planPulledBatch';

type QueuedChange = Pick<
  PendingChange,
  'recordId' | 'operation' | 'dirtyFields' | 'baseValues' | 'sentValues'
>;

/**
 * Gives the records of the batch that nothing else may write: those with a queued change, and those that the server had
 * not taken a change of yet when it was asked.
 */
export async function reconcileQueuedRows(tx: SqlTransaction, plan: PulledBatchPlan): Promise<Set<string>> {
  const ids = [...plan.rows.keys(), ...plan.deletedIds];
  const queued = await readQueuedChanges(tx, plan.table, ids);
  const outdated = new Set(ids.filter((id) => plan.deliveries.wasDelivered(plan.table, id)));
  // A queued delete keeps the local deletion, and a queued change outlives a deletion on the server.
  const merged = queued.filter(
    ({ recordId, operation }) => operation !== 'delete' && plan.rows.has(recordId) && !outdated.has(recordId),
  );
  const rows = await readQueuedRows(tx, plan, merged);
  notePullStampClashes(plan, rows);
  for (const row of rows) await mergeRow(tx, plan, row);
  return new Set([...queued.map(({ recordId }) => recordId), ...outdated]);
}

/** None while the database has no queue. */
async function readQueuedChanges(
  tx: SqlTransaction,
  table: string,
  ids: readonly string[],
): Promise<QueuedChange[]> {
  try {
    return await tx.executeSql<QueuedChange>(
      `SELECT recordId, operation, dirtyFields, baseValues, sentValues FROM __pending_changes
       WHERE tableName = ? AND recordId ${IN_ID_LIST}`,
      [table, idList(ids)],
    );
  } catch (error) {
    if (isNoSuchTableError(error)) return [];
    throw error;
  }
}

async function readQueuedRows(
  tx: SqlTransaction,
  { table, columns, rows }: PulledBatchPlan,
  queued: readonly QueuedChange[],
): Promise<QueuedRow[]> {
  if (queued.length === 0) return [];
  const locals = await tx.executeSql(`SELECT * FROM ${quoteIdentifier(table)} WHERE id ${IN_ID_LIST}`, [
    idList(queued.map(({ recordId }) => recordId)),
  ]);
  const changes = new Map(queued.map((change) => [change.recordId, change]));
  return locals.flatMap((local) => {
    const id = String(local.id);
    const [change, values] = [changes.get(id), rows.get(id)];
    if (!change || !values) return [];
    const base = parseJsonFields(change.baseValues) as SqlRow | null;
    const dirty =
      dirtyColumnsOf(change.dirtyFields) ?? (base && 'id' in base ? changedColumns(base, local) : null);
    return {
      local,
      pulled: recordOf(columns, values),
      dirty,
      base,
      sent: parseSentValues(change.sentValues),
    };
  });
}

async function mergeRow(tx: SqlTransaction, plan: PulledBatchPlan, row: QueuedRow): Promise<void> {
  const { table, columnMap, columnTypes, keptOverNull } = plan;
  const { local, pulled, dirty, base, sent } = row;
  // The session may have ended here since the batch was planned.
  const inProgressGuard = isInProgress(local) ? plan.inProgressGuard : null;
  const merged = guardInProgressStatus(mergePulledRow(table, row), inProgressGuard);
  // A narrative that was begun here may meet one that another device has begun.
  const isDecidedHere = base !== null || (!dirty && isFirstNarrative(table, local));
  const state = isDecidedHere ? mergeObservationState(table, { local, server: pulled, base, sent }) : {};
  for (const [column, value] of Object.entries(state)) merged[keyOf(merged, column) ?? column] = value;
  const upsert = buildServerRowUpsert(table, merged, columnMap, columnTypes, undefined, keptOverNull);
  if (upsert) await tx.executeSql(upsert.sql, upsert.values);
  await keepOwnNarrative(tx, table, local, { dirty, base });
  if (!base) return;

  const server = await serverRowToLocal(table, pulled);
  const taken =
    'id' in base ? takenValues(server, await serverRowToLocal(table, merged), dirty, keptOverNull) : {};
  // The merged text holds the server's: what differs from that was added here.
  if (VALUE_TEXT_COLUMN in state) taken[VALUE_TEXT_COLUMN] = server[VALUE_TEXT_COLUMN] ?? null;
  await writeConflictBase(tx, table, String(local.id), { ...base, ...taken });
}

/**
 * The server's values that the local row has taken over: the queued change builds on them from now on. Against the row as it
 * was before, the push would take them for changes of this device, and bring them back when somebody else has changed them
 * again.
 */
function takenValues(
  server: SqlRow,
  merged: SqlRow,
  dirty: ReadonlySet<string> | null,
  keptOverNull: ReadonlySet<string>,
): SqlRow {
  const kept = new Set(['id', 'version', ...(dirty ?? [])]);
  return Object.fromEntries(
    Object.entries(server).filter(([column, value]) => {
      const name = column.toLowerCase();
      return merged[column] === value && !kept.has(name) && !(value === null && keptOverNull.has(name));
    }),
  );
}
