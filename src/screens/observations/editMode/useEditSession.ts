// Saves or drops the corrections of a target's data. While nothing is saved, edit mode and the edits stay.
import { useState } from 'react';
import { Alert } from 'react-native';
import { useDesktopEditLock } from '../../../components/hooks/useDesktopEditLock';
import { useEventCallback } from '../../../components/hooks/useEventCallback';
import { logger } from '../../../ground/logger/logger';
import { MissingPerformerError } from '../../../queries/observations/observations';
import { isRefusedForGood } from '../../../services/observations/persistence/requireOpenRecord';
import type { TargetListItem } from '../../../services/observations/TargetListItem';
import { UnstorableTaskAnalysisAnswersError } from '../../../services/observations/UnstorableTaskAnalysisAnswersError';
import { fadePromptsAfterSession } from '../../../services/sessions/ending/fadePromptsAfterSession';
import { useDataCollectionStore } from '../../../stores/observations/useDataCollectionStore';
import { hasAllValues } from './editCompleteness';

export interface EditSession {
  /**
   * False outside edit mode as well.
   */
  readonly isDirty: boolean;
  /** There is something to save, and it can be saved. */
  readonly isComplete: boolean;
  /**
   * Stays true until the prompt level has been dealt with too, not just until the data is stored.
   */
  readonly isSaving: boolean;
  readonly save: () => Promise<void>;
  /** Asks before edits are dropped. */
  readonly cancel: () => void;
}

const NOT_SAVED_TITLE = 'Not saved';
/**
 * Keyed by the error's `reason`; a further reason needs a message here.
 */
const UNSTORABLE_MESSAGES = {
  naOnLegacyTrial:
    'N/A can’t be recorded on trials saved in the older format. Answer those steps Yes or No. Your changes are still here.',
  noGoalTarget:
    'Some trials could not be saved because their steps no longer match this target’s configuration. Your changes are still here. Please sync and try again.',
} as const;
const NOT_SIGNED_IN_MESSAGE =
  'You are not signed in, so these changes could not be saved. Your changes are still here. Please sign in and try again.';

const log = logger.child('DataCollection');

/**
 * The edits themselves live in the store; this hook holds only whether a save is running. It
 * subscribes to edited and recorded data, so `isComplete` is worked out again after each
 * correction.
 */
export function useEditSession(target: TargetListItem | null, sessionId: string): EditSession {
  const components = useDataCollectionStore((state) => state.editComponents);
  const trials = useDataCollectionStore((state) => state.editTrials);
  // Needed beside the edited trials because a step that was already open when recorded may stay
  // open.
  const recordedTrials = useDataCollectionStore((state) => state.currentTrials);
  const isDirty = useDataCollectionStore((state) => state.isEditMode && state.isEditDirty());
  const [isSaving, setIsSaving] = useState(false);
  useDesktopEditLock(useDataCollectionStore((state) => state.isEditMode));
  return {
    isDirty,
    isComplete: isDirty && target !== null && hasAllValues(target, components, trials, recordedTrials),
    isSaving,
    save: useEventCallback(async () => {
      // A second call during a save does nothing.
      if (isSaving) return;
      setIsSaving(true);
      try {
        // Saving must come first: the fading gets only the ids of session and target, so it cannot
        // see edits that are not stored yet. It is skipped when the save failed or there is no
        // target.
        if ((await saveEdits()) && target) await fadePrompts(target, sessionId);
      } finally {
        // Runs after success, refusal or a thrown error, so the buttons don't stay disabled.
        setIsSaving(false);
      }
    }),
    cancel: cancelEdits,
  };
}

/** False when the edits are still there; the user has been told why. */
async function saveEdits(): Promise<boolean> {
  try {
    // A result of false is treated like an unknown error: it falls through to the general message
    // at the end.
    if (await useDataCollectionStore.getState().saveEdits()) return true;
  } catch (error) {
    if (error instanceof UnstorableTaskAnalysisAnswersError) {
      Alert.alert(NOT_SAVED_TITLE, UNSTORABLE_MESSAGES[error.reason]);
      return false;
    }
    if (error instanceof MissingPerformerError) {
      Alert.alert(NOT_SAVED_TITLE, NOT_SIGNED_IN_MESSAGE);
      return false;
    }
    // Here the error's own message is shown, and trying again is not suggested.
    if (isRefusedForGood(error)) {
      Alert.alert(NOT_SAVED_TITLE, error.message);
      return false;
    }
    // Only unforeseen errors are logged; the ones above have told the user the cause and returned.
    log.error('saving the post-session edit failed', error);
  }
  Alert.alert('Unable to Save Changes', 'Please try saving your changes again.');
  return false;
}

/** The corrected scores may be good enough for the next prompt level; the target's own settings tell. */
async function fadePrompts(target: TargetListItem, sessionId: string): Promise<void> {
  // Other forms of measure have no prompt level to advance here.
  if (target.formOfMeasureDetail !== 'dtt_prompting') return;
  // One target is passed, so the first entry is its result; an empty result means that nothing
  // advanced and no message is due.
  const [faded] = await fadePromptsAfterSession(sessionId, [target.id]);
  if (!faded) return;
  Alert.alert(
    'Prompt Level Advanced',
    `Mastery criteria met! Active prompt level advanced from "${faded.previousLevelName}" to "${faded.newLevelName}".`,
  );
}

/**
 * Reads the store when pressed, so it needs nothing from the hook. Without changes it leaves edit
 * mode at once; with changes only "Discard" does, while "Keep Editing" just closes the question.
 */
function cancelEdits(): void {
  const { isEditDirty, exitEditMode } = useDataCollectionStore.getState();
  if (!isEditDirty()) {
    exitEditMode();
    return;
  }
  Alert.alert('Discard Changes?', 'Your changes will be lost.', [
    { text: 'Keep Editing', style: 'cancel' },
    { text: 'Discard', style: 'destructive', onPress: exitEditMode },
  ]);
}
