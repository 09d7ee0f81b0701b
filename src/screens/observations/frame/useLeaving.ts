// What happens as the screen is left: a trial that was begun is marked incomplete, and unsaved comments are saved. Going
// back in the middle of a trial asks first.
import { type NavigationAction, useFocusEffect, useNavigation } from '@react-navigation/native';
import { useCallback, useEffect } from 'react';
import { Alert } from 'react-native';
import { useEventCallback } from '../../../components/hooks/useEventCallback';
import { useLeaveGuard } from '../../../components/hooks/useLeaveGuard';
import { isBackAction } from '../../../components/page/navigationActions';
import type { TaskAnalysisTrial } from '../../../services/observations/TaskAnalysisTrial';
import { isTaskAnalysis } from '../../../services/observations/targetRules';
import { isAnswered } from '../../../services/observations/taskAnalysisSteps';
import type { DataCollectionFields } from '../../../stores/observations/DataCollectionState';
import { useDataCollectionStore } from '../../../stores/observations/useDataCollectionStore';

type TrialState = Pick<DataCollectionFields, 'currentTarget' | 'currentTrials' | 'isEditMode'>;

/**
 * Two paths lead to the same finish. With an open trial the leave guard runs it, after a question
 * if need be; without one the beforeRemove listener does.
 */
export function useLeaving(isReadOnly: boolean, saveComments: () => void): void {
  const navigation = useNavigation();
  // Reads the store at the moment of the call, since the trial may have changed after the last
  // drawing.
  const openTrialNow = () => findOpenTrial(useDataCollectionStore.getState(), isReadOnly);
  const hasOpenTrial = useDataCollectionStore((state) => findOpenTrial(state, isReadOnly) !== null);

  const closeTrial = useEventCallback(() => {
    const trial = openTrialNow();
    if (trial) useDataCollectionStore.getState().markTrialIncomplete(trial.id);
  });
  // The effect does nothing on focus and returns closeTrial as its cleanup. It therefore runs on
  // blur too, as when another screen opens on top, and then without a question.
  useFocusEffect(useCallback(() => closeTrial, [closeTrial]));

  const finish = useEventCallback(() => {
    saveComments();
    closeTrial();
  });
  useLeaveGuard(hasOpenTrial, (proceed: () => void, action: NavigationAction) => {
    const leave = () => {
      finish();
      proceed();
    };
    // Only going back asks. Other ways of leaving finish and proceed at once. Choosing to resume
    // calls nothing, so the screen and the trial stay as they are.
    if (isBackAction(action) && openTrialNow()) askToLeave(leave);
    else leave();
  });
  // Skipped while a trial is open, or comments would be saved and the trial closed before the user
  // had answered.
  const finishUnguarded = useEventCallback(() => {
    if (!hasOpenTrial) finish();
  });
  useEffect(() => navigation.addListener('beforeRemove', finishUnguarded), [navigation, finishUnguarded]);
}

/** A trial in work that has answers. */
function findOpenTrial(
  { currentTarget, currentTrials, isEditMode }: TrialState,
  isReadOnly: boolean,
): TaskAnalysisTrial | null {
  // Trials shown for reading or under edit never count as open, so leaving doesn't mark them
  // incomplete. A trial in progress without a single answer doesn't count either.
  if (isReadOnly || isEditMode || !isTaskAnalysis(currentTarget)) return null;
  return (
    currentTrials.find(({ status, steps }) => status === 'in-progress' && steps.some(isAnswered)) ?? null
  );
}

function askToLeave(leave: () => void): void {
  Alert.alert(
    'Exit Target',
    'Closing the target during a trial will make the rest of the steps incomplete.',
    [
      { text: 'Resume Trial', style: 'cancel' },
      { text: 'Exit Target', style: 'destructive', onPress: leave },
    ],
  );
}
