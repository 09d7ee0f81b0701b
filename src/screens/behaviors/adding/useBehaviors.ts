// The clinician's own behaviours of one category, and which of them the learner's care plan has. A read that fails leaves
// what is shown as it is.
import { type RouteProp, useRoute } from '@react-navigation/native';
import { useCallback, useState } from 'react';
import { useReloadableQuery } from '../../../components/hooks/useReloadableQuery';
import { logger } from '../../../ground/logger/logger';
import type { StudentsParams } from '../../../routes/routes';
import { fetchBehaviorsForCarePlan, type LibraryBehavior } from '../../../services/behaviors/behaviorLibrary';
import { useAuthStore } from '../../../stores/auth/useAuthStore';
import { useNewestRun } from '../../carePlan/useNewestRun';

const log = logger.child('BehaviorsScreen');

export function useBehaviors() {
  const { carePlanId, categoryConceptId, episodeOfCareId } =
    useRoute<RouteProp<StudentsParams, 'Behaviors'>>().params;
  const userId = useAuthStore((state) => state.userId);
  const [behaviors, setBehaviors] = useState<readonly LibraryBehavior[]>([]);
  const startRun = useNewestRun();

  const load = useCallback(async () => {
    if (!userId) return;
    const isNewest = startRun();
    try {
      const found = await fetchBehaviorsForCarePlan(
        carePlanId,
        categoryConceptId ?? null,
        userId,
        episodeOfCareId,
      );
      if (isNewest()) setBehaviors(found);
    } catch (err) {
      log.warn('fetchBehaviorsForCarePlan failed', { err });
    }
  }, [carePlanId, categoryConceptId, episodeOfCareId, userId, startRun]);
  const { isLoading } = useReloadableQuery(load);
  return { behaviors, isLoading, reload: load };
}
