// Renames a goal, or removes one that has no targets.
import { useState } from 'react';
import { Alert } from 'react-native';
import { useDesktopEditLock } from '../../../components/hooks/useDesktopEditLock';
import { useLeaveGuard } from '../../../components/hooks/useLeaveGuard';
import { confirmDiscardChanges } from '../../../components/page/confirmLeavePage';
import { logger } from '../../../ground/logger/logger';
import { deleteCarePlanItem, renameCarePlanItem } from '../../../queries/carePlan/carePlanGoals';
import type { LoadedGoal } from './useGoalDetails';

const log = logger.child('GoalDetailsScreen');

export type GoalEditing = ReturnType<typeof useGoalEditing>;

export function useGoalEditing(goalId: string, goal: LoadedGoal, onRenamed: (name: string) => void) {
  /** Null outside the edit mode. */
  const [name, setName] = useState<string | null>(null);
  const [isSaving, setIsSaving] = useState(false);
  const isEditing = name !== null;
  const hasChanged = isEditing && name.trim() !== goal.name;
  const end = () => setName(null);
  const askToDiscard = (discard: () => void) =>
    confirmDiscardChanges('You have unsaved changes. Are you sure you want to discard them?', discard);
  useDesktopEditLock(isEditing);
  const leave = useLeaveGuard(hasChanged, askToDiscard);

  const save = async () => {
    const newName = name?.trim();
    if (!newName || isSaving) return;
    setIsSaving(true);
    try {
      await renameCarePlanItem(goalId, newName);
      onRenamed(newName);
      end();
    } catch (error) {
      log.warn('setIsInEditMode', { error });
      Alert.alert('Error', 'Could not save the goal name. Please try again.');
    } finally {
      setIsSaving(false);
    }
  };
  const remove = async () => {
    try {
      await deleteCarePlanItem(goalId);
      leave();
    } catch (error) {
      log.warn('onPress', { error });
      Alert.alert('Error', 'Could not remove the goal. Please try again.');
    }
  };
  return {
    isEditing,
    isSaving,
    hasChanged,
    name: name ?? goal.name,
    setName,
    start: () => setName(goal.name),
    save: () => void save(),
    cancel: () => (hasChanged ? askToDiscard(end) : end()),
    canRemove: goal.targets?.length === 0,
    remove: () =>
      Alert.alert('Remove Goal?', 'Are you sure you want to remove this goal?', [
        { text: 'Cancel', style: 'cancel' },
        { text: 'Remove', style: 'destructive', onPress: () => void remove() },
      ]),
  };
}
