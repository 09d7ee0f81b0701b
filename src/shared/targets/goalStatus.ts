// The phase of a treatment target or behaviour objective: derived from the stored lifecycle and
// achievement statuses, and changed by fixed rules. How a phase looks is in goalStatusDisplay.

import {
  ACHIEVEMENT_STATUS_ACHIEVED_ID,
  ACHIEVEMENT_STATUS_GENERALIZING_ID,
  ACHIEVEMENT_STATUS_SUSTAINING_ID,
  ACTIVE_DTT_OBSERVATION_CATEGORY_ID,
  BASELINE_DTT_OBSERVATION_CATEGORY_ID,
  FUTURE_DTT_OBSERVATION_CATEGORY_ID,
  MAINTENANCE_DTT_OBSERVATION_CATEGORY_ID,
  RAW_LIFECYCLE_STATUS,
} from '../../config/clinicalIds';
import { idsEqual } from '../ids/idsEqual';

/** The statuses that a user can choose. */
export type ChosenGoalStatus =
  | 'future'
  | 'baseline'
  | 'in-progress'
  | 'on-hold'
  | 'mastered'
  | 'maintenance'
  | 'generalization'
  | 'deactivated';

/** "future-unconfigured" is only ever derived: the configuration is incomplete, or no phase is stored. */
export type GoalStatus = ChosenGoalStatus | 'future-unconfigured';

export interface GoalStatusOption {
  label: string;
  value: ChosenGoalStatus;
  /** The raw lifecycle status to store. */
  dbValue: string;
  achievementStatusId: string | null;
}

export type GoalStatusGroup = 'inProgress' | 'future' | 'past';

type Text = string | null | undefined;

export const GOAL_STATUS_OPTIONS: readonly GoalStatusOption[] = [
  option('Future', 'future', RAW_LIFECYCLE_STATUS.Proposed),
  option('Baseline', 'baseline', RAW_LIFECYCLE_STATUS.Accepted),
  option('Active', 'in-progress', RAW_LIFECYCLE_STATUS.Active),
  option('On hold', 'on-hold', RAW_LIFECYCLE_STATUS.OnHold),
  option('Mastered', 'mastered', RAW_LIFECYCLE_STATUS.Completed, ACHIEVEMENT_STATUS_ACHIEVED_ID),
  option('Maintenance', 'maintenance', RAW_LIFECYCLE_STATUS.Completed, ACHIEVEMENT_STATUS_SUSTAINING_ID),
  option(
    'Generalization',
    'generalization',
    RAW_LIFECYCLE_STATUS.Completed,
    ACHIEVEMENT_STATUS_GENERALIZING_ID,
  ),
  option('Deactivated', 'deactivated', RAW_LIFECYCLE_STATUS.Cancelled),
];

/** The order of behaviour objectives. */
export const GOAL_STATUS_VALUES: readonly ChosenGoalStatus[] = GOAL_STATUS_OPTIONS.map(({ value }) => value);

/** The order of skill targets. */
export const GOAL_STATUS_MENU_ORDER: readonly ChosenGoalStatus[] = [
  'future',
  'baseline',
  'in-progress',
  'on-hold',
  'generalization',
  'mastered',
  'maintenance',
  'deactivated',
];

/** The phase of a completed target. */
export function goalStatusFromAchievement(achievementStatusId: Text): GoalStatus {
  if (!achievementStatusId) return 'future-unconfigured';
  if (idsEqual(achievementStatusId, ACHIEVEMENT_STATUS_SUSTAINING_ID)) return 'maintenance';
  return idsEqual(achievementStatusId, ACHIEVEMENT_STATUS_GENERALIZING_ID) ? 'generalization' : 'mastered';
}

