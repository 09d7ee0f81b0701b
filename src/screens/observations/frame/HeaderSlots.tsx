// What stands at the two ends of the target's header: leaving the screen, and entering, saving or dropping edits.
import { featureFlagService } from '../../../ground/flags/featureFlagService';
import { useDataCollectionStore } from '../../../stores/observations/useDataCollectionStore';
import type { EditSession } from '../editMode/useEditSession';
import { CloseButton } from './CloseButton';
import type { CollectionView } from './collectionView';
import { HeaderTextButton } from './HeaderTextButton';

/** Null leaves the place to the panel's own close button. */
export function headerLeft(view: CollectionView, edit: EditSession, onClose: (() => void) | null) {
  // An ABC target skips this branch: while it is edited the left side keeps the close button, and
  // "Done" on the right ends the editing.
  if (view.isEditMode && !view.isAbcTarget) {
    return (
      <HeaderTextButton
        label="Cancel"
        accessibilityLabel="Cancel editing"
        disabled={edit.isSaving}
        onPress={edit.cancel}
      />
    );
  }
  // Needs both a handler and the flag; if either is lacking, the place stays empty.
  const closes = onClose && featureFlagService.isEnabled('enableTargetComments');
  return closes ? <CloseButton onPress={onClose} /> : null;
}

/**
 * "Edit" leads into edit mode. From there an ABC target leaves by "Done", without going through
 * `edit`, while other targets must save.
 */
export function headerRight(view: CollectionView, edit: EditSession) {
  const { enterEditMode, exitEditMode } = useDataCollectionStore.getState();
  if (!view.isEditMode) {
    return view.isEditOffered ? (
      <HeaderTextButton label="Edit" accessibilityLabel="Edit observations" onPress={enterEditMode} />
    ) : null;
  }
  if (view.isAbcTarget) {
    return <HeaderTextButton label="Done" accessibilityLabel="Done editing" onPress={exitEditMode} />;
  }
  // `isComplete` is also false when nothing was changed, so OK stays disabled until there is a
  // correction and every needed value is there.
  return (
    <HeaderTextButton
      label={edit.isSaving ? 'Saving...' : 'OK'}
      accessibilityLabel="Save edits"
      disabled={!edit.isComplete || edit.isSaving}
      onPress={edit.save}
    />
  );
}
