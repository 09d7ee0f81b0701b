// The server says that a row which a change refers to doesn't exist. Either this device still has to create it, or it
// never will exist, and then neither can what hangs off it.

import { quoteIdentifier } from '../../../../database/base/quoteIdentifier';
import type { PendingChange, SqlRow } from '../../../../database/base/types';
import { databaseService } from '../../../../database/databaseService';
import { PUSH_TABLE_PRIORITY } from '../../../../database/tables/syncedTables';
import { dataTrace } from '../../../../ground/logger/dataTrace';
import { logger } from '../../../../ground/logger/logger';
import { refusedRowKey } from '../../../../queries/refusedRows';
import { SyncCancelledError } from '../../../../shared/calls/SyncCancelledError';
import { isUsableEtag } from '../../../../shared/ids/entityTags';
import type { MissingRecord } from '../../../http/requestErrors';
import type { PushContext, RowPush } from '../PushContext';
import { type RowPushResult, rowKeyOf } from '../pushTypes';
import { dropPendingDescendants } from './dropPendingDescendants';
import { reportDroppedChange } from './reportDroppedChange';

const SETTLED_AS_ORPHAN = 'parent_not_on_server';

const log = logger.child('Sync');

/** Whether the parent can never exist. Rows that refer to the same one share the answer. */
export function checkMissingParent(
  parent: MissingRecord,
  change: PendingChange,
  context: PushContext,
): Promise<boolean> {
  const key = rowKeyOf({ tableName: parent.table, recordId: parent.id });
  // This very push sends the parent.
  if (context.maySend(key)) return Promise.resolve(false);
  const check = context.parentChecks.get(key) ?? parentCanNeverBe(parent, change, context);
  context.parentChecks.set(key, check);
  return check;
}

async function parentCanNeverBe(
  { table, id }: MissingRecord,
  { tableName, recordId }: PendingChange,
  { beforeWrite }: PushContext,
): Promise<boolean> {
  const parent = `${table}/${id}`;
  const child = `${tableName}/${recordId}`;
  if (!(table in PUSH_TABLE_PRIORITY)) {
    log.note(
      `[sync] ${child} references ${parent}, which the server does not hold and this app never writes`,
    );
    return false;
  }
  let failedStep = `read the missing parent ${parent}`;
  try {
    const row = await findLocalRow(table, id);
    // Without a local row nobody will create it; with a version the server had it and deleted it.
    if (!row || isUsableEtag(row.version)) return true;
    failedStep = `read the settled mark of ${parent}`;
    if (await databaseService.getLocalVariable(refusedRowKey(table, id))) return true;
    failedStep = `queue the missing parent ${parent}`;
    await databaseService.transaction(async (tx) => {
      beforeWrite();
      await tx.enqueueChange(table, String(row.id), 'insert');
    });
  } catch (error) {
    if (error instanceof SyncCancelledError) throw error;
    log.note(`[sync] could not ${failedStep}`, error);
    return false;
  }
  log.note(`[sync] queued ${parent} for creation — the server does not hold it and ${child} references it`);
  return false;
}

export async function dropOrphanedChange(
  { change, context }: RowPush,
  parent: MissingRecord,
): Promise<RowPushResult> {
  const { id, tableName: table, recordId, operation, revision } = change;
  const { beforeWrite } = context;
  await dropPendingDescendants(change, context, 'parent_not_on_server');
  await reportDroppedChange(change, 'parent_not_on_server');
  if (operation === 'insert') {
    beforeWrite();
    // Rows that hang off it are given up too.
    await databaseService.setLocalVariable(refusedRowKey(table, recordId), SETTLED_AS_ORPHAN);
  }
  dataTrace.lossEvent(
    'change_discarded',
    {
      table,
      record_id: recordId,
      op: operation,
      reason: 'parent_not_on_server',
      parent: `${parent.table}/${parent.id}`,
    },
    'error',
  );
  await databaseService.removePendingChange(id, { revision, beforeWrite });
  return { pushed: true };
}

/** The server writes ids in its own letter case. */
export async function findLocalRow(table: string, id: string): Promise<SqlRow | null> {
  const [row] = await databaseService.executeSql<SqlRow>(
    `SELECT * FROM ${quoteIdentifier(table)} WHERE id IN (?, lower(?), upper(?))`,
    [id, id, id],
  );
  return row ?? null;
}
