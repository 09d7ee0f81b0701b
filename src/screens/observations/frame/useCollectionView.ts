/*
 * Gathers the route, a feature flag and the needed part of the store, and passes them to
 * describeCollection, which makes the decisions. Nothing is stored here, so the view can't drift
 * from its sources.
 */
import { useMemo } from 'react';
import { useShallow } from 'zustand/react/shallow';
import { useFeatureFlagRevision } from '../../../components/hooks/useFeatureFlagRevision';
import { featureFlagService } from '../../../ground/flags/featureFlagService';
import type { DataCollectionParams } from '../../../routes/routes';
import { useDataCollectionStore } from '../../../stores/observations/useDataCollectionStore';
import { type CollectionView, describeCollection } from './collectionView';

/** Follows the store, the route and the feature flags. */
export function useCollectionView(params: DataCollectionParams): CollectionView {
  useFeatureFlagRevision();
  const isAbcEnabled = featureFlagService.isEnabled('enableAbcObservation');
  // The selector builds a new object on each call. The shallow comparison keeps the previous one
  // while the fields are the same, so other store changes cause no drawing.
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
  // Params are compared by identity, so an equal but new object computes the view again.
  return useMemo(() => describeCollection(params, state, isAbcEnabled), [params, state, isAbcEnabled]);
}
