// Where in the care plan a reader finds comments that he hasn't read.

import { IN_ID_LIST, idList } from '../../database/base/idList';
import { databaseService } from '../../database/databaseService';
import { type CarePlanTimeFrame, carePlanBucketSql } from '../carePlan/carePlanTimeFrame';
import { resolveCarePlanScope } from '../carePlan/carePlanTree';
import { patientLatestLifecycleJoinSql } from '../clinicalSql';
import { fetchTargetCommentMarksForPatient } from './targetComments';

export interface UnreadCommentTarget {
  readonly targetId: string;
  /**
   * Null when the target fits none of the three time frames or the query returned no row for it.
   */
  readonly timeFrame: CarePlanTimeFrame | null;
}

export interface UnreadCommentTargets {
  readonly unread: readonly UnreadCommentTarget[];
}

export async function loadUnreadCommentTargets(
  learnerId: string,
  userId: string,
  episodeOfCareId?: string | null,
): Promise<UnreadCommentTargets> {
  const scope = await resolveCarePlanScope(learnerId, episodeOfCareId);
  const { unread: ids } = await fetchTargetCommentMarksForPatient(learnerId, userId, scope);
  // Spares the second query when there is nothing to place.
  if (ids.length === 0) return { unread: [] };
  const isIn = (timeFrame: CarePlanTimeFrame) => carePlanBucketSql(timeFrame, false, 'target');
  // CASE takes the first condition that holds, so a target matching both inProgress and future
  // counts as inProgress. The parameters follow the placeholders' order: the learner for the join,
  // then the id list.
  const rows = await databaseService.executeSql<{ id: string; timeFrame: CarePlanTimeFrame | null }>(
    `SELECT g.id, CASE WHEN ${isIn('inProgress')} THEN 'inProgress' WHEN ${isIn('future')} THEN 'future'
       WHEN ${isIn('past')} THEN 'past' END AS timeFrame
     FROM msemr_goal g ${patientLatestLifecycleJoinSql()} WHERE g.id ${IN_ID_LIST}`,
    [learnerId, idList(ids)],
  );
  const timeFrames = new Map(rows.map(({ id, timeFrame }) => [id, timeFrame]));
  // Built from the ids and not from the rows, so the order is kept and an unread target without a
  // row is still reported, with a null time frame.
  return { unread: ids.map((targetId) => ({ targetId, timeFrame: timeFrames.get(targetId) ?? null })) };
}
