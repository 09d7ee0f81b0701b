// What follows from pulled rows of data collected in sessions, beyond the rows themselves. What fails here is told, and
// fails no batch.

import { isDatabaseClosedError } from '../../../../database/base/openFailures';
import { databaseService } from '../../../../database/databaseService';
import { manualObservationDateRepairSql } from '../../../../database/repairs/observationRepairs';
import { logger } from '../../../../ground/logger/logger';
import { chunked } from '../../../../shared/chunked';
import { rethrowIfSyncEnded } from '../../status/cancellation';
import { type BeforeWriteCheck, syncParts } from '../../syncParts';
import { PULL_ID_CHUNK } from '../pullTypes';
import type { PulledBatchPlan } from './planPulledBatch';

type Step = (ids: string[]) => Promise<unknown>;

const log = logger.child('incrementalPull');

/** To be called while the rows that the server has deleted are still there. */
export const noteGoingSessionData = (
  { table, deletedIds }: PulledBatchPlan,
  beforeWrite: BeforeWriteCheck,
): Promise<boolean> => noteRows(table, [...deletedIds], true, beforeWrite);

/** Says whether all of it was done. */
export async function followWrittenSessionData(
  { table, rows }: PulledBatchPlan,
  beforeWrite: BeforeWriteCheck,
): Promise<boolean> {
  const ids = [...rows.keys()];
  const areRepaired =
    table !== 'msemr_observation' ||
    (await inChunks(ids, beforeWrite, 'day-valued observation date repair failed', repairManualDates));
  return (await noteRows(table, ids, false, beforeWrite)) && areRepaired;
}

const noteRows = (
  table: string,
  ids: readonly string[],
  isGoing: boolean,
  beforeWrite: BeforeWriteCheck,
): Promise<boolean> =>
  inChunks(ids, beforeWrite, 'noting pulled session data failed', (chunk) =>
    syncParts.notePulledSessionData({ table, ids: chunk, isGoing }),
  );

const repairManualDates: Step = (ids) =>
  databaseService.executeSql(manualObservationDateRepairSql(ids.length), ids);

async function inChunks(
  ids: readonly string[],
  beforeWrite: BeforeWriteCheck,
  failure: string,
  step: Step,
): Promise<boolean> {
  let isDone = true;
  for (const chunk of chunked(ids, PULL_ID_CHUNK)) {
    beforeWrite();
    try {
      await step(chunk);
    } catch (error) {
      rethrowIfSyncEnded(error);
      log.warn(failure, error);
      isDone = false;
      if (isDatabaseClosedError(error)) break;
    }
  }
  return isDone;
}
