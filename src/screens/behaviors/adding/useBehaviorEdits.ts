// The edit mode of the clinician's own behaviours. Names and deletions wait here until they are saved; what could not be
// written stays, and the user is told.
import { useState } from 'react';
import { Alert } from 'react-native';
import { useDesktopEditLock } from '../../../components/hooks/useDesktopEditLock';
import { useLeaveGuard } from '../../../components/hooks/useLeaveGuard';
import { logger } from '../../../ground/logger/logger';
import {
  deleteCustomBehavior,
  type LibraryBehavior,
  renameCustomBehavior,
} from '../../../services/behaviors/behaviorLibrary';
import { editsOfPresent } from '../../carePlan/editsOfPresent';
import { type NameEdit, nameToSave, withNameEdit } from '../../carePlan/nameEdits';
import { askToDiscardEdits } from '../askToDiscardEdits';

/** By behaviour, in the order of the edits. */
interface PendingEdits {
  readonly names: ReadonlyMap<string, NameEdit>;
  readonly deletions: ReadonlySet<string>;
}

const NO_EDITS: PendingEdits = { names: new Map(), deletions: new Set() };
const log = logger.child('BehaviorsScreen');

export type BehaviorEdits = ReturnType<typeof useBehaviorEdits>;

interface BehaviorEditOptions {
  readonly behaviors: readonly LibraryBehavior[];
  readonly reload: () => Promise<void>;
  readonly onEnd: () => void;
}

export function useBehaviorEdits({ behaviors, reload, onEnd }: BehaviorEditOptions) {
  const [isEditing, setIsEditing] = useState(false);
  const [edits, setEdits] = useState(NO_EDITS);
  const [isSaving, setIsSaving] = useState(false);
  const hasEdits = edits.names.size + edits.deletions.size > 0;
  useDesktopEditLock(isEditing);
  useLeaveGuard(isEditing && hasEdits, askToDiscardEdits);

  const end = () => {
    setEdits(NO_EDITS);
    setIsEditing(false);
    onEnd();
  };
  const save = async () => {
    if (isSaving) return;
    setIsSaving(true);
    const names = editsOfPresent(
      edits.names,
      behaviors.map(({ id }) => id),
    );
    const unwritten = await writeEdits({ ...edits, names });
    if (unwritten) {
      setEdits(unwritten);
      Alert.alert('Error', 'Could not save changes.');
    } else end();
    await reload();
    setIsSaving(false);
  };
  return {
    isEditing,
    isSaving,
    /** Without those to be deleted. */
    behaviors: behaviors.filter(({ id }) => !edits.deletions.has(id)),
    nameOf: ({ id, name }: LibraryBehavior) => edits.names.get(id)?.name ?? name,
    start: () => setIsEditing(true),
    rename: ({ id, name: shown }: LibraryBehavior, name: string) =>
      setEdits((current) => ({ ...current, names: withNameEdit(current.names, id, { name, shown }) })),
    remove: (id: string) =>
      setEdits((current) => ({ ...current, deletions: new Set(current.deletions).add(id) })),
    save: () => void save(),
    cancel: () => (hasEdits ? askToDiscardEdits(end) : end()),
  };
}

/** What is left when a write fails; null when everything was written. */
async function writeEdits(edits: PendingEdits): Promise<PendingEdits | null> {
  const names = new Map(edits.names);
  const deletions = new Set(edits.deletions);
  try {
    for (const [id, edit] of edits.names) {
      const name = nameToSave(edit);
      if (name) await renameCustomBehavior(id, name);
      names.delete(id);
    }
    for (const id of edits.deletions) {
      await deleteCustomBehavior(id);
      deletions.delete(id);
    }
    return null;
  } catch (err) {
    log.warn('handleSaveEdits failed', { err });
    return { names, deletions };
  }
}
