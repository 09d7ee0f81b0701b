// The clinician's own goals below one sub-domain of the goal bank, and the way to add one.
import { useCallback, useState } from 'react';
import { Alert } from 'react-native';
import { useReloadableQuery } from '../../../components/hooks/useReloadableQuery';
import { generateId } from '../../../ground/ids/ids';
import { logger } from '../../../ground/logger/logger';
import {
  createUserGoal,
  listGoalBankGoals,
  listUserGoals,
  type UserGoal,
} from '../../../queries/carePlan/goalBank';
import { useAuthStore } from '../../../stores/auth/useAuthStore';
import { useNewestRun } from '../useNewestRun';

interface LoadedGoals {
  readonly goals: readonly UserGoal[];
  /** The goal bank has goals for the sub-domain. */
  readonly hasLibrary: boolean;
}

const NOTHING: LoadedGoals = { goals: [], hasLibrary: false };
const log = logger.child('GoalsScreen');

export function useGoals(subDomainId: string | undefined, learnerId: string) {
  const userId = useAuthStore((state) => state.userId) ?? '';
  const [loaded, setLoaded] = useState(NOTHING);
  const startRun = useNewestRun();

  const load = useCallback(async () => {
    const isNewest = startRun();
    const found = subDomainId ? await readGoals(subDomainId, userId, learnerId) : NOTHING;
    if (isNewest()) setLoaded(found);
  }, [subDomainId, userId, learnerId, startRun]);
  const { isLoading } = useReloadableQuery(load);

  /** The id of the new goal; null when it could not be added, which the user was told. */
  const add = async (subDomain: string, name: string): Promise<string | null> => {
    try {
      const { conceptId } = await createUserGoal({
        subDomainId: subDomain,
        userId,
        goalName: name,
        generateIdFn: generateId,
      });
      await load();
      return conceptId;
    } catch (error) {
      log.error('handleAddGoal failed', { error });
      Alert.alert('Error', 'Failed to add the goal. Please try again.');
      return null;
    }
  };
  return {
    ...loaded,
    isLoading,
    reload: load,
    add: subDomainId ? (name: string) => add(subDomainId, name) : null,
  };
}

async function readGoals(subDomainId: string, userId: string, learnerId: string): Promise<LoadedGoals> {
  log.debug('loadGoals', { subDomainConceptId: subDomainId });
  try {
    const [goals, library] = await Promise.all([
      listUserGoals(subDomainId, userId, learnerId),
      listGoalBankGoals(subDomainId),
    ]);
    log.debug('loadGoals result', { count: goals.length, libraryCount: library.length });
    return {
      goals: goals.map((goal) => ({ ...goal, name: goal.name.trim() })),
      hasLibrary: library.length > 0,
    };
  } catch (error) {
    log.error('loadGoals failed', { error });
    return NOTHING;
  }
}
