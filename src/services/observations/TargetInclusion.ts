// Which of a learner's targets a session lists, and how many it hides for which reason.
import {
  ACHIEVEMENT_STATUS_GENERALIZING_ID,
  ACHIEVEMENT_STATUS_SUSTAINING_ID,
  RAW_LIFECYCLE_STATUS,
} from '../../config/clinicalIds';
import { idsEqual } from '../../shared/ids/idsEqual';

export type TargetHiddenReason = 'unassigned' | 'unconfigured' | 'created-after' | 'status' | 'no-data';

/** The targets of one load of the list. */
export interface TargetInclusion {
  readonly loaded: number;
  readonly shown: number;
  readonly hiddenByStatus: number;
  readonly hiddenByAssignment: number;
  readonly hiddenByUnconfigured: number;
  readonly hiddenByNoData: number;
  readonly hiddenByCreatedAfter: number;
  /** Whether targets of other providers could be told: not without a provider, nor when their care teams can't be read. */
  readonly assignmentFilter: 'applied' | 'no-provider' | 'read-failed';
}

export interface TargetVisibility {
  readonly status: string | null | undefined;
  readonly achievementStatusId: string | null | undefined;
  readonly isAssignedToProvider: boolean;
  readonly hasDataCollected: boolean;
  readonly isSubmittedSession: boolean;
  /** A missing answer counts as configured. */
  readonly isConfigured: boolean | undefined;
  readonly createdAfterSession: boolean | undefined;
}

/** Data can be collected in this phase. */
export function isCollectableLifecycleStatus(
  status: string | null | undefined,
  achievementStatusId?: string | null,
): boolean {
  if (status === RAW_LIFECYCLE_STATUS.Accepted || status === RAW_LIFECYCLE_STATUS.Active) return true;
  return (
    status === RAW_LIFECYCLE_STATUS.Completed &&
    (idsEqual(achievementStatusId, ACHIEVEMENT_STATUS_SUSTAINING_ID) ||
      idsEqual(achievementStatusId, ACHIEVEMENT_STATUS_GENERALIZING_ID))
  );
}

/** Null when the target is shown. */
export function targetHiddenReason(target: TargetVisibility): TargetHiddenReason | null {
  if (target.isSubmittedSession) return target.hasDataCollected ? null : 'no-data';
  const isUnconfigured = target.isConfigured === false;
  if (target.hasDataCollected && !isUnconfigured) return null;
  if (target.createdAfterSession) return 'created-after';
  if (!isCollectableLifecycleStatus(target.status, target.achievementStatusId)) return 'status';
  if (!target.isAssignedToProvider) return 'unassigned';
  return isUnconfigured ? 'unconfigured' : null;
}

export function isTargetShownForSession(target: TargetVisibility): boolean {
  return targetHiddenReason(target) === null;
}
