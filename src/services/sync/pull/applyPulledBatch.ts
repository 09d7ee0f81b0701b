// Writes a planned batch, merges the rows whose record has a queued change, and does what follows from the rows that
// came in. Only a failure to write the rows fails the batch.

import { databaseCollaborator } from '../../../database/databaseCollaborators';
import { databaseService } from '../../../database/databaseService';
import { isDatabaseClosedError } from '../../../database/openFailures';
import { logger } from '../../logger/logger';
import { queueStrandedConfigRows } from '../repair/strandedConfigRepair';
import { keptStaleValueSampler } from '../status/keptStaleValueSampler';
import { type BeforeWriteCheck, syncCallbacks } from '../syncCallbacks';
import { chunked } from './chunked';
import { idOf, type PulledBatchPlan } from './planPulledBatch';
import { PULL_ID_CHUNK } from './pullTypes';
import { reconcileQueuedRows } from './reconcileQueuedRows';
import { writeBatchWithRetry } from './writeBatchWithRetry';

const log = logger.child('incrementalPull');

export async function applyPulledBatch(plan: PulledBatchPlan, beforeWrite: BeforeWriteCheck): Promise<void> {
  if (plan.statements.length > 0) {
    try {
      await writeBatchWithRetry(plan.statements, beforeWrite);
    } finally {
      syncCallbacks.notePulledRows(plan.table);
    }
  }
  const queuedIds = await reconcileQueuedRows(plan, beforeWrite);
  const wasWritten = (id: string | null) => id === null || !queuedIds.has(id);

  const keptNullIds = new Map(
    [...plan.keptNullIds]
      .map(([column, ids]) => [column, ids.filter(wasWritten)] as const)
      .filter(([, ids]) => ids.length > 0),
  );
  if (keptNullIds.size > 0) await keptStaleValueSampler.sample(plan.table, keptNullIds, databaseService);

  const sessionRows = plan.sessionRows.filter((row) => wasWritten(idOf(row)));
  if (sessionRows.length > 0) {
    beforeWrite();
    await syncCallbacks.settlePulledSessions(
      databaseService,
      sessionRows,
      plan.inProgressGuard,
      syncCallbacks.signedInUserId(),
    );
  }

  for (const nominations of chunked(plan.configRepairNominations, PULL_ID_CHUNK)) {
    beforeWrite();
    await queueStrandedConfigRows(plan.table, nominations);
  }
  await repairObservationDates(plan.repairIds, beforeWrite);
}

async function repairObservationDates(ids: readonly string[], beforeWrite: BeforeWriteCheck): Promise<void> {
  for (const chunk of chunked(ids, PULL_ID_CHUNK)) {
    beforeWrite();
    try {
      const { manualObservationDateRepairSql } = databaseCollaborator('clinicalData');
      await databaseService.executeSql(manualObservationDateRepairSql(chunk.length), chunk);
    } catch (error) {
      log.warn('day-valued observation date repair failed', error);
      if (isDatabaseClosedError(error)) return;
    }
  }
}
