// Rules also move a target on a device that doesn't know yet which phase somebody has chosen meanwhile. Being the newer
// change, that one would undo the choice. It only counts for the phase from which its rule leads: where another one had been
// chosen before, the choice stays in force, as it would have on one device, and the automatic change stands before it in the
// history. Whoever chose it may also write that.
import { IN_ID_LIST, idInAnyCase } from '../../../database/base/idList';
import { databaseService } from '../../../database/databaseService';
import { logger } from '../../../ground/logger/logger';
import { changeAndSend, updateRow } from '../../../queries/queuedWrites';
import { signedInUserId } from '../../../queries/signedInUser';
import { goalStatusFromLifecycle } from '../../../shared/targets/goalStatus';
import { sqlUtcDateTimeExpr, toSqlUtcDateTime } from '../../../shared/time/dates';
import { type LifecycleActivity, readPhaseChanges, WATCHED_MS } from './lifecycleActivities';
import { loadPhaseRule } from './phaseRuleStorage';

const ACTIVITY = 'kvt_goallifecycleactivity';

const log = logger.child('restoreChosenPhases');
/** The server may refuse the change; asking again after each sync would never end. */
const triedActivityIds = new Set<string>();

export async function restoreChosenPhases(): Promise<void> {
  const userId = signedInUserId();
  if (!userId) return;
  const own = await databaseService.executeSql<{ id: string; targetId: string }>(
    `SELECT own.id, g.id AS targetId FROM ${ACTIVITY} own JOIN msemr_goal g ON g.id = own.kvt_goal_id
     WHERE own.kvt_changedby_id ${IN_ID_LIST} AND ${sqlUtcDateTimeExpr('own.kvt_changedon')} > ?`,
    [idInAnyCase(userId), toSqlUtcDateTime(new Date(Date.now() - WATCHED_MS))],
  );
  for (const { id, targetId } of own) await restoreChoice(id, targetId);
}

async function restoreChoice(choiceId: string, targetId: string): Promise<void> {
  const changes = await readPhaseChanges(targetId);
  const place = changes.findIndex(({ ruleId }) => !ruleId);
  const choice = changes[place];
  const automatic = changes.slice(0, place);
  const first = automatic.at(-1);
  if (choice?.id !== choiceId || !choice.time || !first || triedActivityIds.has(first.id)) return;
  for (const { ruleId } of automatic) {
    const rule = ruleId && (await loadPhaseRule(ruleId));
    // A rule of the chosen phase may also have followed one that had led to the same phase.
    if (!rule || rule.phase === phaseOf(choice)) return;
  }
  triedActivityIds.add(first.id);
  log.info('a phase that was chosen stays in force', { targetId });
  const { time, status, achievementStatusId } = choice;
  await changeAndSend(async (tx) => {
    for (const [index, { id }] of automatic.entries()) {
      const changedOn = toSqlUtcDateTime(new Date(time - (index + 1) * 1000));
      await updateRow(tx, ACTIVITY, id, { kvt_changedon: changedOn });
    }
    await updateRow(tx, 'msemr_goal', targetId, {
      kvtemr_lifecyclestatus: status,
      kvtemr_achievementstatus_id: achievementStatusId,
    });
  });
}

const phaseOf = ({ status, achievementStatusId }: LifecycleActivity): string =>
  goalStatusFromLifecycle(status, achievementStatusId?.toLowerCase());
