// Loads the system library's targets for a goal, and adds the ticked ones to the learner's care plan.

import { useNavigation } from '@react-navigation/native';
import { useCallback, useRef } from 'react';
import { Alert } from 'react-native';
import { useSingleFlight } from '../../../components/hooks/useSingleFlight';
import { SYSTEM_CONTACT_ID } from '../../../config/clinicalIds';
import { generateId } from '../../../ground/ids/ids';
import { logger } from '../../../ground/logger/logger';
import { createGoalIfNotExists, getCarePlanIdForDefinition } from '../../../queries/carePlan/carePlanGoals';
import {
  copySystemTargetDefinition,
  listLibraryTargetDefinitions,
  listPatientTargetsForDefinition,
  listUserCopiesOfSystemDefinitions,
} from '../../../queries/targets/targetDefinitions';
import { insertTargetFromLibraryItem } from '../../../queries/targets/targets';
import type { StudentsParams } from '../../../routes/routes';
import { containsText } from '../../../shared/text/displayText';
import { useAuthStore } from '../../../stores/auth/useAuthStore';
import type { CarePlanNavigation } from '../CarePlanNavigation';
import { returnToLearner } from '../returnToLearner';
import { targetPlace } from '../targetPlace';
import { useIsLastScreen } from '../useIsLastScreen';
import { isNewlySelected, type LibraryItem, markTaken, takenState } from './libraryItems';
import { useFilteredLibrary } from './useFilteredLibrary';

/**
 * The texts travel with the entry from the definition to the new target; one that is absent is
 * written as null.
 */
export interface LibraryTargetItem extends LibraryItem {
  readonly sdInstructions?: string;
  readonly instructions?: string;
  readonly requiredMaterial?: string;
}

type Params = StudentsParams['TargetDefinitionLibrary'];

const log = logger.child('TargetDefinitionLibrary');

/**
 * Stands outside the hook to keep one identity: the filtered list is memoized on it and would
 * otherwise be worked out again on each render.
 */
export const targetLibraryMatches = ({ name }: LibraryItem, text: string): boolean =>
  containsText(name, text);

