// Stores one data point of a target: its entry, and the summary of the session with it. Both rows and their queue
// entries are written whole or not at all.

import { combineGuids } from '../../../ground/ids/ids';
import { logger } from '../../../ground/logger/logger';
import { changeAndSend, type QueuedWriter } from '../../../queries/queuedWrites';
import type { TrialTotals } from '../../../shared/measures/entries';
import { measureOf } from '../../../shared/measures/MEASURES';
import { toIsoUtc } from '../../../shared/time/dates';
import { isAbcObservationMeasure, warnAbcTargetHasNoValue } from '../abcMeasureRules';
import type { ObservationComponent } from '../scores';
import type { MeasuredTarget } from '../TargetListItem';
import { splitSum } from './splitSum';
import { type DataOwner, insertEntry, NO_VALUES, upsertSummary } from './summaryObservation';

export interface ObservationWrite extends DataOwner {
  readonly target: MeasuredTarget;
  readonly component: ObservationComponent;
  /** With the new data point. */
  readonly totals: TrialTotals;
}

const log = logger.child('DataCollectionPersistence');

export async function persistObservationToDbAsync(write: ObservationWrite): Promise<void> {
  if (isAbcObservationMeasure(write.target.formOfMeasureDetail)) {
    warnAbcTargetHasNoValue('persistObservationToDbAsync');
    return;
  }
  try {
    await changeAndSend((tx) => writeDataPoint(tx, write));
  } catch (error) {
    log.error('persistObservationToDbAsync failed:', error);
    throw error;
  }
}

export async function writeDataPoint(
  tx: QueuedWriter,
  { target, component, totals, ...owner }: ObservationWrite,
): Promise<void> {
  const measure = measureOf(target);
  const codeId = measure.summaryCode(target);
  if (!codeId)
    throw new Error(`No data can be stored for a target measured as ${target.formOfMeasureDetail}`);
  const summaryId = combineGuids(target.id, owner.sessionId);
  const earlier = await readEarlierData(tx, owner.sessionId, summaryId);
  const { startedAt, lastSequence } = earlier;
  // Only a sum without entries is split.
  const splitCount = lastSequence === null ? await splitSum(tx, summaryId, target) : 0;
  await upsertSummary(tx, {
    ...owner,
    targetId: target.id,
    categoryId: target.observationCategoryId,
    codeId,
    status: measure.firstStatus,
    effectiveAt: toIsoUtc(startedAt) ?? component.timestamp,
    // A zero also holds for how long nothing happened, which would pass for the time of what has happened after all.
    values: { ...(earlier.isZero && NO_VALUES), ...measure.summaryValues(component, totals) },
  });
  await insertEntry(tx, 'msemr_observationcomponent', component.id, {
    msemr_observation_id: summaryId,
    kvt_sequence: (lastSequence ?? splitCount) + 1,
    msemr_valuedatetime: component.timestamp,
    ...measure.entryValues(component),
    kvt_addedaftersession: component.addedAfterSession ?? false,
    statuscode: 'Completed',
  });
}

interface EarlierData {
  readonly startedAt: string | null;
  /** Of all entries that are stored, whoever recorded them and whichever were taken away since. */
  readonly lastSequence: number | null;
  /** Somebody stated that nothing happened. */
  readonly isZero: number;
}

async function readEarlierData(tx: QueuedWriter, sessionId: string, summaryId: string): Promise<EarlierData> {
  const [data] = await tx.executeSql<EarlierData>(
    `SELECT (SELECT kvt_periodstart FROM kvt_encounterassignment WHERE id = ?) AS startedAt,
       (SELECT max(kvt_sequence) FROM msemr_observationcomponent WHERE msemr_observation_id = ?) AS lastSequence,
       EXISTS (SELECT 1 FROM msemr_observation o WHERE o.id = ? AND o.msemr_valuetypequantityvalue = 0
         AND NOT EXISTS (SELECT 1 FROM msemr_observationcomponent c WHERE c.msemr_observation_id = o.id)) AS isZero`,
    [sessionId, summaryId, summaryId],
  );
  return data ?? { startedAt: null, lastSequence: null, isZero: 0 };
}
