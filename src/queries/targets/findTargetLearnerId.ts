/*
 * Traces a target to its learner through its care plan, in one query that can run on the caller's
 * own runner.
 */
import type { SqlRunner } from '../../database/base/types';
import { databaseService } from '../../database/databaseService';

/** Whose care plan holds the target; null when it stands in none. */
export async function findTargetLearnerId(
  targetId: string,
  db: SqlRunner = databaseService,
): Promise<string | null> {
  // The plan's own patient goes first; if that is empty or NULL, the patient of its episode stands
  // in. Ordering by `cpg.id` keeps the choice the same when several plans hold the target.
  const [plan] = await db.executeSql<{ learnerId: string | null }>(
    `SELECT COALESCE(NULLIF(cp.msemr_patientidentifier_id, ''), episode.msemr_patient_id) AS learnerId
     FROM msemr_careplangoal cpg JOIN msemr_careplan cp ON cp.id = cpg.msemr_careplan_id
     LEFT JOIN msemr_episodeofcare episode ON episode.id = cp.msemr_EpisodeOfCare_id
     WHERE cpg.kvtemr_goal_id = ? ORDER BY cpg.id LIMIT 1`,
    [targetId],
  );
  return plan?.learnerId ?? null;
}
