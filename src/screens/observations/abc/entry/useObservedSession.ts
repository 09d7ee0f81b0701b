// The session that an observation is recorded in, as the data collection store holds it.
import { useFocusReturn } from '../../../../components/page/useFocusReturn';
import { normalizeStatusKey } from '../../../../services/observations/collectionGating';
import { resolveDisplayStatus } from '../../../../services/sessions/status/sessionStatusRules';
import { useDataCollectionStore } from '../../../../stores/observations/useDataCollectionStore';
import { useSessionsStore } from '../../../../stores/sessions/useSessionsStore';

export interface ObservedSession {
  readonly encounterServiceId: string | null;
  readonly patientId: string | null;
  readonly isLive: boolean;
}

const NO_SESSION: ObservedSession = { encounterServiceId: null, patientId: null, isLive: false };

/** Without anything while the store holds another session. */
export function useObservedSession(encounterAssignmentId: string | undefined): ObservedSession {
  const isLoaded = useDataCollectionStore(
    (state) => encounterAssignmentId !== undefined && state.encounterAssignmentId === encounterAssignmentId,
  );
  const encounterServiceId = useDataCollectionStore((state) => state.encounterServiceId);
  const patientId = useDataCollectionStore((state) => state.patientId);
  const status = useDataCollectionStore((state) => state.sessionStatus);
  // A screen on another tab may have loaded another session since: nothing entered here could be saved then.
  useFocusReturn(() => {
    const { encounterAssignmentId: loadedId, loadTargetsForSession } = useDataCollectionStore.getState();
    if (!encounterAssignmentId || loadedId === encounterAssignmentId) return;
    const session = useSessionsStore.getState().getSessionById(encounterAssignmentId);
    void loadTargetsForSession(encounterAssignmentId, session && resolveDisplayStatus(session));
  });
  if (!isLoaded) return NO_SESSION;
  return {
    encounterServiceId,
    patientId,
    isLive: normalizeStatusKey(status || 'in-progress') === 'in_progress',
  };
}
