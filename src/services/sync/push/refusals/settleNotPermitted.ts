// A change of the care plan that this user may not make is given up, and what was deleted together with a goal comes
// back with it: the device shows the server's copies again.

import type { PendingChange } from '../../../../database/base/types';
import { databaseService } from '../../../../database/databaseService';
import type { ColumnTypes } from '../../../../database/tables/columnCoercers';
import type { ColumnMap, ServerRecord } from '../../../../database/tables/serverRowWriter';
import { dataTrace } from '../../../../ground/logger/dataTrace';
import { logger } from '../../../../ground/logger/logger';
import { SyncCancelledError } from '../../../../shared/calls/SyncCancelledError';
import { SlotIdentityMismatchError } from '../../../auth/identity/identityErrors';
import { rethrowIfCancelled } from '../../../http/requestErrors';
import { isDeletedRow } from '../../pull/requests/fetchReferencedRows';
import { getColumnMap, getColumnTypes } from '../../pull/writes/columnMaps';
import { noticeCarePlanPermissionOnce } from '../../status/syncNotices';
import type { PushContext, RowPush } from '../PushContext';
import type { RowPushResult } from '../pushTypes';
import { readServerRow } from '../rows/serverRows';
import { type RefusedRow, rowsDeletedWithGoal } from './rowsDeletedWithGoal';
import { removeGoneRow, removeUnchangedRow, writeServerCopy } from './serverCopies';

/** The refused change was made anew meanwhile: there is nothing to settle. */
class QueueRowChangedError extends Error {
  override readonly name = 'QueueRowChangedError';
}

const log = logger.child('Sync');

/** Null when the change has to stay queued. */
export async function settleNotPermitted({ change, context }: RowPush): Promise<RowPushResult | null> {
  const { tableName: table, operation } = change;
  // Null here means that the change has to stay queued: a read failed, or the server shows no row
  // for an update.
  const rows = await readRefusedRows(change, context);
  // `readRefusedRows` puts the refused change last, so this is the copy of its own row and not of
  // one deleted with the goal. It is null when the server holds no row or only a deleted one.
  const copy = rows?.at(-1)?.copy ?? null;
  if (!rows) return null;
  let settled: RefusedRow[];
  try {
    settled = await settleRefusedRows(rows, change.id, context);
  } catch (error) {
    if (error instanceof SyncCancelledError) throw error;
    // A change made anew meanwhile is no failure, so it ends without a warning. In both cases the
    // transaction is undone as a whole and the change stays queued.
    if (!(error instanceof QueueRowChangedError)) {
      log.warn(
        `[sync] ${table} change refused as not permitted, charged: it could not be settled on this device`,
        error,
      );
    }
    return null;
  }
  // `settled` leaves out the rows that changed meanwhile. They are still queued, so their ids are
  // not swept and no loss is recorded for them.
  const others = settled.filter((row) => row.change.id !== change.id);
  for (const row of others) context.sweptIds.add(row.change.id);
  for (const row of [...others.map((other) => other.change), change]) {
    dataTrace.lossEvent('change_discarded', {
      table: row.tableName,
      record_id: row.recordId,
      op: row.operation,
      reason: 'not_permitted',
    });
  }
  const kept = copy ? "the server's copy kept" : 'the server holds none';
  const alsoSettled = others.length > 0 ? ` (and ${others.length} row(s) deleted with it)` : '';
  log.warn(`[sync] ${operation} of ${table} refused as not permitted — dropped, ${kept}${alsoSettled}`);
  noticeCarePlanPermissionOnce();
  // Without a copy the transaction before took only the queue entry, and the local row goes now. A
  // failure here is logged and the result stays `pushed`, since the change has already left the
  // queue.
  if (!copy) await removeLocalRow(change, context);
  return { pushed: true };
}

/** The change stands last, with the server's copy of its row. */
async function readRefusedRows(change: PendingChange, { signal }: PushContext): Promise<RefusedRow[] | null> {
  const { tableName: table, recordId, operation } = change;
  let copy: ServerRecord | null = null;
  try {
    const row = await readServerRow(table, recordId, signal);
    // The row may only be out of this user's sight.
    if (!row && operation === 'update') return null;
    // A row marked as deleted counts as none. Only an update with no row at all has ended above;
    // an insert or a delete goes on with a null copy.
    copy = row && !isDeletedRow(row) ? row : null;
    const isGoalDelete = table === 'msemr_goal' && operation === 'delete';
    // The rows deleted with a goal are looked for only when the goal itself comes back.
    const deletedWithIt = isGoalDelete && copy ? await rowsDeletedWithGoal(change, copy, signal) : [];
    return [...deletedWithIt, { change, copy }];
  } catch (error) {
    if (error instanceof SyncCancelledError || error instanceof SlotIdentityMismatchError) throw error;
    rethrowIfCancelled(error, signal);
    // `copy` is set once the first read is through, so a later failure came from reading the rows
    // deleted with the goal.
    const unread = copy ? 'the rows deleted with it' : 'its server copy';
    log.note(`[sync] ${table} change refused as not permitted, charged: ${unread} could not be read`, error);
    return null;
  }
}

/** All of them or none. A row other than the refused one that changed meanwhile is left as it is. */
async function settleRefusedRows(
  rows: readonly RefusedRow[],
  mainId: string,
  { beforeWrite }: PushContext,
): Promise<RefusedRow[]> {
  // The column maps are fetched before the transaction opens, which then has only the queue and
  // the rows to deal with.
  const columns = new Map<string, { map: ColumnMap; types: ColumnTypes }>();
  for (const { change } of rows) {
    const map = await getColumnMap(change.tableName);
    columns.set(change.tableName, { map, types: getColumnTypes(change.tableName) });
  }
  const settled: RefusedRow[] = [];
  await databaseService.transaction(async (tx) => {
    for (const row of rows) {
      const { change, copy } = row;
      const { tableName: table, recordId } = change;
      // Asked anew for each row, because the awaits of the row before leave time for things to
      // change. A throw here undoes the rows already written.
      beforeWrite();
      if (!(await removeUnchangedRow(tx, change))) {
        // The refused change comes last, so this throw takes back what was done before it. With
        // the rows A, B and the goal, a changed A is skipped and B is written; if the goal has
        // changed too, B is undone as well.
        if (change.id === mainId) throw new QueueRowChangedError();
        continue;
      }
      // The loop above has entered the table of each row, so the defaults only satisfy the type.
      const { map = new Map(), types } = columns.get(table) ?? {};
      // With a null copy only the queue entry goes here. A copy that writes nothing must not pass
      // as settled, or the change would be gone with no server row in its place.
      if (copy && !(await writeServerCopy(tx, table, recordId, copy, map, types))) {
        throw new Error(`the server's copy of a refused ${table} row has nothing this device stores`);
      }
      settled.push(row);
    }
  });
  return settled;
}

async function removeLocalRow(
  { tableName: table, recordId }: PendingChange,
  { beforeWrite }: PushContext,
): Promise<void> {
  try {
    await databaseService.transaction(async (tx) => {
      beforeWrite();
      await removeGoneRow(tx, table, recordId);
    });
  } catch (error) {
    if (error instanceof SyncCancelledError) throw error;
    log.warn(`[sync] could not remove a refused ${table} row from this device`, error);
  }
}
