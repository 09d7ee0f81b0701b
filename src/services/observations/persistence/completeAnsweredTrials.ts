// Two devices may each have answered a part of the same trial of a task analysis: neither has seen it complete. It becomes
// so where all answers meet, or it would be shown as completed and never count.
import { IN_ID_LIST, idList } from '../../../database/base/idList';
import { databaseService } from '../../../database/databaseService';
import { hasComponentStatusSql } from '../../../queries/observations/taskAnalysisTrials';
import { inTransaction, updateFields } from '../../../queries/queuedWrites';
import { loadFromBundledDb } from '../loading/loadFromBundledDb';
import { loadTaskAnalysisTrials } from '../summaries/loadTaskAnalysisTrials';
import { isTarget } from '../TargetListItem';
import { componentStatusCode } from './taskAnalysisWrites';

export async function completeAnsweredTrials(sessionId: string, targetIds: readonly string[]): Promise<void> {
  const open = await databaseService.executeSql<{ id: string; targetId: string }>(
    `SELECT DISTINCT c.id, o.kvt_target_id AS targetId FROM msemr_observation o
     JOIN msemr_observationcomponent c ON c.msemr_observation_id = o.id
     JOIN kvt_goaltargetobservation answer ON answer.kvt_observationcomponent_id = c.id
     WHERE o.kvt_encounterservice_id = ? AND o.kvt_target_id ${IN_ID_LIST} AND ${hasComponentStatusSql('c', ['InProgress'])}`,
    [sessionId, idList(targetIds)],
  );
  if (open.length === 0) return;
  const openIds = new Set(open.map(({ id }) => id));
  // Which steps a trial asks for follows from the session.
  const { items } = await loadFromBundledDb(sessionId);
  for (const target of items.filter(isTarget)) {
    if (!open.some(({ targetId }) => targetId === target.id)) continue;
    const { trials } = await loadTaskAnalysisTrials(sessionId, target);
    const answered = trials.filter(({ id, status }) => status === 'completed' && openIds.has(id));
    const statuscode = componentStatusCode('completed');
    await inTransaction(async (tx) => {
      for (const { id } of answered) await updateFields(tx, 'msemr_observationcomponent', id, { statuscode });
    });
  }
}
