// The three parts into which a care plan is divided by the phases of its targets.
import {
  ACHIEVEMENT_STATUS_GENERALIZING_ID,
  ACHIEVEMENT_STATUS_SUSTAINING_ID,
} from '../../config/clinicalIds';
import { sqlLowerIn } from '../../shared/text/sqlText';
import { LATEST_ACHIEVEMENT_STATUS_COLUMN, LATEST_LIFECYCLE_STATUS_SQL } from '../clinicalSql';

export type CarePlanTimeFrame = 'inProgress' | 'future' | 'past';

const STATUS = LATEST_LIFECYCLE_STATUS_SQL;
const ACHIEVEMENT = `NULLIF(${LATEST_ACHIEVEMENT_STATUS_COLUMN}, '')`;
/** Maintenance and generalization: mastered, but still worked on. */
const IS_STILL_TAUGHT = sqlLowerIn(ACHIEVEMENT, [
  ACHIEVEMENT_STATUS_SUSTAINING_ID,
  ACHIEVEMENT_STATUS_GENERALIZING_ID,
]);

const CONDITIONS: Readonly<Record<CarePlanTimeFrame, string>> = {
  inProgress: `${STATUS} IN ('Accepted', 'Active') OR (${STATUS} = 'Completed' AND ${IS_STILL_TAUGHT})`,
  future: `${STATUS} IN ('Proposed', 'Planned', 'OnHold', 'EnteredInError', 'Rejected')
    OR (${STATUS} = 'Completed' AND ${ACHIEVEMENT} IS NULL)`,
  past: `(${STATUS} = 'Completed' AND ${ACHIEVEMENT} IS NOT NULL AND NOT ${IS_STILL_TAUGHT})
    OR ${STATUS} = 'Cancelled'`,
};

const HAS_NO_TARGET = `NOT EXISTS (SELECT 1 FROM msemr_careplangoal any_link
  JOIN msemr_goal any_target ON any_target.id = any_link.kvtemr_goal_id
  WHERE any_link.msemr_careplan_id = cp.id)`;

/**
 * Tests a target `g` with its newest activity `gla_latest`. The form "carePlan" also tests its plan `cp`: one that has no
 * target yet belongs to the future.
 */
export function carePlanBucketSql(
  timeFrame: CarePlanTimeFrame,
  activeOnly: boolean,
  form: 'carePlan' | 'target',
): string {
  const condition = timeFrame === 'inProgress' && activeOnly ? `${STATUS} = 'Active'` : CONDITIONS[timeFrame];
  const ofTarget = `(g.id IS NOT NULL AND (${condition}))`;
  return timeFrame === 'future' && form === 'carePlan' ? `(${ofTarget} OR ${HAS_NO_TARGET})` : ofTarget;
}
