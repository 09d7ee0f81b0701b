// What follows from pulled rows of data collected in sessions, beyond the rows themselves. What fails here is told, and
// fails no batch.

import { databaseCollaborator } from '../../../database/databaseCollaborators';
import { databaseService } from '../../../database/databaseService';
import { isDatabaseClosedError } from '../../../database/openFailures';
import { chunked } from '../../../shared/chunked';
import { logger } from '../../logger/logger';
import { rethrowIfSyncEnded } from '../status/cancellation';
import { type BeforeWriteCheck, syncCallbacks } from '../syncCallbacks';
import type { PulledBatchPlan } from './planPulledBatch';
import { PULL_ID_CHUNK } from './pullTypes';

/**
 * Gets one chunk of ids at a time, and its result is ignored.
 */
type Step = (ids: string[]) => Promise<unknown>;

const OBSERVATIONS = 'msemr_observation';
const ENTRIES = 'msemr_observationcomponent';
const STEP_ANSWERS = 'kvt_goaltargetobservation';

const NOTING_FAILED = 'noting pulled session data failed';

const log = logger.child('incrementalPull');

/** To be called while the rows that the server has deleted are still there. */
export async function noteGoingSessionData(
  { table, deletedIds }: PulledBatchPlan,
  beforeWrite: BeforeWriteCheck,
): Promise<void> {
  // With no deleted ids there are no chunks, so neither the step nor beforeWrite is called.
  const run = (failure: string, step: Step) => inChunks([...deletedIds], beforeWrite, failure, step);
  // The callback is handed over without its object, so it can't rely on being called as a method
  // of syncCallbacks.
  if (table === OBSERVATIONS) await run('noting deletions failed', syncCallbacks.noteDeletedObservations);
  if (table === ENTRIES || table === STEP_ANSWERS) await run(NOTING_FAILED, noteChangesOf(table));
}

/**
 * Belongs after the write, as the steps work on rows that are already stored. They run one after
 * another, and each goes through its chunks before the next begins: for entries, the changes are
 * noted before split entries are replaced.
 */
export async function followWrittenSessionData(
  { table, rows }: PulledBatchPlan,
  beforeWrite: BeforeWriteCheck,
): Promise<void> {
  const run = (failure: string, step: Step) => inChunks([...rows.keys()], beforeWrite, failure, step);
  if (table === OBSERVATIONS) await run('day-valued observation date repair failed', repairManualDates);
  if (table === ENTRIES || table === STEP_ANSWERS) await run(NOTING_FAILED, noteChangesOf(table));
  if (table === ENTRIES) await run('replacing split entries failed', syncCallbacks.replaceSplitEntries);
}

const repairManualDates: Step = (ids) => {
  const { manualObservationDateRepairSql } = databaseCollaborator('clinicalData');
  return databaseService.executeSql(manualObservationDateRepairSql(ids.length), ids);
};

/**
 * Binds the table, so that the callback fits Step. Deleted and written ids both go through here,
 * and the callback isn't told which of the two they are.
 */
const noteChangesOf =
  (table: string): Step =>
  (ids) =>
    syncCallbacks.notePulledSessionData(table, ids);

async function inChunks(
  ids: readonly string[],
  beforeWrite: BeforeWriteCheck,
  failure: string,
  step: Step,
): Promise<void> {
  for (const chunk of chunked(ids, PULL_ID_CHUNK)) {
    // Asked again before each chunk, since the sync may end while an earlier one is being worked
    // on. What it throws leaves the function.
    beforeWrite();
    try {
      await step(chunk);
    } catch (error) {
      // Only other errors get as far as the warning, after which the next chunk has its turn.
      rethrowIfSyncEnded(error);
      log.warn(failure, error);
      // Gives up this step alone; a later step of the same table still starts, and logs its own
      // warning if it fails too.
      if (isDatabaseClosedError(error)) return;
    }
  }
}
