// Takes back data points while a session runs. A summary without entries goes too, so that nothing is left that would
// count as data.
import { OBSERVATION_CODE_IDS, TARGET_DATA_POINT_CODE_IDS } from '../../../config/clinicalIds';
import { combineGuids } from '../../../ground/ids/ids';
import { logger } from '../../../ground/logger/logger';
import { changeAndSend, deleteRow, type QueuedWriter, updateFields } from '../../../queries/queuedWrites';
import { sqlLowerIn } from '../../../shared/text/sqlText';
import { sqlNormalizedDateTimeExpr } from '../../../shared/time/dates';
import type { MeasuredTarget } from '../TargetListItem';
import { lastSplitEntryId, splitSum } from './splitSum';
import { clearOrDeleteSummaryObservation, pruneObservationIfEmpty } from './summaryObservation';

const log = logger.child('DataCollectionPersistence');

/** Of a sum that another program stored only its last entry goes, also when the sum was split a moment ago. */
export function undoComponentObservationFromDb(componentId: string, target: MeasuredTarget): Promise<void> {
  return undo('undoComponentObservationFromDb', async (tx) => {
    await splitSum(tx, componentId, target);
    await deleteEntry(tx, (await lastSplitEntryId(tx, componentId)) ?? componentId);
  });
}

/** Withdraws the statement that nothing happened. */
export function undoConfirmedZeroCountFromDb(targetId: string, sessionId: string): Promise<void> {
  return undo('undoConfirmedZeroCountFromDb', async (tx) => {
    const zeros = await tx.executeSql<{ id: string }>(
      `SELECT o.id FROM msemr_observation o
       WHERE o.kvt_encounterservice_id = ? AND o.kvt_target_id = ? AND o.msemr_valuetypequantityvalue = 0
         AND NOT EXISTS (SELECT 1 FROM msemr_observationcomponent c WHERE c.msemr_observation_id = o.id)`,
      [sessionId, targetId],
    );
    for (const { id } of zeros) await clearOrDeleteSummaryObservation(tx, id);
  });
}

/**
 * Takes back the last entry of the target, whoever recorded it; of a sum, too, only one goes. It is the one that the list shows:
 * a correction, or a clock that was put right, can give an earlier entry a later time.
 */
export function deleteLastObsComponent(sessionId: string, target: MeasuredTarget): Promise<void> {
  return undo('deleteLastObsComponent', async (tx) => {
    await splitSum(tx, combineGuids(target.id, sessionId), target);
    const [newest] = await tx.executeSql<{ id: string }>(
      `SELECT c.id FROM msemr_observation o JOIN msemr_observationcomponent c ON c.msemr_observation_id = o.id
       WHERE o.kvt_encounterservice_id = ? AND o.kvt_target_id = ?
         AND ${sqlLowerIn('o.msemr_code_id', TARGET_DATA_POINT_CODE_IDS)}
       ORDER BY c.kvt_sequence DESC, ${sqlNormalizedDateTimeExpr('c.msemr_valuedatetime')} DESC, c.id LIMIT 1`,
      [sessionId, target.id],
    );
    if (newest) await deleteEntry(tx, newest.id);
  });
}

/** Some data points have no entry: they are an observation of their own. */
export async function deleteEntry(tx: QueuedWriter, entryId: string): Promise<void> {
  const [component] = await tx.executeSql<{ summaryId: string }>(
    'SELECT msemr_observation_id AS summaryId FROM msemr_observationcomponent WHERE id = ?',
    [entryId],
  );
  if (!component) {
    // Its entries, should it have got any since, are not what was taken back.
    await pruneObservationIfEmpty(tx, entryId);
    return;
  }
  await deleteRow(tx, 'msemr_observationcomponent', entryId);
  await pruneObservationIfEmpty(tx, component.summaryId);
  await recount(tx, component.summaryId);
}

/** The summary of a count holds how many there are; other summaries are scored anew when the session ends. */
async function recount(tx: QueuedWriter, summaryId: string): Promise<void> {
  const [counted] = await tx.executeSql<{ count: number }>(
    `SELECT count(*) AS count FROM msemr_observation o
     JOIN msemr_observationcomponent c ON c.msemr_observation_id = o.id
     WHERE o.id = ? AND lower(o.msemr_code_id) = '${OBSERVATION_CODE_IDS.Count}'`,
    [summaryId],
  );
  if (!counted?.count) return;
  await updateFields(tx, 'msemr_observation', summaryId, { msemr_valuetypequantityvalue: counted.count });
}

async function undo(name: string, work: (tx: QueuedWriter) => Promise<void>): Promise<void> {
  try {
    await changeAndSend(work);
  } catch (error) {
    log.warn(`${name} error:`, error);
    throw error;
  }
}
