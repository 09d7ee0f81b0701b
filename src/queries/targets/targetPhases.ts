// Changes of a target's phase. Each is a lifecycle activity of its own; the newest one tells the phase.
import { RAW_LIFECYCLE_STATUS } from '../../config/clinicalIds';
import { generateId } from '../../ground/ids/ids';
import { TARGET_ACHIEVEMENT_STATUS_SQL, TARGET_LIFECYCLE_STATUS_SQL } from '../clinicalSql';
import { changeAndSend, insertMissingRow, insertRow, type QueuedWriter, updateRow } from '../queuedWrites';
import { requireLoggedInUserId } from '../signedInUser';
import { TargetGoneError } from './requireTarget';
import { timeAfterNewestChange } from './timeAfterNewestChange';

const ACTIVITY = 'kvt_goallifecycleactivity';

/** Recorded also for a target that is in that phase: what was recorded before counts no more. */
export function changeTargetPhase(
  targetId: string,
  lifecycleStatus: string,
  achievementStatusId: string | null = null,
): Promise<void> {
  return changeAndSend((tx) => writePhase(tx, targetId, { lifecycleStatus, achievementStatusId }));
}

/** For a choice among the phases: choosing the one in which the target is by now changes nothing. */
export function moveTargetToPhase(targetId: string, phase: ChosenPhase): Promise<void> {
  return changeAndSend((tx) => writeMoveToPhase(tx, targetId, phase));
}

/** As `moveTargetToPhase`, as part of the caller's transaction. */
export async function writeMoveToPhase(
  tx: QueuedWriter,
  targetId: string,
  phase: ChosenPhase,
): Promise<void> {
  const [inForce] = await tx.executeSql<ChosenPhase>(
    `SELECT ${TARGET_LIFECYCLE_STATUS_SQL} AS lifecycleStatus, ${TARGET_ACHIEVEMENT_STATUS_SQL} AS achievementStatusId
     FROM msemr_goal g WHERE g.id = ?`,
    [targetId],
  );
  if (!inForce) throw new TargetGoneError();
  if (keyOf(inForce) !== keyOf(phase)) await writePhase(tx, targetId, phase);
}

export interface ChosenPhase {
  readonly lifecycleStatus: string;
  readonly achievementStatusId: string | null;
}

const storedStatus = ({ lifecycleStatus }: ChosenPhase): string =>
  lifecycleStatus === 'Baseline' ? RAW_LIFECYCLE_STATUS.Accepted : lifecycleStatus;

const keyOf = (phase: ChosenPhase): string =>
  `${storedStatus(phase)} ${phase.achievementStatusId ?? ''}`.toLowerCase();

/** As `changeTargetPhase`, as part of the caller's transaction. */
export async function writePhase(tx: QueuedWriter, targetId: string, phase: ChosenPhase): Promise<void> {
  const changedById = requireLoggedInUserId();
  const fields = {
    kvtemr_lifecyclestatus: storedStatus(phase),
    kvtemr_achievementstatus_id: phase.achievementStatusId,
  };
  if (!(await updateRow(tx, 'msemr_goal', targetId, fields))) throw new TargetGoneError();
  await insertRow(tx, ACTIVITY, generateId(), {
    kvt_goal_id: targetId,
    kvt_lifecyclestatus: storedStatus(phase),
    kvt_achievementstatus_id: phase.achievementStatusId,
    kvt_changedon: await timeAfterNewestChange(tx, ACTIVITY, targetId),
    kvt_changedby_id: changedById,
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
  await insertMissingRow(db, ACTIVITY, id, {
    kvt_goal_id: targetId,
    kvt_lifecyclestatus: RAW_LIFECYCLE_STATUS.Proposed,
    kvt_changedon: changedOn,
    kvt_changedby_id: changedById,
  });
  return id;
}
