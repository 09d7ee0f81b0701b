// Keeps the list of a session's targets fresh: it is read when the screen comes to the front, unless nothing was written
// since it was read last.
import { useFocusEffect } from '@react-navigation/native';
import { useCallback } from 'react';
import { useEventCallback } from '../../../../components/hooks/useEventCallback';
import { getAppDataWriteEpoch } from '../../../../database/base/appDataWriteEpoch';
import type { Session } from '../../../../services/sessions/list/Session';
import { useDataCollectionStore } from '../../../../stores/observations/useDataCollectionStore';

/** Gives what reads the list again. A canceled session has none until it is scheduled anew. */
export function useTargetLoading({ id, status }: Session): () => void {
  const isCanceled = status === 'canceled';
  const load = useEventCallback(() => {
    void useDataCollectionStore.getState().loadTargetsForSession(id, status);
  });
  useFocusEffect(
    useCallback(() => {
      if (isCanceled) return;
      const { encounterAssignmentId, listLoadedAtWriteEpoch } = useDataCollectionStore.getState();
      if (encounterAssignmentId !== id || listLoadedAtWriteEpoch !== getAppDataWriteEpoch()) load();
    }, [id, isCanceled, load]),
  );
  return load;
}
