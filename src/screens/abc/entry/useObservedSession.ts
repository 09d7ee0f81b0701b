// The session that an observation is recorded in, as the data collection store holds it.
import { normalizeStatusKey } from '../../../services/dataCollection/collectionGating';
import { useDataCollectionStore } from '../../../stores/dataCollection/useDataCollectionStore';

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
  if (!isLoaded) return NO_SESSION;
  return {
    encounterServiceId,
    patientId,
    isLive: normalizeStatusKey(status || 'in-progress') === 'in_progress',
  };
}
