// The clinician's own goals below one sub-domain of the goal bank, and the way to add one.
import { useCallback } from 'react';
import { Alert } from 'react-native';
import { useFollowStoredData } from '../../../components/hooks/useFollowStoredData';
import { useLoaded } from '../../../components/hooks/useLoaded';
import { generateId } from '../../../ground/ids/ids';
import { logger } from '../../../ground/logger/logger';
import {
  createUserGoal,
  listGoalBankGoals,
  listUserGoals,
  type UserGoal,
} from '../../../queries/carePlan/goalBank';
import { useAuthStore } from '../../../stores/auth/useAuthStore';

interface LoadedGoals {
  readonly goals: readonly UserGoal[];
  /** The goal bank has goals for the sub-domain. */
  readonly hasLibrary: boolean;
}

const NOTHING: LoadedGoals = { goals: [], hasLibrary: false };
const FAILURE = { name: 'GoalsScreen', message: 'loadGoals failed' };
const log = logger.child(FAILURE.name);

export function useGoals(subDomainId: string | undefined, learnerId: string) {
  const userId = useAuthStore((state) => state.userId) ?? '';
  const load = useCallback(
    () => (subDomainId ? readGoals(subDomainId, userId, learnerId) : Promise.resolve(NOTHING)),
    [subDomainId, userId, learnerId],
  );
  const { value, isLoading, hasFailed, readAgain } = useLoaded(FAILURE, load);
  useFollowStoredData(() => void readAgain());

  /** The id of the new goal; null when it could not be added, which the user was told. */
  const add = async (subDomain: string, name: string): Promise<string | null> => {
    try {
      const { conceptId } = await createUserGoal({
        subDomainId: subDomain,
        userId,
        goalName: name,
        generateIdFn: generateId,
      });
      await readAgain();
      return conceptId;
    } catch (error) {
      log.error('handleAddGoal failed', { error });
      Alert.alert('Error', 'Failed to add the goal. Please try again.');
      return null;
    }
  };
  return {
    ...(value ?? NOTHING),
    isLoading,
    /** Nobody knows whether there are goals. */
    isUnknown: hasFailed && value === null,
    reload: readAgain,
    add: subDomainId ? (name: string) => add(subDomainId, name) : null,
  };
}

async function readGoals(subDomainId: string, userId: string, learnerId: string): Promise<LoadedGoals> {
  const [goals, library] = await Promise.all([
    listUserGoals(subDomainId, userId, learnerId),
    listGoalBankGoals(subDomainId),
  ]);
  return {
    goals: goals.map((goal) => ({ ...goal, name: goal.name.trim() })),
    hasLibrary: library.length > 0,
  };
}
