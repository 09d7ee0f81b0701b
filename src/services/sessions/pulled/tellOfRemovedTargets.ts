// With a target that a colleague removes, what was recorded on it disappears from the session's lists. Whoever recorded it here
// hears of it: the colleague may not have known.
import { IN_ID_LIST, idList } from '../../../database/base/idList';
import { databaseService } from '../../../database/databaseService';
import { isSubmittedSessionSql } from '../../../database/repairs/observationRepairs';
import { signedInUserId } from '../../../queries/signedInUser';
import { markDroppedClinicalData } from '../../sync/status/droppedClinicalData';

/** To be called while the targets are still there. */
export async function tellOfRemovedTargets(targetIds: readonly string[]): Promise<void> {
  const recorded = await databaseService.executeSql(
    `SELECT 1 FROM msemr_goal g JOIN msemr_observation o ON o.kvt_target_id = g.id
     JOIN kvt_encounterassignment ea ON ea.id = o.kvt_encounterservice_id
     WHERE g.id ${IN_ID_LIST} AND lower(o.kvt_performer_id) = lower(?) AND NOT COALESCE(${isSubmittedSessionSql('ea')}, 0)
     LIMIT 1`,
    [idList(targetIds), signedInUserId() ?? ''],
  );
  if (recorded.length > 0) await markDroppedClinicalData(false);
}
