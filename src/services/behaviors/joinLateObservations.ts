// A captured behaviour was matched to one that the care plan has, and its ABC observations went along, as far as the device of
// whoever decided knew them. Those that were on their way then are brought after by the device of whoever made them.
import { RAW_LIFECYCLE_STATUS } from '../../config/clinicalIds';
import type { SqlRunner } from '../../database/base/types';
import { databaseService } from '../../database/databaseService';
import { isSubmittedSessionSql } from '../../database/repairs/observationRepairs';
import { TARGET_LIFECYCLE_STATUS_SQL } from '../../queries/clinicalSql';
import { inTransaction, updateRow } from '../../queries/queuedWrites';
import { ABC_OBJECTIVE_ORDER_SQL, isAbcObjectiveSql } from './abcObjectives';
import { isAbcObservationSql } from './abcRows';

interface LateObservation {
  readonly id: string;
  /** On which ABC data of the behaviour are taken. */
  readonly goalId: string;
}

const GOAL_IN_FORCE = `(SELECT g.id FROM msemr_careplangoal other JOIN msemr_goal g ON g.id = other.kvtemr_goal_id
  WHERE other.msemr_careplan_id = link.msemr_careplan_id AND ${isAbcObjectiveSql('g')}
    AND ${TARGET_LIFECYCLE_STATUS_SQL} = '${RAW_LIFECYCLE_STATUS.Active}'
  ORDER BY ${ABC_OBJECTIVE_ORDER_SQL} LIMIT 1)`;

/** Those of submitted sessions stay: the server lets nobody change them. */
export async function joinLateObservations(performerId: string): Promise<void> {
  // A write, even of nothing, has screens read their lists again.
  if ((await findLate(databaseService, performerId)).length === 0) return;
  await inTransaction(async (tx) => {
    for (const { id, goalId } of await findLate(tx, performerId)) {
      await updateRow(tx, 'msemr_observation', id, { kvt_target_id: goalId });
    }
  });
}

/** From the few objectives to their observations, of which there are tens of thousands. */
const findLate = (db: SqlRunner, performerId: string): Promise<LateObservation[]> =>
  db.executeSql(
    `SELECT id, goalId FROM (
       SELECT o.id, ${GOAL_IN_FORCE} AS goalId
       FROM msemr_goal g CROSS JOIN msemr_careplangoal link ON link.kvtemr_goal_id = g.id
       CROSS JOIN msemr_observation o ON o.kvt_target_id = g.id
       LEFT JOIN kvt_encounterassignment ea ON ea.id = o.kvt_encounterservice_id
       WHERE ${isAbcObjectiveSql('g')} AND ${TARGET_LIFECYCLE_STATUS_SQL} = '${RAW_LIFECYCLE_STATUS.Cancelled}'
         AND ${isAbcObservationSql('o')} AND lower(o.kvt_performer_id) = lower(?)
         AND NOT COALESCE(${isSubmittedSessionSql('ea')}, 0))
     WHERE goalId IS NOT NULL ORDER BY id`,
    [performerId],
  );
