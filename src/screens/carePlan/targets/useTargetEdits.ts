// The edit mode of the target list. Names wait until they are saved. A deletion is confirmed by the user and written at once:
// it takes the target out of the learner's care plan, or out of the clinician's library when it is in no care plan.
import { useState } from 'react';
import { Alert } from 'react-native';
import { useDesktopEditLock } from '../../../components/hooks/useDesktopEditLock';
import { useLeaveGuard } from '../../../components/hooks/useLeaveGuard';
import { confirmDiscardChanges } from '../../../components/page/confirmLeavePage';
import { logger } from '../../../ground/logger/logger';
import { deleteLibraryTarget, renameLibraryTarget } from '../../../queries/targets/targetDefinitions';
import { deleteTarget, renameTarget } from '../../../queries/targets/targets';
import { type NameEdit, nameToSave, withNameEdit } from '../nameEdits';
import { type GoalTargetItem, isInCarePlan, isOwnLibraryTarget } from './targetListItems';
import type { TargetList } from './useTargetList';

/**
 * One shared empty map, for the start and for each end of the edit mode. Edits put a new map in
 * its place and leave this one as it is.
 */
const NO_NAMES: ReadonlyMap<string, NameEdit> = new Map();
const log = logger.child('TargetsScreen');

export type TargetEdits = ReturnType<typeof useTargetEdits>;

/** `onEnd` runs when the edit mode ends. */
export function useTargetEdits({ rows, changeRows, userId }: TargetList, onEnd: () => void) {
  const [isEditing, setIsEditing] = useState(false);
  /** New names by row. */
  const [names, setNames] = useState(NO_NAMES);
  const [isSaving, setIsSaving] = useState(false);
  useDesktopEditLock(isEditing);
  // Asks only when names wait to be saved. Deletions need no question here, as they are already
  // written.
  useLeaveGuard(isEditing && names.size > 0, (proceed) =>
    confirmDiscardChanges('Your changes will not be saved.', proceed),
  );

  // Serves both cancelling and a complete save: waiting names are dropped, and onEnd runs in
  // either case.
  const end = () => {
    setNames(NO_NAMES);
    setIsEditing(false);
    onEnd();
  };
  // Writes the names one by one, and a failure doesn't stop the others. If the second of three
  // fails, the first and third are saved and shown, the edit mode stays open with only the second
  // waiting, and the next save tries just that one.
  const save = async () => {
    setIsSaving(true);
    // A copy, because the loop still walks through names while entries are taken out.
    const unwritten = new Map(names);
    for (const [id, edit] of names) {
      const row = rows.find((candidate) => candidate.id === id);
      const name = nameToSave(edit);
      // Only a failed write keeps its entry. A row that has gone, or an edit with nothing to save,
      // counts as done and can't hold the edit mode open.
      if (row && name && !(await rename(row, name, userId))) continue;
      unwritten.delete(id);
      if (!name) continue;
      changeRows((current) =>
        current.map((item) => (item.id === id ? { ...item, description: name } : item)),
      );
    }
    setIsSaving(false);
    if (unwritten.size === 0) return end();
    setNames(unwritten);
    Alert.alert('Error', 'Failed to save your changes. Please try again.');
  };
  // The write goes first and the row leaves the list only when it succeeded, so a failed deletion
  // leaves the list as it was.
  const remove = async ({ id, carePlanTargetId }: GoalTargetItem) => {
    try {
      await (carePlanTargetId === null ? deleteLibraryTarget(id) : deleteTarget(carePlanTargetId));
      changeRows((current) => current.filter((row) => row.id !== id));
      // A name still waiting for the deleted row goes too; otherwise the leave guard would ask
      // about a change that can no longer be saved.
      setNames((current) => new Map([...current].filter(([renamedId]) => renamedId !== id)));
    } catch (error) {
      log.error('deleteTarget failed', { error });
      Alert.alert('Error', 'Failed to delete the target. Please try again.');
    }
  };
  return {
    isEditing,
    isSaving,
    // An emptied name is shown as empty and doesn't spring back to the stored one, since ?? passes
    // over only null and undefined.
    nameOf: (row: GoalTargetItem) => names.get(row.id)?.name ?? row.description,
    start: () => setIsEditing(true),
    rename: ({ id, description: shown }: GoalTargetItem, name: string) =>
      setNames((current) => withNameEdit(current, id, { name, shown })),
    save: () => void save(),
    cancel: end,
    // Only asks. The deletion runs from the Delete button, and the question's text follows the
    // same distinction as the write: care plan or library.
    remove: (row: GoalTargetItem) =>
      Alert.alert(
        'Delete Target?',
        isInCarePlan(row)
          ? `"${row.description}" and all data collected for it will be removed from the care plan.`
          : `"${row.description}" will be removed from your target list.`,
        [
          { text: 'Cancel', style: 'cancel' },
          { text: 'Delete', style: 'destructive', onPress: () => void remove(row) },
        ],
      ),
  };
}

/**
 * Turns a failure into false, so that the loop in save can go on with the next name. An own
 * library target is renamed in the library even while it is in the care plan.
 */
async function rename(row: GoalTargetItem, name: string, userId: string): Promise<boolean> {
  try {
    await (isOwnLibraryTarget(row, userId) ? renameLibraryTarget : renameTarget)(row.id, name);
    return true;
  } catch (error) {
    log.error('handleSaveEdits rename failed', { error });
    return false;
  }
}
