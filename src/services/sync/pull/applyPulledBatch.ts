// Writes a planned batch, merges the rows whose record has a queued change, and does what follows from the rows that
// came in. Only a failure to write the rows fails the batch.

import { databaseCollaborator } from '../../../database/databaseCollaborators';
import { databaseService } from '../../../database/databaseService';
import { isDatabaseClosedError } from '../../../database/openFailures';
import { chunked } from '../../../shared/chunked';
import { logger } from '../../logger/logger';
import { queueStrandedConfigRows } from '../repair/strandedConfigRepair';
import { rethrowIfSyncEnded } from '../status/cancellation';
import { keptStaleValueSampler } from '../status/keptStaleValueSampler';
import { type BeforeWriteCheck, syncCallbacks } from '../syncCallbacks';
import { type PulledBatchPlan, recordsOf } from './planPulledBatch';
import { PULL_ID_CHUNK } from './pullTypes';
import { writeBatchWithRetry } from './writeBatchWithRetry';

/** What was recorded in a session, below its observations. */
const ENTRY_TABLES: readonly string[] = ['msemr_observationcomponent', 'kvt_goaltargetobservation'];

const log = logger.child('incrementalPull');

/**
 * Deletions are noted first, then the rows are written, and the follow-up steps come last. When
 * the write throws, none of the steps below it run.
 */
export async function applyPulledBatch(plan: PulledBatchPlan, beforeWrite: BeforeWriteCheck): Promise<void> {
  const { table, columns, rows, inProgressGuard } = plan;
  const noteSessionData = (ids: Iterable<string>) =>
    repairPulled([...ids], beforeWrite, 'noting pulled session data failed', (chunk) =>
      syncCallbacks.notePulledSessionData(table, chunk),
    );
  const holdsEntries = ENTRY_TABLES.includes(table);
  // Runs ahead of the write, while the deleted rows can still be looked up.
  if (holdsEntries) await noteSessionData(plan.deletedIds);
  if (table === 'msemr_observation') {
    const { noteDeletedObservations } = syncCallbacks;
    await repairPulled([...plan.deletedIds], beforeWrite, 'noting deletions failed', noteDeletedObservations);
  }
  let settledIds: ReadonlySet<string>;
  try {
    settledIds = await writeBatchWithRetry(plan, beforeWrite);
  } finally {
    // Also reached when the write throws; the error then goes on to the caller.
    syncCallbacks.notePulledRows(table);
  }
  const wasWritten = (id: string) => !settledIds.has(id);

  // Drops the ids that were settled instead of written, then the columns left without ids. With a
  // column holding a and b, and a settled, only b is sampled; if both are settled, the column
  // goes.
  const keptNullIds = new Map(
    [...plan.keptNullIds]
      .map(([column, ids]) => [column, ids.filter(wasWritten)] as const)
      .filter(([, ids]) => ids.length > 0),
  );
  if (keptNullIds.size > 0) await keptStaleValueSampler.sample(table, keptNullIds, databaseService);

  if (table === 'kvt_encounterassignment') {
    // Settled rows are left out here, while the repairs further down get the ids of the whole
    // batch.
    const written = new Map([...rows].filter(([id]) => wasWritten(id)));
    const userId = syncCallbacks.signedInUserId();
    beforeWrite();
    await syncCallbacks.settlePulledSessions(
      databaseService,
      recordsOf({ columns, rows: written }),
      inProgressGuard,
      userId,
    );
  }

  for (const nominations of chunked(plan.configRepairNominations, PULL_ID_CHUNK)) {
    beforeWrite();
    await queueStrandedConfigRows(table, nominations);
  }
  const ids = [...rows.keys()];
  if (holdsEntries) await noteSessionData(ids);
  if (table === 'msemr_observation') {
    // The statement is built for the size of each chunk, as the last one may be shorter.
    await repairPulled(ids, beforeWrite, 'day-valued observation date repair failed', (chunk) => {
      const { manualObservationDateRepairSql } = databaseCollaborator('clinicalData');
      return databaseService.executeSql(manualObservationDateRepairSql(chunk.length), chunk);
    });
  }
  if (table === 'msemr_observationcomponent') {
    await repairPulled(ids, beforeWrite, 'replacing split entries failed', syncCallbacks.replaceSplitEntries);
  }
}

/**
 * Takes the ids chunk by chunk. If the second of three chunks fails, the first stays done and the
 * third is still tried. What beforeWrite throws is not caught, because it is called outside the
 * try.
 */
async function repairPulled(
  ids: readonly string[],
  beforeWrite: BeforeWriteCheck,
  failure: string,
  repair: (ids: string[]) => Promise<unknown>,
): Promise<void> {
  for (const chunk of chunked(ids, PULL_ID_CHUNK)) {
    beforeWrite();
    try {
      await repair(chunk);
    } catch (error) {
      // Comes before the warning, so that an ended sync stops the batch and doesn't pass for a
      // failed repair.
      rethrowIfSyncEnded(error);
      log.warn(failure, error);
      // The remaining chunks would meet the same closed database. The return is a normal one, so
      // the caller goes on.
      if (isDatabaseClosedError(error)) return;
    }
  }
}
