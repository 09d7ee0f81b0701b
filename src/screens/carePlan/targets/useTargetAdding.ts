// Adds targets: new ones of the clinician's own to the library, and the chosen ones to the learner's care plan.
import { type RouteProp, useNavigation, useRoute } from '@react-navigation/native';
import { useRef, useState } from 'react';
import { Alert } from 'react-native';
import { useInlineAddText } from '../../../components/hooks/useInlineAddText';
import { generateId } from '../../../ground/ids/ids';
import { logger } from '../../../ground/logger/logger';
import { createGoalIfNotExists } from '../../../queries/carePlan/carePlanGoals';
import { insertLibraryTargetDefinition } from '../../../queries/targets/targetDefinitions';
import { insertTargetFromLibraryItem } from '../../../queries/targets/targets';
import type { StudentsParams } from '../../../routes/routes';
import type { CarePlanNavigation } from '../CarePlanNavigation';
import { returnToLearner } from '../returnToLearner';
import { targetPlace } from '../targetPlace';
import { useIsLastScreen } from '../useIsLastScreen';
import { type GoalTargetItem, isInCarePlan, nameKey, newLibraryTarget } from './targetListItems';
import type { TargetList } from './useTargetList';

type ChooseTarget = (targetId: string) => void;

const log = logger.child('TargetsScreen');

export type CustomTargetRow = ReturnType<typeof useCustomTarget>;

/** The row that adds a target of the clinician's own; the new one is chosen at once. */
export function useCustomTarget({ rows, changeRows, userId }: TargetList, choose: ChooseTarget) {
  const { goalDefinitionId } = useRoute<RouteProp<StudentsParams, 'Targets'>>().params;
  const { name, close, row } = useInlineAddText();
  // A ref and not state: a second submit before the next render must already see it.
  const isAdding = useRef(false);

  // The checks before the flag is set run without an await, so they may return without resetting
  // anything. From there on, each way out passes through the finally block.
  const submit = async () => {
    if (isAdding.current) return;
    if (!name) return close();
    // Compared by nameKey, so " Wave " clashes with "wave". The row stays open, and the user can
    // change the name.
    if (rows.some(({ description }) => nameKey(description) === nameKey(name))) {
      Alert.alert('Duplicate Target', 'A target with that name already exists.');
      return;
    }
    isAdding.current = true;
    try {
      // A library target hangs on a goal definition; without one nothing is written and the typed
      // name stays in the row.
      if (!goalDefinitionId) {
        log.error('createUserTargetDefinition skipped: missing goalDefinitionId');
        showAddError();
        return;
      }
      const id = await insertLibraryTargetDefinition(goalDefinitionId, name, userId, generateId);
      // Closed only once the insert has succeeded: after a failure the name is still there for
      // another try.
      close();
      // Appended at the end, not sorted in. The next load puts the list in order by name again.
      changeRows((current) => [...current, newLibraryTarget(id, name, userId)]);
      // Comes after the row was added, because useAddChosen looks chosen ids up among the rows and
      // passes over those it doesn't find.
      choose(id);
    } catch (error) {
      log.error('createUserTargetDefinition failed', { error });
      showAddError();
    } finally {
      isAdding.current = false;
    }
  };
  return { ...row, onSubmit: () => void submit() };
}

const showAddError = () => Alert.alert('Error', 'Failed to add the target. Please try again.');

/** Puts the chosen rows into the care plan, in the order in which they were chosen, and leaves. */
export function useAddChosen({ rows, changeRows }: TargetList, chosen: readonly string[], clear: () => void) {
  const { params } = useRoute<RouteProp<StudentsParams, 'Targets'>>();
  const navigation = useNavigation<CarePlanNavigation>();
  const isLastScreen = useIsLastScreen();
  // The ref stops a second call at once, while the state below lets the screen show that the
  // adding goes on.
  const isRunning = useRef(false);
  const [isAdding, setIsAdding] = useState(false);

  const addTo = async (carePlanId: string) => {
    // One time for the whole batch, so its targets all carry the same.
    const nowIso = new Date().toISOString();
    // One insert is awaited before the next starts, which keeps the order of choice. The first
    // failure ends the loop and leaves the targets before it in the plan.
    for (const id of chosen) {
      const row = rows.find((candidate) => candidate.id === id);
      // Makes a second try after a failure possible. If A, B and C are chosen and B fails, A
      // already has its carePlanTargetId, so the next press passes over A and goes on with B and
      // C.
      if (!row || isInCarePlan(row)) continue;
      const newGoalId = await addTarget(row, carePlanId, nowIso);
      // The row keeps its id and gets only the link to the new target. Marking it right after its
      // own insert, not after the loop, is what lets a second try know what is done.
      changeRows((current) =>
        current.map((item) => (item.id === id ? { ...item, carePlanTargetId: newGoalId } : item)),
      );
    }
  };
  const add = async () => {
    if (isRunning.current) return;
    isRunning.current = true;
    setIsAdding(true);
    try {
      const { goalDefinitionId, goalName, episodeOfCareId, comingFrom } = params;
      const carePlanId = targetPlace(params);
      // Without a goal definition there is no goal to create, and the targets go to the plan that
      // targetPlace names.
      const goal = goalDefinitionId
        ? await createGoalIfNotExists({
            goalDefinitionId,
            carePlanId,
            goalName: goalName || 'Goal',
            generateIdFn: generateId,
            episodeOfCareId,
          })
        : null;
      // The plan in which the goal stands goes before the one from the route, so that a target
      // lands beside its goal.
      await addTo(goal?.carePlanId ?? carePlanId);
      // Reached only when the loop has ended without an error; after a failure the choice remains
      // for the next try.
      clear();
      if (!isLastScreen()) return;
      // Coming from the goal's own details, or without a goal, one step back is enough.
      if (goal && comingFrom !== 'GoalDetails') returnToLearner(navigation, goal);
      else navigation.goBack();
    } catch (error) {
      log.error('handleAddSelected failed', { error });
      Alert.alert('Error', 'Failed to add the selected targets. Please try again.');
    } finally {
      isRunning.current = false;
      setIsAdding(false);
    }
  };
  return { isAdding, add: () => void add() };
}

/**
 * Two ids are generated: one for the target, which is returned and becomes the row's
 * carePlanTargetId, and one for its place in the plan. Empty texts are passed as null.
 */
async function addTarget(row: GoalTargetItem, carePlanId: string, nowIso: string): Promise<string> {
  const newGoalId = generateId();
  await insertTargetFromLibraryItem({
    newGoalId,
    careplanGoalId: generateId(),
    carePlanId,
    planDefGoalId: row.id,
    description: row.description,
    sdInstructions: row.sdInstructions || null,
    instructions: row.instructions || null,
    requiredMaterial: row.requiredMaterial || null,
    nowIso,
  });
  log.info('Target added from library', { planDefGoalId: row.id, newGoalId });
  return newGoalId;
}