export function useTargetLibrary(params: Params) {
  // The route's `carePlanId` serves as the learner's id in the queries below. The plan that the
  // targets go into is worked out in `save`.
  const { goalId, goalDefinitionId, carePlanId: learnerId, comingFrom, episodeOfCareId } = params;
  const userId = useAuthStore((state) => state.userId) ?? '';
  const navigation = useNavigation<CarePlanNavigation>();
  const isLastScreen = useIsLastScreen();
  const runOnce = useSingleFlight();
  /** The clinician's copies that no target uses yet, by the system definition. */
  const unusedCopies = useRef(new Map<string, string>()).current;

  // A new identity makes the library load again, so the dependencies are just what the queries
  // use, plus the map, which stays the same object for the life of the screen.
  const load = useCallback(async (): Promise<readonly LibraryTargetItem[]> => {
    // The queries don't depend on each other and run side by side. If one fails the whole load
    // fails, so entries are never shown without knowing which are taken.
    const [definitions, learnerTargets, copies] = await Promise.all([
      listLibraryTargetDefinitions(goalDefinitionId, SYSTEM_CONTACT_ID),
      listPatientTargetsForDefinition(learnerId, goalDefinitionId, goalDefinitionId, episodeOfCareId),
      listUserCopiesOfSystemDefinitions(goalDefinitionId, userId),
    ]);
    if (definitions.length === 0) log.warn('Target library empty', { goalDefinitionId });
    // Catches targets that point straight at a system definition. Those added here point at the
    // clinician's copy instead, which is why the copies are looked through as well.
    const taken = new Set(learnerTargets.map(({ planDefGoalId }) => planDefGoalId));
    // A copy in use makes its source taken; an unused one is kept for `addTo`. If A has a used
    // copy and B an unused one, A is shown ticked and locked, while B can be ticked and will get
    // its existing copy.
    for (const { systemDefinitionId, definitionId, isInstantiated } of copies) {
      if (isInstantiated) taken.add(systemDefinitionId);
      else unusedCopies.set(systemDefinitionId, definitionId);
    }
    return definitions.map(({ description, ...definition }) => ({
      ...definition,
      name: description ?? '',
      ...takenState(taken.has(definition.id)),
    }));
  }, [goalDefinitionId, learnerId, episodeOfCareId, userId, unusedCopies]);
  const library = useFilteredLibrary({
    failure: { name: 'TargetDefinitionLibrary', message: 'setOriginalItems', level: 'warn' },
    load,
    matchesFilter: targetLibraryMatches,
  });

  // Works through the entries one after the other: find or make the copy, remember it, write the
  // target, mark the entry. A failure stops the loop, and what was finished before it stays
  // finished.
  const addTo = async (carePlanId: string) => {
    const nowIso = new Date().toISOString();
    for (const item of library.items.filter(isNewlySelected)) {
      const definitionId =
        unusedCopies.get(item.id) ??
        (await copySystemTargetDefinition({
          systemDefinitionId: item.id,
          newDefinitionId: generateId(),
          authorId: userId,
          nowIso,
        }));
      // Noted before the target is written. If that write fails, the next attempt finds the copy
      // here and doesn't make a second one.
      unusedCopies.set(item.id, definitionId);
      const newGoalId = generateId();
      await insertTargetFromLibraryItem({
        newGoalId,
        careplanGoalId: generateId(),
        carePlanId,
        planDefGoalId: definitionId,
        description: item.name,
        sdInstructions: item.sdInstructions ?? null,
        instructions: item.instructions ?? null,
        requiredMaterial: item.requiredMaterial ?? null,
        nowIso,
      });
      // Marked entry by entry, not after the loop: if the third of three fails, the first two are
      // already locked and are skipped next time. The updater form works on the current list, as
      // `library.items` here is still that of the render in which the save began.
      library.setItems((items) => markTaken(items, item.id));
      log.info('Target added from library', { systemDefinitionId: item.id, definitionId, newGoalId });
    }
  };
  const resolveGoal = (carePlanId: string) =>
    createGoalIfNotExists({
      goalDefinitionId,
      carePlanId,
      goalName: params.goalName || 'Goal',
      generateIdFn: generateId,
      episodeOfCareId,
    });
  const save = async () => {
    library.setIsSaving(true);
    try {
      // Without a `goalId` there is no lookup, and the goal is resolved from the route's target
      // place. That happens before any target is written, because the targets need its plan.
      const knownPlanId = goalId && (await getCarePlanIdForDefinition(goalId, learnerId, episodeOfCareId));
      const createdGoal = knownPlanId ? null : await resolveGoal(targetPlace(params));
      const carePlanId = knownPlanId || (createdGoal?.carePlanId ?? learnerId);
      // Whatever may fail belongs to the run: after a failure the next one adds what is ticked by then.
      const goal = await runOnce(async () => {
        await addTo(carePlanId);
        // From the goal's details no goal is needed for the way back. Otherwise one resolved
        // earlier is reused, or it is resolved now; if only this step fails, the next attempt
        // finds its entries taken and merely repeats it.
        return comingFrom === 'GoalDetails' ? null : (createdGoal ?? resolveGoal(carePlanId));
      });
      // The user may have gone elsewhere during the writes. The targets are stored all the same,
      // but the navigation is left alone.
      if (!isLastScreen()) return;
      if (goal) returnToLearner(navigation, goal);
      else navigation.pop(2);
    } catch (error) {
      log.error('Failed to add library targets', { error });
      Alert.alert('Error', 'Failed to save targets. Please try again.');
    } finally {
      // Runs after a failure and after the early return too, so the picker doesn't stay in its
      // saving state.
      library.setIsSaving(false);
    }
  };
  // The promise can be dropped because `save` catches its own errors and reports them in an alert.
  return { library, save: () => void save() };
}
