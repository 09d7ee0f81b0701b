// Writes what a BCBA wants the technicians to know about a target. Such a comment belongs to no session.
import { OBSERVATION_CODE_IDS } from '../../config/clinicalIds';
import { generateId } from '../../ground/ids/ids';
import { replaceObservationNoteText, VALUE_TEXT_COLUMN } from '../../shared/observations/observationNotes';
import { changeObservation } from '../changeObservation';
import { changeAndSend, insertRow, sqlNow } from '../queuedWrites';
import { requireLoggedInUserId } from '../signedInUser';
import { findTargetLearnerId } from './findTargetLearnerId';

export function insertTargetComment(targetId: string, text: string): Promise<string> {
  return changeAndSend(async (tx) => {
    const id = generateId();
    await insertRow(tx, 'msemr_observation', id, {
      msemr_code_id: OBSERVATION_CODE_IDS.SessionNarrative,
      kvt_target_id: targetId,
      msemr_subjecttypepatient_id: await findTargetLearnerId(targetId, tx),
      kvt_performer_id: requireLoggedInUserId('target comment'),
      msemr_effectivetypedatetime: sqlNow(),
      msemr_status: 'final',
      [VALUE_TEXT_COLUMN]: text.trim(),
    });
    return id;
  });
}

/** Who has read the comment before reads it again. */
export async function updateTargetComment(commentId: string, text: string): Promise<void> {
  const isKnown = await changeObservation(commentId, (stored) => ({
    [VALUE_TEXT_COLUMN]: replaceObservationNoteText(stored[VALUE_TEXT_COLUMN], text),
    UpdatedAt: sqlNow(),
  }));
  if (!isKnown) throw new Error(`updateTargetComment: no comment ${commentId}`);
}
