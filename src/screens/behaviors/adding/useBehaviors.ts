// The clinician's own behaviours of one category, and which of them the learner's care plan has. A read that fails leaves
// what is shown as it is.
import { type RouteProp, useRoute } from '@react-navigation/native';
import { useCallback } from 'react';
import { useFollowStoredData } from '../../../components/hooks/useFollowStoredData';
import { useLoaded } from '../../../components/hooks/useLoaded';
import type { StudentsParams } from '../../../routes/routes';
import { fetchBehaviorsForCarePlan, type LibraryBehavior } from '../../../services/behaviors/behaviorLibrary';
import { useAuthStore } from '../../../stores/auth/useAuthStore';

const NONE: readonly LibraryBehavior[] = [];
const FAILURE = {
  name: 'BehaviorsScreen',
  message: 'fetchBehaviorsForCarePlan failed',
  level: 'warn',
} as const;

export function useBehaviors() {
  const { carePlanId, categoryConceptId, episodeOfCareId } =
    useRoute<RouteProp<StudentsParams, 'Behaviors'>>().params;
  const userId = useAuthStore((state) => state.userId);
  const load = useCallback(
    () =>
      userId
        ? fetchBehaviorsForCarePlan(carePlanId, categoryConceptId ?? null, userId, episodeOfCareId)
        : Promise.resolve(NONE),
    [carePlanId, categoryConceptId, episodeOfCareId, userId],
  );
  const { value, isLoading, hasFailed, readAgain } = useLoaded(FAILURE, load);
  useFollowStoredData(() => void readAgain());
  return {
    behaviors: value ?? NONE,
    isLoading,
    /** Nobody knows whether there are behaviours. */
    isUnknown: hasFailed && value === null,
    reload: readAgain,
  };
}
