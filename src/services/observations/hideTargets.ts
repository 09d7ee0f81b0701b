// Takes the targets off a session's list that the session does not take data on, and counts why.
import { pruneEmptyGroupHeaders } from './buildListItems';
import type { SessionTargets } from './loading/loadFromBundledDb';
import { type TargetHiddenReason, type TargetInclusion, targetHiddenReason } from './TargetInclusion';
import { isTarget, type SessionListItem, type TargetListItem } from './TargetListItem';

export function hideTargets(
  items: readonly SessionListItem[],
  { careTeamPassedIds, careTeamReadFailed }: SessionTargets,
  isSubmittedSession: boolean,
  /** What is being timed has data as soon as its stopwatch stops. */
  timedIds: ReadonlySet<string> = new Set(),
): { listItems: SessionListItem[]; targetInclusion: TargetInclusion } {
  const hidden: Record<TargetHiddenReason, number> = {
    status: 0,
    unassigned: 0,
    unconfigured: 0,
    'no-data': 0,
    'created-after': 0,
  };
  let shown = 0;
  const listed = items.filter((item) => {
    if (!isTarget(item)) return true;
    const reason = targetHiddenReason({
      status: item.status,
      achievementStatusId: item.achievementStatusId,
      isConfigured: item.isConfigured,
      createdAfterSession: item.createdAfterSession,
      isAssignedToProvider: careTeamPassedIds?.has(item.id) ?? true,
      hasDataCollected: hasDataCollected(item) || (!isSubmittedSession && timedIds.has(item.id)),
      isSubmittedSession,
    });
    if (reason) hidden[reason] += 1;
    else shown += 1;
    return reason === null;
  });
  const unfiltered = careTeamReadFailed ? 'read-failed' : 'no-provider';
  return {
    listItems: pruneEmptyGroupHeaders(listed),
    targetInclusion: {
      loaded: items.filter(isTarget).length,
      shown,
      hiddenByStatus: hidden.status,
      hiddenByAssignment: hidden.unassigned,
      hiddenByUnconfigured: hidden.unconfigured,
      hiddenByNoData: hidden['no-data'],
      hiddenByCreatedAfter: hidden['created-after'],
      assignmentFilter: careTeamPassedIds ? 'applied' : unfiltered,
    },
  };
}

/** Also what stands in a summary alone, as the values of a paper sheet do. */
function hasDataCollected(target: TargetListItem): boolean {
  if (target.hasObservations) return true;
  return target.type === 'behavior'
    ? target.confirmedZero === true
    : target.hasComponentData === true || target.hasExplicitZero === true;
}
