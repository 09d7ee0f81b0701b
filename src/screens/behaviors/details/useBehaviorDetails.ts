// One problem behaviour of a learner with its objectives. It is read anew each time the screen comes to the front, and after a
// sync, without a sign of it but for the first time; what was read before a failure is shown.
import { type RouteProp, useFocusEffect, useRoute } from '@react-navigation/native';
import { useCallback, useState } from 'react';
import { useFeatureFlagRevision } from '../../../components/hooks/useFeatureFlagRevision';
import { useInFront } from '../../../components/hooks/useInFront';
import { useOnSyncLanded } from '../../../components/hooks/useOnSyncLanded';
import { featureFlagService } from '../../../ground/flags/featureFlagService';
import { logger } from '../../../ground/logger/logger';
import { type BehaviorObjectiveRow, listBehaviorObjectives } from '../../../queries/carePlan/objectives';
import { fetchTargetCommentMarksForTargets } from '../../../queries/targets/targetComments';
import type { StudentsParams } from '../../../routes/routes';
import { getBehaviorGoalDetail } from '../../../services/behaviors/behaviorObjectives';
import { type BehaviorPlan, getBehaviorPlan } from '../../../services/behaviors/behaviorPlans';
import { useAuthStore } from '../../../stores/auth/useAuthStore';
import { useNewestRun } from '../../carePlan/useNewestRun';

export interface LoadedBehavior {
  readonly plan: BehaviorPlan | null;
  readonly objectives: readonly BehaviorObjectiveRow[];
  /** Objectives with a comment that the user has not read. */
  readonly unread: ReadonlySet<string>;
  /** Those of the first objective. */
  readonly instructions: string;
}

const NOTHING: LoadedBehavior = { plan: null, objectives: [], unread: new Set(), instructions: '' };
const log = logger.child('BehaviorDetailsScreen');

export function useBehaviorDetails() {
  useFeatureFlagRevision();
  const { behaviorId } = useRoute<RouteProp<StudentsParams, 'BehaviorDetails'>>().params;
  const marksComments = featureFlagService.isEnabled('enableTargetComments');
  const userId = useAuthStore((state) => state.userId);
  const [behavior, setBehavior] = useState(NOTHING);
  const [isLoading, setIsLoading] = useState(true);
  const [hasFailed, setHasFailed] = useState(false);
  const startRun = useNewestRun();

  const load = useCallback(async () => {
    const isNewest = startRun();
    try {
      const read = await readBehavior(behaviorId);
      if (!isNewest()) return;
      setBehavior(({ unread }) => ({ ...read, unread }));
      setHasFailed(false);
      const ids = marksComments && userId ? read.objectives.map(({ id }) => id) : [];
      const marks = await fetchTargetCommentMarksForTargets(ids, userId);
      if (isNewest()) setBehavior((current) => ({ ...current, unread: new Set(marks.unread) }));
    } catch (error) {
      log.warn('Failed to load behavior:', error);
      if (isNewest()) setHasFailed(true);
    }
  }, [behaviorId, marksComments, userId, startRun]);

  useFocusEffect(
    useCallback(() => {
      let isInFront = true;
      void load().then(() => {
        if (isInFront) setIsLoading(false);
      });
      return () => {
        isInFront = false;
      };
    }, [load]),
  );
  useOnSyncLanded(() => void load(), useInFront(), hasFailed);
  return { behavior, isLoading, hasFailed, reload: load };
}

/** All or nothing: a behaviour whose objectives aren't known would be offered for removal. */
async function readBehavior(behaviorId: string): Promise<Omit<LoadedBehavior, 'unread'>> {
  const plan = await getBehaviorPlan(behaviorId);
  const objectives = await listBehaviorObjectives(behaviorId);
  const [first] = objectives;
  return {
    plan,
    objectives,
    instructions: (first && (await getBehaviorGoalDetail(first.id))?.instructions) ?? '',
  };
}
