// The session that the target is recorded in. A session that starts or ends elsewhere switches the screen between live
// entry and its summary, and nobody corrects the data of one that was given to a colleague.
import { useEffect, useState } from 'react';
import { useEventCallback } from '../../../components/hooks/useEventCallback';
import { isTargetCommentsInNarrativeEnabled } from '../../../ground/flags/combinedFlags';
import type { DataCollectionParams } from '../../../routes/routes';
import { getTemplateType } from '../../../services/notes/template/noteTemplateType';
import { isTarget } from '../../../services/observations/TargetListItem';
import { isCollectableAndConfigured } from '../../../services/observations/targetRules';
import { isSessionOwner, resolveDisplayStatus } from '../../../services/sessions/status/sessionStatusRules';
import type { SessionStatus } from '../../../shared/sessions/sessionStatusTypes';
import { useAuthStore } from '../../../stores/auth/useAuthStore';
import { useDataCollectionStore } from '../../../stores/observations/useDataCollectionStore';
import type { Session } from '../../../stores/sessions/SessionsState';
import { useSessionsStore } from '../../../stores/sessions/useSessionsStore';

export interface CollectedSession {
  /** Null while the sessions store doesn't hold it. */
  readonly session: Session | null;
  readonly displayStatus: SessionStatus | null;
  /** Comments can be taken into the text of the session's note. */
  readonly canIncludeInNarrative: boolean;
}

export interface FollowedParams {
  readonly readOnly: boolean;
  readonly sessionStatus: SessionStatus;
  readonly isSessionOwner: boolean;
}

export function useCollectedSession(
  route: DataCollectionParams,
  follow: (params: FollowedParams) => void,
): CollectedSession {
  const { encounterAssignmentId } = route;
  const session = useSessionsStore((state) => state.getSessionById(encounterAssignmentId));
  const userId = useAuthStore((state) => state.userId);
  const displayStatus = session && resolveDisplayStatus(session);
  const isOwner = session !== null && isSessionOwner(session, userId);

  const followStatus = useEventCallback(() => {
    if (!session || !displayStatus) return;
    const row = useDataCollectionStore
      .getState()
      .listItems.filter(isTarget)
      .find(({ id }) => id === route.targetId);
    follow({
      readOnly: !isCollectableAndConfigured(session.status === 'in-progress', row?.isConfigured),
      sessionStatus: displayStatus,
      isSessionOwner: isOwner,
    });
  });
  const isOtherOwner = route.isSessionOwner !== undefined && route.isSessionOwner !== isOwner;
  const hasChanged = displayStatus !== null && (displayStatus !== route.sessionStatus || isOtherOwner);
  useEffect(() => {
    if (hasChanged) followStatus();
  }, [hasChanged, followStatus]);

  const fetched = useFetchedSession(encounterAssignmentId, session !== null);
  return { session, displayStatus, canIncludeInNarrative: takesComments(session ?? fetched) };
}

/** Only the narrative switch needs a session that the store doesn't hold. */
function useFetchedSession(encounterAssignmentId: string, isKnown: boolean): Session | null {
  const [fetched, setFetched] = useState<Session | null>(null);
  const isNeeded = !isKnown && isTargetCommentsInNarrativeEnabled();
  useEffect(() => {
    if (!isNeeded) return undefined;
    let isWanted = true;
    void useSessionsStore
      .getState()
      .fetchSessionById(encounterAssignmentId)
      .then((session) => {
        if (isWanted) setFetched(session);
      });
    return () => {
      isWanted = false;
    };
  }, [isNeeded, encounterAssignmentId]);
  return fetched;
}

function takesComments(session: Session | null): boolean {
  if (!session || !isTargetCommentsInNarrativeEnabled()) return false;
  try {
    return getTemplateType(session.class, session.serviceType) === 'directTreatment';
  } catch {
    // A service type that this version doesn't know.
    return false;
  }
}
