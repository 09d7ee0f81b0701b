// Saving, going on and leaving, with the questions that are asked before anything entered is dropped.
import { Alert } from 'react-native';
import { useDesktopEditLock } from '../../../../components/hooks/useDesktopEditLock';
import { useLeaveGuard } from '../../../../components/hooks/useLeaveGuard';
import { confirmLeavePage } from '../../../../components/page/confirmLeavePage';
import { useToast } from '../../../../components/toasts/toastContext';
import type { EntryActions } from './entryActions';
import type { AbcEntry } from './useAbcEntry';

/**
 * Turns the state of the entry into the actions that header and footer show, and guards the way
 * out while something is unsaved.
 */
export function useEntryActions(entry: AbcEntry): EntryActions {
  const { isManual, isReady, isSaving, canSave, hasContent, offersFinishLater, reopened, behavior } = entry;
  const { showToast } = useToast();
  const leave = useLeaveGuard(
    entry.isUnsaved,
    (proceed) =>
      confirmLeavePage(proceed, {
        title: 'Leave without saving?',
        message: lossOf(entry),
        stay: 'Keep editing',
        discard: 'Leave',
      }),
    { leaveParent: true },
  );
  useDesktopEditLock(entry.isUnsaved);
  // Leaves only when `save` gives true. After a refusal or an error the screen stays as it is,
  // with everything entered still there.
  const saveAndLeave = async (finished: boolean) => {
    if (await entry.save(finished)) leave();
  };
  return {
    saveBack: {
      id: 'save-back',
      title: isManual ? 'Save' : 'Save & back to session',
      isEnabled: canSave && !isSaving,
      run: () => void saveAndLeave(true),
    },
    saveAdd: {
      id: 'save-add',
      title: 'Save & record another',
      isEnabled: canSave && !isSaving,
      // The order matters: `startNext` moves on from the current draft, so it has to wait until
      // that draft is stored.
      async run() {
        if (!(await entry.save(true))) return;
        entry.startNext();
        showToast({
          message: `${behavior.shownName} observation saved. Record the next one.`,
          variant: 'success',
          numberOfLines: 0,
        });
      },
    },
    finishLater: offersFinishLater
      ? {
          id: 'finish-later',
          title: 'Finish later',
          isEnabled: isReady && hasContent && !isSaving,
          // Stores with `finished` false, which needs some content but no complete observation: a
          // comment alone is enough.
          run: () => keepDetails(entry.looseDetails, () => void saveAndLeave(false)),
        }
      : null,
    startOver:
      reopened && isReady
        ? {
            id: 'start-over',
            title: 'Start over',
            isEnabled: true,
            isDestructive: true,
            // Offered for a reopened observation only, and asked about first.
            run: () => askToStartOver(entry.startOver),
          }
        : null,
  };
}

/** An unfinished observation has no place for a detail without its option. */
function keepDetails(looseDetails: readonly string[], finishLater: () => void): void {
  // Nothing would be lost, so there is nothing to ask.
  if (looseDetails.length === 0) {
    finishLater();
    return;
  }
  // Going on drops the text, since `selectionsToStore` builds its rows from chosen options. With
  // two such sections the message joins their titles by "and".
  confirmLeavePage(finishLater, {
    title: 'Finish later without this detail?',
    message: `To keep what you wrote under ${looseDetails.join(' and ')}, choose an option there first.`,
    stay: 'Keep editing',
    discard: 'Finish later',
  });
}

/**
 * Finish later is suggested only while it can be used. In a live session with just a loose detail
 * typed, `hasContent` is false and that action is disabled, so a new observation gets the last
 * sentence instead.
 */
function lossOf({ offersFinishLater, hasContent, reopened }: AbcEntry): string {
  if (offersFinishLater && hasContent) {
    return 'Use Finish later to keep this observation and come back to it.';
  }
  return reopened
    ? 'Your changes to this observation have not been saved.'
    : 'This observation has not been saved yet.';
}

/**
 * Clearing hangs on the destructive button alone; "Keep it" closes the question and changes
 * nothing.
 */
function askToStartOver(startOver: () => void): void {
  Alert.alert('Start over?', 'The information already entered for this observation will be cleared.', [
    { text: 'Keep it', style: 'cancel' },
    { text: 'Start over', style: 'destructive', onPress: startOver },
  ]);
}
