// The edit mode of the goal list. Names and deletions wait here until they are saved; what could not be written stays, and
// the user is told.
import { useState } from 'react';
import { Alert } from 'react-native';
import { useDesktopEditLock } from '../../../components/hooks/useDesktopEditLock';
import { useLeaveGuard } from '../../../components/hooks/useLeaveGuard';
import { confirmDiscardChanges } from '../../../components/page/confirmLeavePage';
import { logger } from '../../../ground/logger/logger';
import { deleteUserGoal, renameUserGoal, type UserGoal } from '../../../queries/carePlan/goalBank';
import { editsOfPresent } from '../editsOfPresent';
import { type NameEdit, nameToSave, withNameEdit } from '../nameEdits';

/** By the id of the goal's concept, in the order of the edits. */
interface PendingEdits {
  /**
   * Holds the whole goal and not just its id, because the deletion also needs the
   * codeableConceptId.
   */
  readonly deletions: ReadonlyMap<string, UserGoal>;
  readonly names: ReadonlyMap<string, RenamedGoal>;
}

/**
 * Carries the typed name in `name` and the one it replaces in `shown`.
 */
type RenamedGoal = UserGoal & NameEdit;

const NO_EDITS: PendingEdits = { deletions: new Map(), names: new Map() };
const log = logger.child('GoalsScreen');

export type GoalEdits = ReturnType<typeof useGoalEdits>;

export function useGoalEdits(goals: readonly UserGoal[], reload: () => Promise<void>) {
  const [isEditing, setIsEditing] = useState(false);
  const [isSaving, setIsSaving] = useState(false);
  const [edits, setEdits] = useState(NO_EDITS);
  const hasEdits = edits.deletions.size + edits.names.size > 0;
  const askToDiscard = (discard: () => void) =>
    confirmDiscardChanges('Your changes will not be saved.', discard);
  useDesktopEditLock(isEditing);
  // Asks only when something would be lost; an edit mode without edits can be left at once.
  useLeaveGuard(isEditing && hasEdits, askToDiscard);

  const end = () => {
    setEdits(NO_EDITS);
    setIsEditing(false);
  };
  const save = async () => {
    setIsSaving(true);
    // Goes by the goals now on the list, so the rename of a goal that has gone since doesn't make
    // each new try fail.
    const names = editsOfPresent(
      edits.names,
      goals.map(({ conceptId }) => conceptId),
    );
    const unwritten = await writeEdits({ ...edits, names });
    if (unwritten) {
      // Only the unwritten edits are kept, so the next try doesn't repeat those that went through.
      setEdits(unwritten);
      Alert.alert('Error', 'Failed to save your changes. Please try again.');
    } else end();
    // Needed after a failure too, since some of the edits may be stored by then. isSaving stays
    // set until the new list is there, which keeps the save action disabled meanwhile.
    await reload();
    setIsSaving(false);
  };
  return {
    isEditing,
    isSaving,
    hasEdits,
    /** As they will be once the edits are saved. */
    editedGoals: goals
      .filter(({ conceptId }) => !edits.deletions.has(conceptId))
      .map((goal) => edits.names.get(goal.conceptId) ?? goal),
    start: () => setIsEditing(true),
    rename: (goal: UserGoal, name: string) =>
      setEdits(({ deletions, names }) => ({
        deletions,
        names: withNameEdit(names, goal.conceptId, { ...goal, name, shown: goal.name }),
      })),
    // Builds a new map, as React would not notice a change inside the old one. A rename of the
    // same goal may stay here; writeEdits drops it with the deletion.
    remove: (goal: UserGoal) =>
      setEdits(({ deletions, names }) => ({
        deletions: new Map(deletions).set(goal.conceptId, goal),
        names,
      })),
    save: () => void save(),
    cancel: () => (hasEdits ? askToDiscard(end) : end()),
  };
}

/** What is left when a write fails; null when everything was written. */
async function writeEdits(edits: PendingEdits): Promise<PendingEdits | null> {
  // These copies shrink with each finished write, so whatever they hold when an error comes is
  // what is still to be done.
  const deletions = new Map(edits.deletions);
  const names = new Map(edits.names);
  try {
    // Deletions go first and take the rename of the same goal with them, so the second loop
    // doesn't try to rename a goal that was just deleted.
    for (const [conceptId, { codeableConceptId }] of edits.deletions) {
      await deleteUserGoal(conceptId, codeableConceptId);
      deletions.delete(conceptId);
      names.delete(conceptId);
    }
    for (const [conceptId, edit] of [...names]) {
      const name = nameToSave(edit);
      // Without a name to save there is nothing to write, and the edit counts as done all the
      // same.
      if (name) await renameUserGoal(conceptId, edit.codeableConceptId, name);
      names.delete(conceptId);
    }
    return null;
  } catch (error) {
    log.error('handleSaveEdit failed', { error });
    // With renames of A, B and C and a failure at B, A is stored, and B and C are returned.
    return { deletions, names };
  }
}
