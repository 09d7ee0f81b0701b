// Writes a planned batch, merges the rows whose record has a queued change, and does what follows from the rows that
// came in. Only a failure to write the rows fails the batch.

import { databaseService } from '../../../../database/databaseService';
import { signedInUserId } from '../../../../queries/signedInUser';
import { chunked } from '../../../../shared/chunked';
import { queueStrandedConfigRows } from '../../repair/strandedConfigRepair';
import { keptStaleValueSampler } from '../../status/keptStaleValueSampler';
import { type BeforeWriteCheck, syncParts } from '../../syncParts';
import { PULL_ID_CHUNK } from '../pullTypes';
import { followWrittenSessionData, noteGoingSessionData } from './followSessionData';
import { type PulledBatchPlan, recordsOf } from './planPulledBatch';
import { rememberTakenRows, withoutRepeatedRows } from './repeatedRows';
import { writeBatchWithRetry } from './writeBatchWithRetry';

/**
 * Writes first and follows up after: a throw from writeRows skips all the rest. The ids it gives
 * are kept out of the sampling and the session settling, but not out of the repair nominations or
 * followWrittenSessionData, which work from the whole plan.
 */
export async function applyPulledBatch(
  planned: PulledBatchPlan,
  beforeWrite: BeforeWriteCheck,
): Promise<void> {
  const plan = await withoutRepeatedRows(planned);
  const { table, columns, rows, inProgressGuard } = plan;
  const settledIds = await writeRows(plan, beforeWrite);
  const wasWritten = (id: string) => !settledIds.has(id);

  // Settled records drop out, then the columns left without ids. With ids [a, b] and a settled,
  // the column keeps [b]; with both settled it goes, and an empty map skips the sampling.
  const keptNullIds = new Map(
    [...plan.keptNullIds]
      .map(([column, ids]) => [column, ids.filter(wasWritten)] as const)
      .filter(([, ids]) => ids.length > 0),
  );
  if (keptNullIds.size > 0) await keptStaleValueSampler.sample(table, keptNullIds, databaseService);

  if (table === 'kvt_encounterassignment') {
    const written = new Map([...rows].filter(([id]) => wasWritten(id)));
    const userId = signedInUserId();
    beforeWrite();
    await syncParts.settlePulledSessions(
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
  // A follow-up that failed ends this without an error, but before the rows are remembered as
  // taken.
  if (!(await followWrittenSessionData(plan, beforeWrite))) return;
  beforeWrite();
  rememberTakenRows(plan);
}

/** Gives the records that were merged, or left as they are here. */
async function writeRows(plan: PulledBatchPlan, beforeWrite: BeforeWriteCheck): Promise<ReadonlySet<string>> {
  // Deletions count too: a batch without rows may still have something to remove.
  if (plan.rows.size + plan.deletedIds.size === 0) return new Set();
  // Has to come before the write, which removes the deleted rows. Its false result doesn't hold up
  // the write.
  await noteGoingSessionData(plan, beforeWrite);
  try {
    return await writeBatchWithRetry(plan, beforeWrite);
  } finally {
    // Runs after a throw as well, since a failed write may have put some rows in.
    syncParts.notePulledRows(plan.table);
  }
}
