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

/**
 * `edit` is the single source of the mode: null means viewing, an object means editing. The draft
 * is separate from `goal`, so a reload during editing doesn't overwrite what was typed.
 */
export function useGoalEditing(goalId: string, goal: LoadedGoal, onRenamed: (name: string) => void) {
  /** The name that is being edited, and the one that it was made from; null outside the edit mode. */
  const [edit, setEdit] = useState<{ readonly name: string; readonly shown: string } | null>(null);
  const [isSaving, setIsSaving] = useState(false);
  const isEditing = edit !== null;
  // Only the draft is trimmed. With 'Talks' shown, 'Talks ' is no change, while a blank draft is
  // one and so is guarded against being lost.
  const hasChanged = isEditing && edit.name.trim() !== edit.shown;
  const end = () => setEdit(null);
  const askToDiscard = (discard: () => void) =>
    confirmDiscardChanges('You have unsaved changes. Are you sure you want to discard them?', discard);
  useDesktopEditLock(isEditing);
  // Guards leaving while there are changes, and returns the function that `remove` uses to leave.
  const leave = useLeaveGuard(hasChanged, askToDiscard);

  const save = async () => {
    const newName = edit?.name.trim();
    // Stops outside the edit mode, for a blank name, and while an earlier save is still running.
    if (!newName || isSaving) return;
    setIsSaving(true);
    try {
      // The order matters: the new name is shown and the edit mode ended only after the rename was
      // stored. If it fails, the draft stays open for another try.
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
      // Reached only after the deletion succeeded; on an error the screen stays open.
      leave();
    } catch (error) {
      log.warn('onPress', { error });
      Alert.alert('Error', 'Could not remove the goal. Please try again.');
    }
  };
  // `canRemove` is false while the targets are null, because `undefined === 0` doesn't hold. A
  // goal can't be removed before it is known to be empty.
  return {
    isEditing,
    isSaving,
    hasChanged,
    name: edit?.name ?? goal.name,
    // A change that arrives after the edit mode ended keeps null, so it can't reopen the mode.
    setName: (name: string) => setEdit((current) => current && { ...current, name }),
    // `shown` is fixed here. If a reload brings another name, the draft is still compared with the
    // one the user started from.
    start: () => setEdit({ name: goal.name, shown: goal.name }),
    save: () => void save(),
    cancel: () => (hasChanged ? askToDiscard(end) : end()),
    canRemove: goal.targets?.length === 0,
    // Nothing is deleted until the second button is pressed.
    remove: () =>
      Alert.alert('Remove Goal?', 'Are you sure you want to remove this goal?', [
        { text: 'Cancel', style: 'cancel' },
        { text: 'Remove', style: 'destructive', onPress: () => void remove() },
      ]),
  };
}