/** The phase of a stored pair. A text that is no raw status, a `GoalStatus` among them, comes back as it is. */
export function goalStatusFromLifecycle(
  rawStatus: Text,
  achievementStatusId?: Text,
  isConfigured?: boolean,
): GoalStatus | (string & {}) {
  switch (rawStatus) {
    case RAW_LIFECYCLE_STATUS.Accepted:
      return 'baseline';
    case RAW_LIFECYCLE_STATUS.Active:
      return 'in-progress';
    case RAW_LIFECYCLE_STATUS.OnHold:
      return 'on-hold';
    case RAW_LIFECYCLE_STATUS.Cancelled:
      return 'deactivated';
    case RAW_LIFECYCLE_STATUS.Completed:
      return goalStatusFromAchievement(achievementStatusId);
    case RAW_LIFECYCLE_STATUS.Proposed:
      return isConfigured === false ? 'future-unconfigured' : 'future';
    case RAW_LIFECYCLE_STATUS.Planned:
    case RAW_LIFECYCLE_STATUS.EnteredInError:
    case RAW_LIFECYCLE_STATUS.Rejected:
      return 'future-unconfigured';
    default:
      return rawStatus ?? '';
  }
}

/** As `goalStatusFromLifecycle`, but an incomplete configuration outweighs any stored phase. */
export function effectiveGoalStatus(
  rawStatus: Text,
  achievementStatusId?: Text,
  isConfigured?: boolean,
): GoalStatus | (string & {}) {
  return isConfigured === false
    ? 'future-unconfigured'
    : goalStatusFromLifecycle(rawStatus, achievementStatusId, isConfigured);
}

/** Under which heading a goal lists its target. */
export function goalStatusGroup(status: Text): GoalStatusGroup {
  switch (status) {
    case 'in-progress':
    case 'active':
    case 'baseline':
    case 'maintenance':
    case 'generalization':
      return 'inProgress';
    case 'future':
    case 'future-unconfigured':
    case 'proposed':
    case 'on-hold':
      return 'future';
    default:
      return 'past';
  }
}

/**
 * Whether a target may move from its current phase to the candidate. It needs data before it is taught
 * or mastered, and does not go back to an earlier phase once it has data from being taught.
 */
export function isGoalStatusTransitionAllowed(
  candidate: string,
  current: Text,
  hasData: boolean,
  hasActiveData: boolean,
): boolean {
  return reachableStatuses(current, hasData, hasActiveData).some((status) => status === candidate);
}

function reachableStatuses(
  current: Text,
  hasData: boolean,
  hasActiveData: boolean,
): readonly ChosenGoalStatus[] {
  switch (current) {
    case 'future':
      return hasData ? ['future', 'baseline', 'in-progress'] : ['future', 'baseline'];
    case 'baseline':
      return hasData ? ['future', 'baseline', 'in-progress', 'mastered'] : ['future', 'baseline'];
    case 'in-progress': {
      const later = [
        'on-hold',
        'maintenance',
        'in-progress',
        'mastered',
        'generalization',
        'deactivated',
      ] as const;
      return hasActiveData ? later : ['future', 'baseline', ...later];
    }
    case 'on-hold':
      return ['on-hold', 'maintenance', 'in-progress', 'mastered', 'deactivated'];
    case 'maintenance':
    case 'mastered':
      return ['in-progress', 'mastered', 'maintenance', 'generalization'];
    case 'deactivated':
      return ['deactivated', 'in-progress', 'mastered', 'maintenance'];
    case 'generalization':
      return ['in-progress', 'maintenance', 'mastered'];
    default:
      return [];
  }
}

/** The observation category of a new data point of a target in this phase; null for none. */
export function dttObservationCategoryForStatus(status: Text): string | null {
  switch (status) {
    case 'future':
    case 'future-unconfigured':
      return FUTURE_DTT_OBSERVATION_CATEGORY_ID;
    case 'baseline':
      return BASELINE_DTT_OBSERVATION_CATEGORY_ID;
    case 'active':
    case 'in-progress':
      return ACTIVE_DTT_OBSERVATION_CATEGORY_ID;
    case 'maintenance':
      return MAINTENANCE_DTT_OBSERVATION_CATEGORY_ID;
    case 'generalization':
    case 'generalizing':
      // The server uses one id for this category and for the achievement status.
      return ACHIEVEMENT_STATUS_GENERALIZING_ID;
    default:
      return null;
  }
}

function option(
  label: string,
  value: ChosenGoalStatus,
  dbValue: string,
  achievementStatusId: string | null = null,
): GoalStatusOption {
  return { label, value, dbValue, achievementStatusId };
}
