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
import { scoreDisplayOf } from '../../../queries/targets/historyItem';
import { requireTarget, TargetGoneError } from '../../../queries/targets/requireTarget';
import { ChangedMeanwhileError, mergeEditedText } from '../../../shared/edits/mergeEdit';
import { measureOf } from '../../../shared/measures/MEASURES';
import {
  observationNoteText,
  replaceObservationNoteText,
  typedNoteText,
  VALUE_TEXT_COLUMN,
} from '../../../shared/observations/observationNotes';
import { toSqlUtcDateTime } from '../../../shared/time/dates';
import type { TargetListItem } from '../TargetListItem';
import {
  type DataPointValues,
  editableValues,
  isCompleteDataPoint,
  isSameData,
  summaryOfDataPoint,
} from './dataPointValues';
import { loadDataPoint } from './loadDataPoint';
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
  /** What others have stored meanwhile and may be replaced: the "comment" and the "data", as a text tells them. */
  readonly replaceable?: Readonly<Record<string, string>>;
}

/**
 * Gives the observation's id. Rejects with `ChangedMeanwhileError` when the comment or the data were changed on the form
 * and elsewhere, and with `TargetGoneError` for new data of a target that was removed, or when the data point itself was.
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
  const { target, date, shown, note, replaceable } = dataPoint;
  const [stored] = await tx.executeSql<{ text: string | null }>(
    `SELECT ${VALUE_TEXT_COLUMN} AS text FROM msemr_observation WHERE id = ? AND COALESCE(kvt_encounterservice_id, '') = ''`,
    [id],
  );
  if (!stored) throw new TargetGoneError('data point');
  const isMoved = !shown || shown.date.getTime() !== date.getTime();
  const isCorrected = !shown || !isSameData(shown.values, dataPoint);
  if (isCorrected) await requireShownData(id, dataPoint);
  const storedNote = observationNoteText(stored.text);
  const text = shown
    ? mergeEditedText(replaceable?.comment ?? shown.note, note, storedNote, 'comment')
    : note;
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

/** Data that somebody else has corrected meanwhile are replaced only when the person has agreed. */
async function requireShownData(id: string, dataPoint: ManualDataPoint): Promise<void> {
  const { target, shown, replaceable } = dataPoint;
  const stored = shown && (await loadDataPoint(id, target));
  if (!shown || !stored) return;
  const values = editableValues(target, stored);
  if (isSameData(values, shown.values) || isSameData(values, dataPoint)) return;
  const score = scoreDisplayOf(stored.codeId, stored) ?? '';
  if (replaceable?.data !== score) throw new ChangedMeanwhileError(score, 'data');
}
