// Writes what a BCBA wants the technicians to know about a target. Such a comment belongs to no session.
import { OBSERVATION_CODE_IDS } from '../../config/clinicalIds';
import { generateId } from '../../ground/ids/ids';
import { mergeEditedComment } from '../../shared/edits/mergeEdit';
import {
  observationNoteText,
  replaceObservationNoteText,
  typedNoteText,
  VALUE_TEXT_COLUMN,
} from '../../shared/observations/observationNotes';
import { changeObservation } from '../changeObservation';
import { changeAndSend, insertRow, sqlNow } from '../queuedWrites';
import { requireLoggedInUserId } from '../signedInUser';
import { findTargetLearnerId } from './findTargetLearnerId';
import { requireTarget, TargetGoneError } from './requireTarget';

export function insertTargetComment(targetId: string, text: string): Promise<string> {
  return changeAndSend(async (tx) => {
    await requireTarget(tx, targetId);
    const id = generateId();
    await insertRow(tx, 'msemr_observation', id, {
      msemr_code_id: OBSERVATION_CODE_IDS.SessionNarrative,
      kvt_target_id: targetId,
      msemr_subjecttypepatient_id: await findTargetLearnerId(targetId, tx),
      kvt_performer_id: requireLoggedInUserId('target comment'),
      msemr_effectivetypedatetime: sqlNow(),
      msemr_status: 'final',
      [VALUE_TEXT_COLUMN]: typedNoteText(text),
    });
    return id;
  });
}

/** Who has read the comment before reads it again. What was written over `shownText` meanwhile stays beside the new text. */
export async function updateTargetComment(commentId: string, text: string, shownText: string): Promise<void> {
  const isKnown = await changeObservation(commentId, (stored) => {
    const storedText = stored[VALUE_TEXT_COLUMN];
    const merged = mergeEditedComment(shownText, text, observationNoteText(storedText));
    return {
      [VALUE_TEXT_COLUMN]: replaceObservationNoteText(storedText, merged),
      UpdatedAt: sqlNow(),
    };
  });
  if (!isKnown) throw new TargetGoneError('comment');
}
