// What a technician captured as a new behaviour turns out to be one that the care plan has. Its ABC objective moves there
// itself: the server changes no observation of a submitted session, and those must stay in reach.
import { RAW_LIFECYCLE_STATUS } from '../../config/clinicalIds';
import { isSubmittedSessionSql } from '../../database/repairs/observationRepairs';
import { TARGET_LIFECYCLE_STATUS_SQL } from '../../queries/clinicalSql';
import { changeAndSend, type QueuedWriter, updateRow } from '../../queries/queuedWrites';
import { requireBehavior } from '../../queries/targets/requireTarget';
import { writePhase } from '../../queries/targets/targetPhases';
import { findAbcObjective } from './abcObjectives';
import { isAbcReviewPending } from './abcReviewItems';
import { isAbcObservationSql } from './abcRows';

const CANCELLED = { lifecycleStatus: RAW_LIFECYCLE_STATUS.Cancelled, achievementStatusId: null };
const ACTIVE = { lifecycleStatus: RAW_LIFECYCLE_STATUS.Active, achievementStatusId: null };

/**
 * The behaviour's own ABC objective takes over the observations that can still change; without one, this one becomes it.
 * Whole or not at all, and with the same result when it was decided before, as by a colleague who was asked too. Rejects with
 * `TargetGoneError` when the behaviour was removed: nobody would find the observations there.
 */
export function resolveCapturedObjective(capturedGoalId: string, behaviorId: string): Promise<void> {
  return changeAndSend(async (tx) => {
    await requireBehavior(tx, behaviorId);
    const own = await findAbcObjective(behaviorId, tx, capturedGoalId);
    const links = await tx.executeSql<{ id: string }>(
      'SELECT id FROM msemr_careplangoal WHERE kvtemr_goal_id = ?',
      [capturedGoalId],
    );
    const now = new Date().toISOString();
    for (const { id } of links) {
      await updateRow(tx, 'msemr_careplangoal', id, { msemr_careplan_id: behaviorId }, now);
    }
    if (own) await joinObjective(tx, capturedGoalId, own);
    else await activateWhenPending(tx, capturedGoalId);
  });
}

/**
 * ABC data are taken on the behaviour from now on. Observations may come in on an objective that was resolved before, as from a
 * device that was offline: they join those on which data are taken already.
 */
export function addAbcObjective(goalId: string, behaviorId: string): Promise<void> {
  return changeAndSend(async (tx) => {
    const other = await findAbcObjective(behaviorId, tx, goalId);
    if (other && (await isActive(tx, other))) await joinObjective(tx, goalId, other);
    else await activateWhenPending(tx, goalId);
  });
}

async function joinObjective(tx: QueuedWriter, goalId: string, otherId: string): Promise<void> {
  await moveAbcObservations(goalId, otherId, tx);
  await writePhase(tx, goalId, CANCELLED);
  await activateWhenPending(tx, otherId);
}

async function isActive(tx: QueuedWriter, goalId: string): Promise<boolean> {
  const active = await tx.executeSql(
    `SELECT 1 FROM msemr_goal g WHERE g.id = ? AND ${TARGET_LIFECYCLE_STATUS_SQL} = '${ACTIVE.lifecycleStatus}'`,
    [goalId],
  );
  return active.length > 0;
}

/** Nobody had decided yet whether ABC data are to be taken. */
export const activatePending = (goalId: string): Promise<void> =>
  changeAndSend((tx) => activateWhenPending(tx, goalId));

async function activateWhenPending(tx: QueuedWriter, goalId: string): Promise<void> {
  if (await isAbcReviewPending(goalId, tx)) await writePhase(tx, goalId, ACTIVE);
}

/** Those of submitted sessions stay. Gives how many went. */
export async function moveAbcObservations(
  fromGoalId: string,
  toGoalId: string,
  tx?: QueuedWriter,
): Promise<number> {
  if (!tx) return changeAndSend((writer) => moveAbcObservations(fromGoalId, toGoalId, writer));
  const rows = await tx.executeSql<{ id: string }>(
    `SELECT o.id FROM msemr_observation o LEFT JOIN kvt_encounterassignment ea ON ea.id = o.kvt_encounterservice_id
     WHERE o.kvt_target_id = ? AND ${isAbcObservationSql('o')} AND NOT COALESCE(${isSubmittedSessionSql('ea')}, 0)
     ORDER BY o.id`,
    [fromGoalId],
  );
  const now = new Date().toISOString();
  for (const { id } of rows) {
    await updateRow(tx, 'msemr_observation', id, { kvt_target_id: toGoalId }, now);
  }
  return rows.length;
}
