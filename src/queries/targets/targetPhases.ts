// Changes of a target's phase. Each is a lifecycle activity of its own; the newest one tells the phase.
import { RAW_LIFECYCLE_STATUS } from '../../config/clinicalIds';
import { generateId } from '../../ground/ids/ids';
import { changeAndSend, insertRow, type QueuedWriter, updateRow } from '../queuedWrites';
import { requireLoggedInUserId } from '../signedInUser';
import { timeAfterNewestChange } from './timeAfterNewestChange';

const ACTIVITY = 'kvt_goallifecycleactivity';

export async function changeTargetPhase(
  targetId: string,
  lifecycleStatus: string,
  achievementStatusId: string | null = null,
): Promise<void> {
  const changedById = requireLoggedInUserId();
  const status = lifecycleStatus === 'Baseline' ? RAW_LIFECYCLE_STATUS.Accepted : lifecycleStatus;
  return changeAndSend(async (tx) => {
    const isKnown = await updateRow(tx, 'msemr_goal', targetId, {
      kvtemr_lifecyclestatus: status,
      kvtemr_achievementstatus_id: achievementStatusId,
    });
    if (!isKnown) throw new Error(`changeTargetPhase: no msemr_goal ${targetId}`);
    await insertRow(tx, ACTIVITY, generateId(), {
      kvt_goal_id: targetId,
      kvt_lifecyclestatus: status,
      kvt_achievementstatus_id: achievementStatusId,
      kvt_changedon: await timeAfterNewestChange(tx, ACTIVITY, targetId),
      kvt_changedby_id: changedById,
    });
  });
}

/** Does nothing when the activity is there already. */
export async function insertProposedLifecycleActivity(
  db: QueuedWriter,
  targetId: string,
  changedOn: string,
  changedById: string,
  id: string = generateId(),
): Promise<string> {
  const [known] = await db.executeSql(`SELECT 1 FROM ${ACTIVITY} WHERE id = ?`, [id]);
  if (known) return id;
  await insertRow(db, ACTIVITY, id, {
    kvt_goal_id: targetId,
    kvt_lifecyclestatus: RAW_LIFECYCLE_STATUS.Proposed,
    kvt_changedon: changedOn,
    kvt_changedby_id: changedById,
  });
  return id;
}
