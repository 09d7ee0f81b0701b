// Makes a queued row ready for its body: without references that the server would refuse the whole row for. A row that it
// refers to and only the server holds is brought to this device on the way.

import type { SqlRow } from '../../../../database/base/types';
import { databaseService } from '../../../../database/databaseService';
import { logger } from '../../../../ground/logger/logger';
import { SyncCancelledError } from '../../../../shared/calls/SyncCancelledError';
import { rethrowIfCancelled } from '../../../http/requestErrors';
import { resolveColumnMap } from '../../pull/writes/columnMaps';
import { upsertServerRowWithFallback } from '../../pull/writes/upsertServerRowWithFallback';
import type { PushContext } from '../PushContext';
import { dropUnheldLookups } from './dropUnheldLookups';
import { readServerCopy } from './serverRows';

type Context = Pick<PushContext, 'signal' | 'beforeWrite'>;

const log = logger.child('Sync');

/** Throws `LookupCheckUnavailable` when it can't be told which lookups the server would take. */
export const dropLostReferences = (table: string, row: SqlRow, context: Context): Promise<SqlRow> =>
  dropUnheldLookups(table, row, {
    keep: (heldTable, id) => keepReferencedServerRow(heldTable, id, context),
  });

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
