/*
 * Reads a target's lifecycle and achievement status together with its configuration in one query,
 * and leaves it to `behaviorTargetStatus` or `skillTargetStatus` to derive the phase from that
 * row.
 */
import { databaseService } from '../../database/databaseService';
import type { GoalStatus } from '../../shared/targets/goalStatus';
import {
  BEHAVIOR_CONFIG_SQL,
  TARGET_ACHIEVEMENT_STATUS_SQL,
  TARGET_CONFIG_SQL,
  TARGET_LIFECYCLE_STATUS_SQL,
} from '../clinicalSql';
import {
  type BehaviorConfigColumns,
  behaviorTargetStatus,
  type LifecycleColumns,
  skillTargetStatus,
  type TargetConfigColumns,
} from './targetStatus';

/**
 * The `& {}` stops the union from collapsing into plain `string`, so editors still suggest the
 * known statuses.
 */
type Status = GoalStatus | (string & {});

/** The phase of a target, or of a behaviour objective, as the care plan shows it; null for an unknown one. */
export async function loadTargetStatus(targetId: string, isBehavior: boolean): Promise<Status | null> {
  const [row] = await databaseService.executeSql<
    LifecycleColumns & TargetConfigColumns & BehaviorConfigColumns
  >(
    `SELECT ${TARGET_LIFECYCLE_STATUS_SQL} AS effectiveStatus, ${TARGET_ACHIEVEMENT_STATUS_SQL} AS achievementStatusId,
       ${isBehavior ? BEHAVIOR_CONFIG_SQL.fields : TARGET_CONFIG_SQL.fields}
     FROM msemr_goal g WHERE g.id = ?`,
    [targetId],
  );
  if (!row) return null;
  // Must branch as the query does: the row holds only the configuration columns that `isBehavior`
  // picked, though its type names both sets.
  return isBehavior ? behaviorTargetStatus(row) : skillTargetStatus(row);
}
