// Loads the target of the screen, and again whenever the screen gets its focus back: other screens may have loaded another
// session since.
import { useFocusEffect, useNavigation } from '@react-navigation/native';
import { useCallback, useEffect } from 'react';
import { useEventCallback } from '../../../components/hooks/useEventCallback';
import { useFocusReturn } from '../../../components/page/useFocusReturn';
import { getAppDataWriteEpoch } from '../../../database/base/appDataWriteEpoch';
import { logger } from '../../../ground/logger/logger';
import type { DataCollectionParams } from '../../../routes/routes';
import { useDataCollectionStore } from '../../../stores/observations/useDataCollectionStore';

const log = logger.child('DataCollection');

export function useTargetLoading(route: DataCollectionParams): void {
  const { encounterAssignmentId, targetId } = route;
  const navigation = useNavigation();

  useEffect(() => {
    log.info('Data collection screen loaded', { encounterAssignmentId, targetId });
    void useDataCollectionStore.getState().loadTargetDetail(targetId);
    return () => {
      const { currentTarget, isEditMode, ...store } = useDataCollectionStore.getState();
      // The screen that took this one's place may have opened its own target already, or failed to.
      if (currentTarget?.id !== targetId) return;
      // Edits that were not saved go with the screen.
      if (isEditMode) store.exitEditMode();
      store.clearCurrentTarget();
    };
  }, [encounterAssignmentId, targetId]);

  const reload = useEventCallback(async () => {
    const store = useDataCollectionStore.getState;
    const holdsSession = () => store().encounterAssignmentId === encounterAssignmentId;
    try {
      if (!holdsSession()) {
        await store().loadTargetsForSession(encounterAssignmentId, route.sessionStatus);
        // The screen that has the focus by now opens its own target.
        if (!holdsSession() || !navigation.isFocused()) return;
      }
      const { currentTarget, currentTargetEncounterAssignmentId: sessionId } = store();
      const isOpen = currentTarget?.id === targetId && sessionId === encounterAssignmentId;
      await (isOpen ? store().refreshTaScoringSettings() : store().loadTargetDetail(targetId));
    } catch (error) {
      log.warn("Reloading this screen's session on return failed", error);
    }
  });
  useFocusEffect(useCallback(() => void reload(), [reload]));
  // What is told of the targets may have been changed in the care plan meanwhile.
  useFocusReturn(() => {
    const { listLoadedAtWriteEpoch, loadTargetsForSession, ...shown } = useDataCollectionStore.getState();
    const isOutdated = listLoadedAtWriteEpoch !== getAppDataWriteEpoch();
    if (shown.encounterAssignmentId === encounterAssignmentId && isOutdated) {
      void loadTargetsForSession(encounterAssignmentId, shown.sessionStatus);
    }
  });
}
