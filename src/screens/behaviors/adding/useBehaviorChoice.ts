// Which behaviours are ticked, the row that adds one to the clinician's own, and the step that puts the ticked ones into the
// learner's care plan.
import { type RouteProp, useNavigation, useRoute } from '@react-navigation/native';
import { useRef, useState } from 'react';
import { Alert } from 'react-native';
import { useInlineAddText } from '../../../components/hooks/useInlineAddText';
import { useSingleFlight } from '../../../components/hooks/useSingleFlight';
import { generateId } from '../../../ground/ids/ids';
import { logger } from '../../../ground/logger/logger';
import type { StudentsParams } from '../../../routes/routes';
import { createCustomBehavior, type LibraryBehavior } from '../../../services/behaviors/behaviorLibrary';
import { addBehaviorToCarePlan } from '../../../services/behaviors/behaviorPlans';
import type { CarePlanNavigation } from '../../carePlan/CarePlanNavigation';
import { returnToLearner } from '../../carePlan/returnToLearner';
import { useIsLastScreen } from '../../carePlan/useIsLastScreen';

const log = logger.child('BehaviorsScreen');

export type BehaviorChoice = ReturnType<typeof useBehaviorChoice>;

export function useBehaviorChoice(behaviors: readonly LibraryBehavior[], reload: () => Promise<void>) {
  const { params } = useRoute<RouteProp<StudentsParams, 'Behaviors'>>();
  const navigation = useNavigation<CarePlanNavigation>();
  const isLastScreen = useIsLastScreen();
  const runOnce = useSingleFlight();
  const [ticked, setTicked] = useState<readonly string[]>([]);
  const addRow = useAddRow((id) => setTicked((ids) => [...ids, id]), reload);
  const chosen = ticked.flatMap((id) => behaviors.find((item) => item.id === id && !item.isAdded) ?? []);

  const addChosen = async () => {
    const { carePlanId: patientId, categoryConceptId = null, episodeOfCareId } = params;
    let firstPlanId: string | undefined;
    for (const { id, name } of chosen) {
      const planId = await addBehaviorToCarePlan(
        patientId,
        id,
        name,
        generateId,
        categoryConceptId,
        episodeOfCareId,
      );
      firstPlanId ??= planId;
    }
    if (firstPlanId && isLastScreen()) returnToLearner(navigation, { patientId, carePlanId: firstPlanId });
  };
  const add = async () => {
    if (chosen.length === 0) return;
    try {
      await runOnce(addChosen);
    } catch (err) {
      log.warn('handleConfirmAdd failed', { err });
      Alert.alert('Error', 'Could not add the selected behaviors. Please try again.');
      // Those that were added must not be added again.
      await reload();
    }
  };
  return {
    addRow: addRow.row,
    closeAddRow: addRow.close,
    hasChosen: chosen.length > 0,
    isChosen: (id: string) => chosen.some((item) => item.id === id),
    toggle: (id: string) =>
      setTicked((ids) => (ids.includes(id) ? ids.filter((other) => other !== id) : [...ids, id])),
    add: () => void add(),
  };
}

/** Creates at once, in edit mode too. */
function useAddRow(onCreated: (behaviorId: string) => void, reload: () => Promise<void>) {
  const { categoryConceptId } = useRoute<RouteProp<StudentsParams, 'Behaviors'>>().params;
  const { name, close, row } = useInlineAddText();
  const isCreating = useRef(false);

  const submit = async () => {
    if (!name) return close();
    if (isCreating.current) return;
    isCreating.current = true;
    try {
      const id = await createCustomBehavior(name, categoryConceptId, generateId);
      close();
      await reload();
      onCreated(id);
    } catch (err) {
      log.warn('createCustomBehavior failed', { err });
      Alert.alert('Error', 'Could not add the behavior. Please try again.');
    } finally {
      isCreating.current = false;
    }
  };
  return {
    close,
    row: { ...row, onSubmit: () => void submit() },
  };
}
