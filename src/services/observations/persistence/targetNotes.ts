// The clinician's comment on a target in a session. It stands in the same row as the target's data, and makes that row
// when there are none yet. `shown` is the comment that a new one was made from: what others have written over it since
// stays beside the new one.
import type { SqlRow } from '../../../database/base/types';
import { combineGuids } from '../../../ground/ids/ids';
import { presentTime } from '../../../ground/platform/serverClock';
import { changeObservation } from '../../../queries/changeObservation';
import {
  replacingValueText,
  setObservationIncludeInNarrative,
} from '../../../queries/observations/observationText';
import { changeAndSend } from '../../../queries/queuedWrites';
import { mergeEditedComment } from '../../../shared/edits/mergeEdit';
import { measureOf } from '../../../shared/measures/MEASURES';
import {
  appendExclusionEvents,
  applyIncludeInNarrative,
  observationNoteText,
  parseObservationNote,
  replaceObservationNoteText,
  typedNoteText,
  VALUE_TEXT_COLUMN,
} from '../../../shared/observations/observationNotes';
import type { MeasuredTarget } from '../TargetListItem';
import { requireOpenRecord } from './requireOpenRecord';
import {
  type DataOwner,
  localMidnightIso,
  resolveSessionStartIso,
  upsertSummary,
} from './summaryObservation';

/** False when the target can hold no comment. */
export async function saveTargetNote(
  owner: DataOwner,
  target: MeasuredTarget,
  text: string,
  includeInNarrative = false,
  shown?: string,
): Promise<boolean> {
  const isChanged = await changeObservation(combineGuids(target.id, owner.sessionId), (stored) => {
    const { text: storedText, events, ...marks } = parseObservationNote(stored[VALUE_TEXT_COLUMN]);
    const merged = shown === undefined ? text : mergeEditedComment(shown, text, storedText);
    // Of a stored comment the switch has its own writer, here and elsewhere.
    const isIncluded = shown !== undefined && storedText ? marks.includeInNarrative : includeInNarrative;
    const note = applyIncludeInNarrative(typedNoteText(merged), isIncluded);
    return noteFields(appendExclusionEvents(note, events), stored);
  });
  const note = applyIncludeInNarrative(typedNoteText(text), includeInNarrative);
  return isChanged || note === '' || insertNote(owner, target, note);
}

/** Replaces a stored comment; false when there is no data row to hold it. */
export async function saveTargetObservationNoteEdit(
  sessionId: string,
  targetId: string,
  text: string,
  shown?: string,
): Promise<boolean> {
  return sessionId ? saveObservationNoteEdit(combineGuids(targetId, sessionId), text, shown) : false;
}

/**
 * As `saveTargetObservationNoteEdit`, for a data point under whichever id: other programs give other ones. Both reject with
 * `SubmittedMeanwhileError` once the session has been submitted.
 */
export function saveObservationNoteEdit(
  observationId: string,
  text: string,
  shown?: string,
): Promise<boolean> {
  return changeObservation(observationId, async (stored, tx) => {
    await requireOpenRecord(tx, String(stored.kvt_encounterservice_id));
    const storedNote = stored[VALUE_TEXT_COLUMN];
    const merged =
      shown === undefined ? text : mergeEditedComment(shown, text, observationNoteText(storedNote));
    return noteFields(replaceObservationNoteText(storedNote, merged), stored);
  });
}

export async function setTargetNoteIncludeInNarrative(
  sessionId: string,
  targetId: string,
  include: boolean,
): Promise<void> {
  await setObservationIncludeInNarrative(combineGuids(targetId, sessionId), include);
}

async function insertNote(owner: DataOwner, target: MeasuredTarget, note: string): Promise<boolean> {
  const measure = measureOf(target);
  const codeId = measure.summaryCode(target);
  if (!codeId) return false;
  const startedAt = (await resolveSessionStartIso(owner.sessionId)) ?? presentTime().toISOString();
  await changeAndSend((tx) =>
    upsertSummary(tx, {
      ...owner,
      targetId: target.id,
      categoryId: target.observationCategoryId,
      codeId,
      status: measure.firstStatus,
      effectiveAt: measure.form === 'taskAnalysis' ? localMidnightIso(startedAt) : startedAt,
      values: { ...noteFields(note), msemr_valueboolean: measure.isOverSession },
    }),
  );
  return true;
}

const noteFields = (note: string, stored: SqlRow = {}) => ({
  [VALUE_TEXT_COLUMN]: replacingValueText(note, stored[VALUE_TEXT_COLUMN]),
  UpdatedAt: presentTime().toISOString(),
});
