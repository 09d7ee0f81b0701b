// Writes the rows of a pulled batch in one transaction. When one of them fails, each is tried alone: what can be written
// is, and the table is held for the next sync.

import { isDatabaseClosedError, isStorageFullError } from '../../../../database/base/openFailures';
import { databaseService } from '../../../../database/databaseService';
import { isReadonlyDatabase } from '../../../../ground/logger/failureShapes';
import { logger } from '../../../../ground/logger/logger';
import { rethrowIfSyncEnded } from '../../status/cancellation';
import type { BeforeWriteCheck } from '../../syncParts';
import { buildPulledWrites } from './buildPulledWrites';
import type { PulledBatchPlan } from './planPulledBatch';
import { reconcileQueuedRows } from './reconcileQueuedRows';

const log = logger.child('incrementalPull');

/** Gives the records that were merged, or left as they are here. */
export async function writeBatchWithRetry(
  plan: PulledBatchPlan,
  beforeWrite: BeforeWriteCheck,
): Promise<ReadonlySet<string>> {
  try {
    return await writeTogether(plan, beforeWrite);
  } catch (batchError) {
    // The database may be another one by now.
    rethrowIfSyncEnded(batchError);
    log.note('batch write failed — retrying statements individually', batchError);
    return writeEach(plan, beforeWrite, batchError);
  }
}

async function writeTogether(
  plan: PulledBatchPlan,
  beforeWrite: BeforeWriteCheck,
): Promise<ReadonlySet<string>> {
  let settledIds: ReadonlySet<string> = new Set();
  beforeWrite();
  await databaseService.transaction(async (tx) => {
    settledIds = await reconcileQueuedRows(tx, plan);
    const statements = settledIds.size > 0 ? await buildPulledWrites(plan, settledIds) : plan.statements;
    // The statements reach the database in this order; the next are on their way while one is written.
    const writes = await Promise.allSettled(statements.map(([sql, values]) => tx.executeSql(sql, values)));
    const failure = writes.find((write) => write.status === 'rejected');
    if (failure) throw failure.reason;
  });
  return settledIds;
}

/** Ends early when trying the other rows makes no sense. */
async function writeEach(
  plan: PulledBatchPlan,
  beforeWrite: BeforeWriteCheck,
  batchError: unknown,
): Promise<ReadonlySet<string>> {
  const nothing = { ...plan, rows: new Map(), deletedIds: new Set<string>() };
  const parts = [
    ...[...plan.rows].map((row) => ({ ...nothing, rows: new Map([row]) })),
    { ...nothing, deletedIds: plan.deletedIds },
  ];
  const settledIds = new Set<string>();
  let isWhole = true;
  for (const part of parts) {
    try {
      const statements = await buildPulledWrites(part);
      for (const id of await writeTogether({ ...part, statements }, beforeWrite)) settledIds.add(id);
    } catch (error) {
      rethrowIfSyncEnded(error);
      isWhole = false;
      if (isStorageFullError(error)) {
        log.note('device storage refused the retry — holding the table', error);
        throw error;
      }
      if (isDatabaseClosedError(error)) {
        log.note('the database closed under the retry — holding the table', error);
        throw batchError;
      }
      if (isReadonlyDatabase(error)) {
        log.warn('the database is read-only — holding the table', error);
        throw batchError;
      }
      log.warn('a statement failed on individual retry — holding the table', error);
    }
  }
  if (!isWhole) throw batchError;
  return settledIds;
}
