// The session provider's comment on the open target: typed while the session runs, corrected afterwards. It is saved when
// the field or the screen is left, and with what is recorded meanwhile, so that what was typed is never lost.
import { useEffect, useRef, useState } from 'react';
import { Alert } from 'react-native';
import { useBusyHold } from '../../../components/hooks/useBusyHold';
import { useEventCallback } from '../../../components/hooks/useEventCallback';
import { useFollowStoredData } from '../../../components/hooks/useFollowStoredData';
import { useInFront } from '../../../components/hooks/useInFront';
import { type ToastApi, useToast } from '../../../components/toasts/toastContext';
import { featureFlagService } from '../../../ground/flags/featureFlagService';
import { canEditPostSessionData } from '../../../services/observations/collectionGating';
import { isRefusedForGood } from '../../../services/observations/persistence/requireOpenRecord';
import { measureOf } from '../../../shared/measures/MEASURES';
import { useDataCollectionStore } from '../../../stores/observations/useDataCollectionStore';
import type { CollectionView } from '../frame/collectionView';

export interface TargetComment {
  /** What of the comment the observation tab shows. */
  readonly form: 'composer' | 'saved' | null;
  readonly draft: string;
  readonly savedText: string;
  readonly isLoading: boolean;
  readonly isUnsaved: boolean;
  readonly isSaving: boolean;
  readonly save: () => Promise<boolean>;
  readonly editor: SavedCommentEditor;
  /** Saves what is unsaved. The toast about it shows where `showToastAfterLeaving` draws it. */
  readonly saveBeforeLeaving: () => void;
}

export interface SavedCommentEditor {
  readonly isOffered: boolean;
  readonly isOpen: boolean;
  readonly draft: string;
  readonly isUnsaved: boolean;
  readonly isSaving: boolean;
  readonly open: () => void;
  readonly type: (text: string) => void;
  readonly commit: () => Promise<void>;
}

const differs = (first: string, second: string): boolean => first.trim() !== second.trim();

export function useTargetComment(
  view: CollectionView,
  showToastAfterLeaving: ToastApi['showToast'],
): TargetComment {
  const { target, isEditMode, isReadOnly, isSessionOwner } = view;
  const draft = useDataCollectionStore((state) => state.currentNoteDraft);
  const savedText = useDataCollectionStore((state) => state.savedNoteText);
  const isLoading = useDataCollectionStore((state) => state.isTargetDetailLoading);
  const wasEdited = useDataCollectionStore((state) => state.targetCommentEditedThisVisit);
  const { showToast } = useToast();
  const hasLeft = useRef(false);
  const isInFront = useInFront();
  const follow = () => void useDataCollectionStore.getState().followStoredNote();
  useFollowStoredData(follow, target !== null && !isLoading);

  const isShown = featureFlagService.isEnabled('enableTargetComments') && !isEditMode;
  // A comment stands with the target's values; without any, nothing can hold it.
  const takesComment = target === null || measureOf(target).summaryCode(target) !== null;
  const isComposed = isShown && !isReadOnly && isSessionOwner && takesComment;
  const hasSaved = isShown && !isComposed && (savedText.trim() !== '' || wasEdited);
  // Without a target the store holds what is typed on another screen, which saves it itself.
  const isUnsaved = target !== null && !isEditMode && differs(draft, savedText);

  const [isSaving, save] = useSingleSave(async () => {
    const isEmpty = useDataCollectionStore.getState().currentNoteDraft.trim() === '';
    const isSaved = await useDataCollectionStore.getState().saveCurrentTargetNote();
    if (!isSaved) alertNotSaved();
    else if (!isEmpty) {
      const show = hasLeft.current ? showToastAfterLeaving : showToast;
      show({ message: 'Note Saved', variant: 'success', duration: 2500 });
    }
    return isSaved;
  });
  // The session may have ended while the comment was being typed.
  const isStranded = isUnsaved && !isComposed;
  useEffect(() => {
    if (isStranded) void save();
  }, [isStranded, save]);

  const entries = useDataCollectionStore((state) => state.currentComponents.length);
  const trials = useDataCollectionStore((state) => state.currentTrials);
  // A press on a button that records leaves the focus in the field. What can't be saved now is told when the field is left.
  const saveQuietly = useEventCallback(() => {
    const { saveCurrentTargetNote } = useDataCollectionStore.getState();
    if (isUnsaved) saveCurrentTargetNote().catch(() => {});
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: saves with each recording
  useEffect(saveQuietly, [entries, trials]);

  const canEdit = canEditPostSessionData({ sessionStatus: view.status, isSessionOwner });
  const editor = useSavedCommentEditor(savedText, hasSaved && !isUnsaved && canEdit);
  useBusyHold(isUnsaved || editor.isUnsaved);
  const saveUnsaved = useEventCallback(() => {
    if (isUnsaved) void save();
    if (editor.isUnsaved) void editor.commit();
  });
  // A press on another tab leaves the field, which saves. What could not be saved then is tried once more.
  useEffect(() => {
    if (!isInFront) saveUnsaved();
  }, [isInFront, saveUnsaved]);

  return {
    form: isComposed ? 'composer' : hasSaved ? 'saved' : null,
    draft,
    savedText,
    isLoading,
    isUnsaved,
    isSaving,
    save,
    editor,
    saveBeforeLeaving: useEventCallback(() => {
      hasLeft.current = true;
      saveUnsaved();
    }),
  };
}

function useSavedCommentEditor(savedText: string, canOpen: boolean): SavedCommentEditor {
  /** With the text that it was made from; until something is typed, what is stored by now. */
  const [edit, setEdit] = useState<{ readonly text: string; readonly shown: string } | null>(null);
  const draft = edit && edit.text === edit.shown ? savedText : edit?.text;
  const isUnsaved = draft !== undefined && differs(draft, savedText);
  const [isSaving, save] = useSingleSave(async () => {
    const { saveTargetCommentEdit } = useDataCollectionStore.getState();
    const isSaved = await saveTargetCommentEdit(draft ?? '', edit?.shown);
    if (isSaved) setEdit(null);
    else alertNotSaved();
    return isSaved;
  });
  return {
    isOffered: canOpen && edit === null,
    isOpen: edit !== null,
    draft: draft ?? '',
    isUnsaved,
    isSaving,
    open: () => setEdit({ text: savedText, shown: savedText }),
    type: (text) =>
      setEdit((current) => ({
        text,
        shown: current && current.text !== current.shown ? current.shown : savedText,
      })),
    commit: useEventCallback(async () => {
      if (isUnsaved) await save();
      else if (!isSaving) setEdit(null);
    }),
  };
}

/** One save at a time: a press and the loss of the focus that it causes ask for the same one. */
function useSingleSave(write: () => Promise<boolean>): [isSaving: boolean, save: () => Promise<boolean>] {
  const isRunning = useRef(false);
  const [isSaving, setIsSaving] = useState(false);
  const save = useEventCallback(async () => {
    if (isRunning.current) return false;
    isRunning.current = true;
    setIsSaving(true);
    try {
      return await write();
    } catch (error) {
      // The store logs why.
      const reason = isRefusedForGood(error) ? error.message : 'Please try again.';
      Alert.alert('Error', `Failed to save target comment. ${reason}`);
      return false;
    } finally {
      isRunning.current = false;
      setIsSaving(false);
    }
  });
  return [isSaving, save];
}

function alertNotSaved(): void {
  Alert.alert('Unable to Save Target Comment', 'Please try saving the target comment again.');
}
