// Records that the conditions of a target changed: a line in its history, from which phase rules count anew.
import { CONDITION_CHANGE_CODE_ID, MANUAL_CONDITION_CHANGE_CATEGORY_ID } from '../../config/clinicalIds';
import { generateId } from '../../ground/ids/ids';
import { changedFields } from '../../shared/edits/mergeEdit';
import { withoutMachineLines } from '../../shared/observations/observationNotes';
import { isoToSqlDateTime } from '../../shared/time/dates';
import { changeObservation } from '../changeObservation';
import { changeAndSend, insertRow, type QueuedWriter, sqlNow } from '../queuedWrites';
import { requireLoggedInUserId } from '../signedInUser';
import { requireTarget, TargetGoneError } from './requireTarget';

export interface ConditionChange {
  targetId: string;
  patientId: string | null;
  label: string;
  dateIso: string;
}

/**
 * Opens a transaction of its own and gives the id of the new row. Code that already is in a
 * transaction calls `writeConditionChange` with it instead.
 */
export function insertConditionChange(change: ConditionChange): Promise<string> {
  return changeAndSend((tx) => writeConditionChange(tx, change));
}

/** Only how `edited` differs from `shown`. */
export async function updateConditionChange(
  id: string,
  edited: Pick<ConditionChange, 'label' | 'dateIso'>,
  shown: Pick<ConditionChange, 'label' | 'dateIso'>,
): Promise<void> {
  const changes = changedFields(shown, edited);
  // An edit that changes nothing ends here: no write, no new `UpdatedAt`, and no check that the
  // row still exists.
  if (Object.keys(changes).length === 0) return;
  const { label, dateIso } = changes;
  // Spreading `false` adds no key, so an unchanged field leaves its column out of the update. The
  // test is for `undefined`, not for truthiness, so a label that was emptied is still written.
  const isKnown = await changeObservation(id, () => ({
    ...(label !== undefined && { kvtemr_valuetext: withoutMachineLines(label) }),
    ...(dateIso !== undefined && { msemr_effectivetypedatetime: isoToSqlDateTime(dateIso) }),
    UpdatedAt: sqlNow(),
  }));
  if (!isKnown) throw new TargetGoneError('condition change');
}

/** As `insertConditionChange`, as part of the caller's transaction. */
export async function writeConditionChange(
  tx: QueuedWriter,
  { targetId, patientId, label, dateIso }: ConditionChange,
): Promise<string> {
  // Stands before the insert, so that a target that is refused here gets no history line.
  await requireTarget(tx, targetId);
  const id = generateId();
  // The user id is looked up while the fields are put together: without a signed-in user this
  // throws before `insertRow` is called.
  await insertRow(tx, 'msemr_observation', id, {
    msemr_code_id: CONDITION_CHANGE_CODE_ID,
    kvt_category_id: MANUAL_CONDITION_CHANGE_CATEGORY_ID,
    kvt_target_id: targetId,
    msemr_subjecttypepatient_id: patientId,
    kvt_performer_id: requireLoggedInUserId(),
    kvtemr_valuetext: withoutMachineLines(label),
    msemr_effectivetypedatetime: isoToSqlDateTime(dateIso),
    msemr_status: 'final',
  });
  return id;
}
