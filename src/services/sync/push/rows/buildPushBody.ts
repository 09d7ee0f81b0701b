// Builds the body of a queued row: without lookups that the server would refuse, in the form that the server takes. A
// row that the change refers to and only the server holds is brought to this device on the way.

import type { PendingChange, SqlRow } from '../../../../database/base/types';
import { databaseService } from '../../../../database/databaseService';
import { logger } from '../../../../ground/logger/logger';
import { SyncCancelledError } from '../../../../shared/calls/SyncCancelledError';
import { rethrowIfCancelled } from '../../../http/requestErrors';
import { resolveColumnMap } from '../../pull/writes/columnMaps';
import { upsertServerRowWithFallback } from '../../pull/writes/upsertServerRowWithFallback';
import type { PushContext } from '../PushContext';
import { cleanRecordForPush, type PushMethod } from './cleanRecordForPush';
import { dropUnheldLookups } from './dropUnheldLookups';
import { unsentColumnsOf } from './rowChanges';
import { readServerCopy } from './serverRows';

type Context = Pick<PushContext, 'signal' | 'beforeWrite'>;

const log = logger.child('Sync');

/** Throws `LookupCheckUnavailable` when it can't be told which lookups the server would take. */
export async function buildPushBody(
  change: PendingChange,
  row: SqlRow,
  method: PushMethod,
  context: Context,
): Promise<Record<string, unknown>> {
  const { tableName: table, operation } = change;
  const record = await dropUnheldLookups<Record<string, unknown>>(table, row, {
    keep: (heldTable, id) => keepReferencedServerRow(heldTable, id, context),
  });
  return cleanRecordForPush(record, method, table, operation === 'insert', unsentColumnsOf(change, row));
}

async function keepReferencedServerRow(
  table: string,
  id: string,
  { signal, beforeWrite }: Context,
): Promise<void> {
  try {
    const row = await readServerCopy(table, id, signal);
    const { columns, outcome } = await resolveColumnMap(table);
    if (!row || outcome !== 'resolved') return;
    await databaseService.transaction(async (tx) => {
      beforeWrite();
      await upsertServerRowWithFallback(table, row, columns, { table, id }, tx);
    });
  } catch (error) {
    if (error instanceof SyncCancelledError) throw error;
    rethrowIfCancelled(error, signal);
    log.note(`[sync] could not keep the ${table} row a push refers to`, error, { table });
  }
}
