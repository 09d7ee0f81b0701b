import { useSyncExternalStore } from 'react';
import { getFeatureFlagRevision, onFeatureFlagsChanged } from '../../ground/flags/featureFlagChanges';

/** Redraws a component that reads flags while drawing after every flag change. */
export function useFeatureFlagRevision(): void {
  useSyncExternalStore(onFeatureFlagsChanged, getFeatureFlagRevision, getFeatureFlagRevision);
}
