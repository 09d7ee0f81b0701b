// The targets of a session whose observation periods end by themselves.
import { isTarget, type TargetListItem } from '../../../../services/observations/TargetListItem';
import { measureOf } from '../../../../shared/measures/MEASURES';
import { useDataCollectionStore } from '../../../../stores/observations/useDataCollectionStore';
import { useSessionsStore } from '../../../../stores/sessions/useSessionsStore';

/**
 * None while the list belongs to another session, and none once the session was ended, as on another device: a period that
 * was left running there must not add to what was perhaps submitted.
 */
export function listedRateTargets(sessionId: string): TargetListItem[] {
  if (useSessionsStore.getState().getSessionById(sessionId)?.status !== 'in-progress') return [];
  const { encounterAssignmentId, listItems } = useDataCollectionStore.getState();
  if (encounterAssignmentId !== null && encounterAssignmentId !== sessionId) return [];
  return listItems.filter(isTarget).filter((target) => measureOf(target).entry === 'period');
}
