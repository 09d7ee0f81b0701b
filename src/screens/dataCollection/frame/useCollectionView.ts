/*
 * Gathers what describeCollection needs from the store, the route parameters and one feature flag,
 * and computes the view again only when one of these has changed.
 */
import { useMemo } from 'react';
import { useShallow } from 'zustand/react/shallow';
import { useFeatureFlagRevision } from '../../../components/hooks/useFeatureFlagRevision';
import type { DataCollectionParams } from '../../../navigation/routes';
import { featureFlagService } from '../../../services/flags/featureFlagService';
import { useDataCollectionStore } from '../../../stores/dataCollection/useDataCollectionStore';
import { type CollectionView, describeCollection } from './collectionView';

/** Follows the store, the route and the feature flags. */
export function useCollectionView(params: DataCollectionParams): CollectionView {
  // The result isn't used: the call is there to render again when the flags change, so that the
  // next line reads the current value.
  useFeatureFlagRevision();
  const isAbcEnabled = featureFlagService.isEnabled('enableAbcObservation');
  // The selector builds a new object each time; useShallow hands back the former one while the
  // picked fields are equal, without which the memo below would never hold.
  const state = useDataCollectionStore(
    useShallow((store) => ({
      listItems: store.listItems,
      encounterAssignmentId: store.encounterAssignmentId,
      sessionStatus: store.sessionStatus,
      currentTarget: store.currentTarget,
      currentTargetEncounterAssignmentId: store.currentTargetEncounterAssignmentId,
      isTargetDetailLoading: store.isTargetDetailLoading,
      currentComponents: store.currentComponents,
      currentTrials: store.currentTrials,
      isEditMode: store.isEditMode,
    })),
  );
  return useMemo(() => describeCollection(params, state, isAbcEnabled), [params, state, isAbcEnabled]);
}
