// The changes of a target's phase and of its taught steps, which mark where its data begin to count anew.

import { LIFECYCLE_STATUS_OPTIONS } from '../../../config/optionSets';
import { IN_ID_LIST, idInAnyCase } from '../../../database/base/idList';
import { databaseService } from '../../../database/databaseService';
import { isActiveRecordSql } from '../../../queries/clinicalSql';
import { optionLabel } from '../../../shared/text/optionLabels';
import { parseUtcMs, sqlUtcDateTimeExpr } from '../../../shared/time/dates';

export interface LifecycleActivity {
  readonly id: string;
  /** Milliseconds; null when no date can be read. */
  readonly time: number | null;
  /** The lifecycle status as its label. */
  readonly status: string;
  readonly achievementStatusId: string | null;
  /** The rule of an automatic change. */
  readonly ruleId: string | null;
  /** Only of a change of steps. */
  readonly stepsTaught: number | null;
}

interface ActivityRow extends Omit<LifecycleActivity, 'time' | 'status'> {
  readonly changedOn: string | null;
  readonly status: string | number | null;
}

/** Newest first. */
export async function readLifecycleActivities(targetId: string): Promise<LifecycleActivity[]> {
  const rows = await databaseService.executeSql<ActivityRow>(
    `SELECT gla.id, ${sqlUtcDateTimeExpr('COALESCE(gla.kvt_changedon, gla.CreatedAt)')} AS changedOn,
       gla.kvt_lifecyclestatus AS status, gla.kvt_achievementstatus_id AS achievementStatusId,
       gla.kvt_phasechangecriteria_id AS ruleId, gla.kvt_stepstaught AS stepsTaught
     FROM kvt_goallifecycleactivity gla
     WHERE gla.kvt_goal_id ${IN_ID_LIST} AND ${isActiveRecordSql('gla')}
     ORDER BY changedOn DESC, gla.CreatedAt DESC, gla.id DESC`,
    [idInAnyCase(targetId)],
  );
  return rows.map(({ changedOn, status, ...activity }) => ({
    ...activity,
    time: parseUtcMs(changedOn) || null,
    status: optionLabel(status, LIFECYCLE_STATUS_OPTIONS) || 'Planned',
  }));
}

/** Newest first, without the changes of steps: each repeats the phase that its device knew. */
export const readPhaseChanges = (targetId: string): Promise<LifecycleActivity[]> =>
  readLifecycleActivities(targetId).then((activities) =>
    activities.filter(({ stepsTaught }) => stepsTaught === null),
  );

/**
 * The phase in which the target is: that of its newest change. Its own row only tells it while there is none, for
 * of two devices that change it at once the one that is synced first keeps the row. Null for an unknown target.
 */
export async function readPhaseInForce(
  targetId: string,
): Promise<Pick<LifecycleActivity, 'status' | 'achievementStatusId'> | null> {
  const [newest] = await readPhaseChanges(targetId);
  const [target] = await databaseService.executeSql<Pick<ActivityRow, 'status' | 'achievementStatusId'>>(
    `SELECT kvtemr_lifecyclestatus AS status, kvtemr_achievementstatus_id AS achievementStatusId
     FROM msemr_goal WHERE id ${IN_ID_LIST}`,
    [idInAnyCase(targetId)],
  );
  if (!target) return null;
  const { status, achievementStatusId } = newest ?? target;
  return { status: optionLabel(status, LIFECYCLE_STATUS_OPTIONS) ?? '', achievementStatusId };
}
