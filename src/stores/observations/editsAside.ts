// Corrections belong to the target of the session on which they were begun. While another tab looks at another one they
// wait here, and are taken up again when their target comes back.
import { type DataCollectionFields, type DataCollectionStore, NO_EDITS } from './DataCollectionState';

type Edits = Pick<
  DataCollectionFields,
  'isEditMode' | 'editComponents' | 'editTrials' | 'originalEditSnapshot'
>;

const aside = new Map<string, Edits>();

const keyOf = (encounterAssignmentId: string | null, targetId: string | undefined): string =>
  `${encounterAssignmentId}|${targetId}`;

const openKey = (store: DataCollectionStore): string => {
  const { currentTarget, currentTargetEncounterAssignmentId } = store.getState();
  return keyOf(currentTargetEncounterAssignmentId, currentTarget?.id);
};

/** Leaves edit mode; nothing that was changed is lost. */
export function setEditsAside(store: DataCollectionStore): void {
  const { isEditMode, editComponents, editTrials, originalEditSnapshot, isEditDirty } = store.getState();
  if (isEditDirty()) {
    aside.set(openKey(store), { isEditMode, editComponents, editTrials, originalEditSnapshot });
  }
  store.setState(NO_EDITS);
}

/** Those of the open target. */
export function takeUpEdits(store: DataCollectionStore): void {
  const edits = aside.get(openKey(store));
  if (!edits) return;
  aside.delete(openKey(store));
  store.setState(edits);
}

/** With a snapshot only the edits that were made from it: they have been saved. */
export function forgetEdits(
  encounterAssignmentId: string | null,
  targetId: string,
  originalEditSnapshot?: string,
): void {
  const key = keyOf(encounterAssignmentId, targetId);
  if (originalEditSnapshot === undefined || aside.get(key)?.originalEditSnapshot === originalEditSnapshot) {
    aside.delete(key);
  }
}

export const forgetAllEdits = (): void => aside.clear();

export const hasEditsAside = (): boolean => aside.size > 0;
