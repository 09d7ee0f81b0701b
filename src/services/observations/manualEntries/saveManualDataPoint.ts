// Stores data that were not recorded in a session: an observation of its own with its entries, dated by the day.
import { startOfDay } from 'date-fns';
import { generateId } from '../../../ground/ids/ids';
import { requirePerformerId } from '../../../queries/observations/observations';
import { replacingValueText } from '../../../queries/observations/observationText';
import {
  changeAndSend,
  deleteWithParts,
  insertRow,
  type QueuedWriter,
  type RowFields,
  updateRow,
} from '../../../queries/queuedWrites';
import { signedInUserId } from '../../../queries/signedInUser';
import { findTargetLearnerId } from '../../../queries/targets/findTargetLearnerId';
import { requireTarget, TargetGoneError } from '../../../queries/targets/requireTarget';
import { mergeEditedComment } from '../../../shared/edits/mergeEdit';
import { measureOf } from '../../../shared/measures/MEASURES';
import {
  observationNoteText,
  replaceObservationNoteText,
  typedNoteText,
  VALUE_TEXT_COLUMN,
} from '../../../shared/observations/observationNotes';
import { toSqlUtcDateTime } from '../../../shared/time/dates';
import type { TargetListItem } from '../TargetListItem';
import { type DataPointValues, isCompleteDataPoint, isSameData, summaryOfDataPoint } from './dataPointValues';
import { dateDataPointEntries, writeDataPointEntries } from './writeDataPointEntries';

export interface ManualDataPoint extends DataPointValues {
  /** Null for a new one. */
  readonly id: string | null;
  readonly target: TargetListItem;
  readonly date: Date;
  readonly note: string;
  /** The phase of the target in which it is recorded; only of a new one. */
  readonly categoryId: string | null;
  /** What the form was filled from: of it only what was changed is written. None rewrites everything. */
  readonly shown?: { readonly date: Date; readonly note: string; readonly values: DataPointValues };
}

/**
 * Gives the observation's id. Rejects with `TargetGoneError` for new data of a target that was removed, or when the data
 * point itself was.
 */
export async function saveManualDataPoint(dataPoint: ManualDataPoint): Promise<string> {
  const { target } = dataPoint;
  if (!measureOf(target).summaryCode(target) || !isCompleteDataPoint(target, dataPoint)) {
    throw new Error(`saveManualDataPoint: no value to store for the target ${target.id}`);
  }
  return changeAndSend((tx) =>
    dataPoint.id ? changeObservation(tx, dataPoint.id, dataPoint) : insertObservation(tx, dataPoint),
  );
}

export async function deleteManualDataPoint(id: string): Promise<void> {
  await changeAndSend((tx) => deleteWithParts(tx, 'msemr_observation', id));
}

const valueFields = (dataPoint: ManualDataPoint): RowFields => ({
  // With the values: the target's rate may be counted in another period since.
  msemr_code_id: measureOf(dataPoint.target).summaryCode(dataPoint.target),
  ...summaryOfDataPoint(dataPoint.target, dataPoint),
});

const dateFields = ({ date }: ManualDataPoint): RowFields => ({
  msemr_effectivetypedatetime: toSqlUtcDateTime(startOfDay(date)),
});

const recordedAtOf = ({ date }: ManualDataPoint): string => startOfDay(date).toISOString();

async function insertObservation(tx: QueuedWriter, dataPoint: ManualDataPoint): Promise<string> {
  const { target, categoryId, note } = dataPoint;
  await requireTarget(tx, target.id);
  const id = generateId();
  await insertRow(tx, 'msemr_observation', id, {
    ...valueFields(dataPoint),
    ...dateFields(dataPoint),
    kvt_target_id: target.id,
    msemr_subjecttypepatient_id: await findTargetLearnerId(target.id, tx),
    kvt_performer_id: requirePerformerId(signedInUserId()),
    kvt_category_id: categoryId,
    msemr_status: 'final',
    [VALUE_TEXT_COLUMN]: typedNoteText(note) || null,
  });
  await writeDataPointEntries(tx, id, target, dataPoint, recordedAtOf(dataPoint));
  return id;
}

/** An excluded data point stays excluded, and keeps the trail of it. */
async function changeObservation(tx: QueuedWriter, id: string, dataPoint: ManualDataPoint): Promise<string> {
  const { target, date, shown, note } = dataPoint;
  const [stored] = await tx.executeSql<{ text: string | null }>(
    `SELECT ${VALUE_TEXT_COLUMN} AS text FROM msemr_observation WHERE id = ? AND COALESCE(kvt_encounterservice_id, '') = ''`,
    [id],
  );
  if (!stored) throw new TargetGoneError('data point');
  const isMoved = !shown || shown.date.getTime() !== date.getTime();
  const isCorrected = !shown || !isSameData(shown.values, dataPoint);
  const storedNote = observationNoteText(stored.text);
  const text = shown ? mergeEditedComment(shown.note, note, storedNote) : note;
  // Replacing a note with itself would make it unread again.
  const isNoteKept = storedNote.trim() === text.trim();
  await updateRow(tx, 'msemr_observation', id, {
    ...(isCorrected && valueFields(dataPoint)),
    ...(isMoved && dateFields(dataPoint)),
    ...(!isNoteKept && {
      [VALUE_TEXT_COLUMN]: replacingValueText(replaceObservationNoteText(stored.text, text), stored.text),
    }),
  });
  const recordedAt = recordedAtOf(dataPoint);
  if (isCorrected) await writeDataPointEntries(tx, id, target, dataPoint, recordedAt);
  if (isMoved) await dateDataPointEntries(tx, id, recordedAt);
  return id;
}
