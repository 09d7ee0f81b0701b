// Stores data that were not recorded in a session: an observation of its own with its entries, dated by the day.
import { startOfDay } from 'date-fns';
import { generateId } from '../../../ground/ids/ids';
import {
  deleteObservationData,
  deleteObservationEntries,
} from '../../../queries/observations/deleteObservationData';
import { requirePerformerId } from '../../../queries/observations/observations';
import { replacingValueText } from '../../../queries/observations/observationText';
import {
  insertRow,
  inTransaction,
  type QueuedWriter,
  type RowFields,
  updateRow,
} from '../../../queries/queuedWrites';
import { signedInUserId } from '../../../queries/signedInUser';
import { findTargetLearnerId } from '../../../queries/targets/findTargetLearnerId';
import {
  observationNoteText,
  replaceObservationNoteText,
  VALUE_TEXT_COLUMN,
} from '../../../shared/observations/observationNotes';
import { toSqlUtcDateTime } from '../../../shared/time/dates';
import { syncService } from '../../sync/syncService';
import { entryValuesOf, summaryCodeOf } from '../persistence/measuredValues';
import { insertEntry } from '../persistence/summaryObservation';
import { componentStatusCode, persistTaskAnalysisStepToDb } from '../persistence/taskAnalysisWrites';
import type { TargetListItem } from '../TargetListItem';
import { type DataPointValues, isCompleteDataPoint, summaryOfDataPoint } from './dataPointValues';

export interface ManualDataPoint extends DataPointValues {
  /** Null for a new one. */
  readonly id: string | null;
  readonly target: TargetListItem;
  readonly date: Date;
  readonly note: string;
  /** The phase of the target in which it is recorded; only of a new one. */
  readonly categoryId: string | null;
}

/** Gives the observation's id. */
export async function saveManualDataPoint(dataPoint: ManualDataPoint): Promise<string> {
  const { target } = dataPoint;
  const codeId = summaryCodeOf(target);
  if (!codeId || !isCompleteDataPoint(target, dataPoint)) {
    throw new Error(`saveManualDataPoint: no value to store for the target ${target.id}`);
  }
  const fields = {
    // With the values: the target's rate may be counted in another period since.
    msemr_code_id: codeId,
    msemr_effectivetypedatetime: toSqlUtcDateTime(startOfDay(dataPoint.date)),
    ...summaryOfDataPoint(target, dataPoint),
  };
  const id = await inTransaction(async (tx) => {
    const observationId = dataPoint.id
      ? await rewriteObservation(tx, dataPoint.id, dataPoint, fields)
      : await insertObservation(tx, dataPoint, fields);
    await insertEntries(tx, observationId, dataPoint);
    return observationId;
  });
  syncService.pushAfterMutation();
  return id;
}

export async function deleteManualDataPoint(id: string): Promise<void> {
  await inTransaction((tx) => deleteObservationData(tx, id));
  syncService.pushAfterMutation();
}

async function insertObservation(
  tx: QueuedWriter,
  { target, categoryId, note }: ManualDataPoint,
  fields: RowFields,
): Promise<string> {
  const id = generateId();
  await insertRow(tx, 'msemr_observation', id, {
    ...fields,
    kvt_target_id: target.id,
    msemr_subjecttypepatient_id: await findTargetLearnerId(target.id, tx),
    kvt_performer_id: requirePerformerId(signedInUserId()),
    kvt_category_id: categoryId,
    msemr_status: 'final',
    [VALUE_TEXT_COLUMN]: note.trim() || null,
  });
  return id;
}

/** An excluded data point stays excluded, and keeps the trail of it. */
async function rewriteObservation(
  tx: QueuedWriter,
  id: string,
  { note }: ManualDataPoint,
  fields: RowFields,
): Promise<string> {
  const [stored] = await tx.executeSql<{ text: string | null }>(
    `SELECT ${VALUE_TEXT_COLUMN} AS text FROM msemr_observation WHERE id = ? AND COALESCE(kvt_encounterservice_id, '') = ''`,
    [id],
  );
  if (!stored) throw new Error(`saveManualDataPoint: no manual data point ${id}`);
  // Replacing a note with itself would make it unread again.
  const isSameNote = observationNoteText(stored.text).trim() === note.trim();
  const text = isSameNote
    ? {}
    : { [VALUE_TEXT_COLUMN]: replacingValueText(replaceObservationNoteText(stored.text, note), stored.text) };
  await updateRow(tx, 'msemr_observation', id, { ...fields, ...text });
  await deleteObservationEntries(tx, id);
  return id;
}

/** Under new ids: the deletes of the former entries are still on their way to the server. */
async function insertEntries(
  tx: QueuedWriter,
  observationId: string,
  { target, date, entries, trials }: ManualDataPoint,
): Promise<void> {
  const recordedAt = startOfDay(date).toISOString();
  const insert = (id: string, index: number, fields: RowFields) =>
    insertEntry(tx, 'msemr_observationcomponent', id, {
      msemr_observation_id: observationId,
      kvt_sequence: index + 1,
      msemr_valuedatetime: recordedAt,
      ...fields,
    });
  for (const [index, entry] of entries.entries()) {
    await insert(generateId(), index, { ...entryValuesOf(target, entry), statuscode: 'Completed' });
  }
  for (const [index, trial] of trials.entries()) {
    const trialId = generateId();
    await insert(trialId, index, { statuscode: componentStatusCode('completed') });
    for (const step of trial.steps) {
      const answer = { ...step, id: generateId(), answeredAt: step.answeredAt ?? recordedAt };
      await persistTaskAnalysisStepToDb(tx, trialId, answer, target);
    }
  }
}
