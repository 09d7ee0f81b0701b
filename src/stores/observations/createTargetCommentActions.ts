// The clinician's comment on the open target. A comment stands in the row of the target's data, so it is written after
// the data points that are on their way.

import { featureFlagService } from '../../ground/flags/featureFlagService';
import { logger } from '../../ground/logger/logger';
import { enqueueDataCollectionWrite } from '../../services/observations/persistence/dataCollectionWrites';
import {
  saveTargetNote,
  saveTargetObservationNoteEdit,
  setTargetNoteIncludeInNarrative,
} from '../../services/observations/persistence/targetNotes';
import { loadTargetObservationNote } from '../../services/observations/summaries/loadTargetObservationNote';
import type { DataCollectionStore, TargetCommentActions } from './DataCollectionState';
import { readSettledData } from './readSettledData';
import { reportObservationSaveFailure } from './reportObservationSaveFailure';
import { admitDataCollectionCommand, dataOwner, guardDataCollectionWrite } from './writeGuard';

const log = logger.child('DataCollectionStore');

/**
 * Both text saves follow one path: pass the guard, fix owner, target and text at the call, join
 * the write queue, then go through showSaved. That ends in followStoredNote, which brings in the
 * stored text unless somebody is typing.
 */
export function createTargetCommentActions(store: DataCollectionStore): TargetCommentActions {
  const bumpTargetCommentsVersion = () =>
    store.setState({ targetCommentsVersion: store.getState().targetCommentsVersion + 1 });
  /** What was typed since the save began stays. */
  const showSaved = (isStillOpen: () => boolean, typed: string, savedNoteText: string) => {
    // Raised before the check below, because the comment has been stored even when its target is
    // closed by now.
    bumpTargetCommentsVersion();
    if (!isStillOpen()) return;
    // With "Sat well" saved and "Sat well today" in the field by now, savedNoteText becomes "Sat
    // well" and the draft stays. The two then differ, which also keeps followStoredNote from
    // replacing the draft.
    const hasTypedOn = store.getState().currentNoteDraft !== typed;
    store.setState({ savedNoteText, ...(!hasTypedOn && { currentNoteDraft: savedNoteText }) });
    // What others have written meanwhile stands beside it.
    void store.getState().followStoredNote();
  };

  return {
    setCurrentNoteDraft: (currentNoteDraft) => store.setState({ currentNoteDraft }),

    async followStoredNote() {
      const owner = dataOwner(store);
      const { currentTarget, isTargetDetailLoading } = store.getState();
      if (!owner || !currentTarget || isTargetDetailLoading) return;
      const isStillOpen = openTargetAtCall(store);
      try {
        const note = await readSettledData(isStillOpen, () =>
          loadTargetObservationNote(owner.sessionId, currentTarget.id),
        );
        // Read again after the await, since typing, another target or another session may have
        // come in between.
        const { currentNoteDraft, savedNoteText, encounterServiceId } = store.getState();
        const isShown = isStillOpen() && encounterServiceId === owner.sessionId;
        // What is being typed was made from the text that is shown.
        if (!isShown || currentNoteDraft !== savedNoteText) return;
        const { includeInNarrative } = note;
        // The space after the last word isn't stored: whoever types on needs it.
        const text = note.text + savedNoteText.slice(savedNoteText.trimEnd().length);
        // Draft and saved text get the same value, so the field still counts as untouched. With
        // "Sat " shown and "Sat well" stored, both become "Sat well ". An empty stored comment
        // says nothing about inclusion, so the flag on screen stays.
        store.setState({
          currentNoteDraft: text,
          savedNoteText: text,
          targetCommentIncludeInNarrative: note.text
            ? includeInNarrative
            : store.getState().targetCommentIncludeInNarrative,
        });
      } catch (error) {
        // What is shown stays as it was; a failed read loses nothing, so the user isn't told.
        log.warn('the comment on the open target could not be read again', error);
      }
    },

    saveCurrentTargetNote: () =>
      admitDataCollectionCommand(false, async () => {
        if (!guardDataCollectionWrite(store)) return false;
        // Text, target and flag are fixed here, before the queue: by the time the write runs,
        // another target may be open.
        const { currentNoteDraft, currentTarget, ...state } = store.getState();
        const text = currentNoteDraft.trim();
        const isUnchanged = text === state.savedNoteText.trim();
        // With the flag on, an unchanged text is written all the same, together with the inclusion
        // chosen now.
        if (isUnchanged && !featureFlagService.isEnabled('enableTargetComments')) return false;
        const owner = dataOwner(store);
        if (!currentTarget || !owner) return false;
        const isIncluded = state.targetCommentIncludeInNarrative;
        const isStillOpen = openTargetAtCall(store);
        // The former text is looked up when the write's turn comes. If "A" and then "AB" are saved
        // quickly, the second write passes "A" as the text before it, not the empty one from its
        // own call.
        return enqueueDataCollectionWrite(async () => {
          // What the save before this one has stored is no text of somebody else.
          const { savedNoteText } = isStillOpen() ? store.getState() : state;
          const saved = await saveTargetNote(owner, currentTarget, text, isIncluded, savedNoteText.trim());
          // The draft goes in untrimmed as the saved text too, though the trimmed one was stored.
          // Otherwise a space typed at the end would vanish from the field on saving.
          if (saved) showSaved(isStillOpen, currentNoteDraft, currentNoteDraft);
          return saved;
        });
      }),

    saveTargetCommentEdit: (typed, shown) =>
      admitDataCollectionCommand(false, async () => {
        if (!guardDataCollectionWrite(store)) return false;
        const owner = dataOwner(store);
        const { currentTarget, currentNoteDraft, savedNoteText } = store.getState();
        if (!currentTarget || !owner) return false;
        const text = typed.trim();
        const isStillOpen = openTargetAtCall(store);
        // The caller may name the text that the edit was made from; without it, the saved text at
        // the call is taken.
        const saved = await enqueueDataCollectionWrite(() =>
          saveTargetObservationNoteEdit(owner.sessionId, currentTarget.id, text, shown ?? savedNoteText),
        );
        if (!saved) return false;
        // The draft at the call is compared here, not the edited text, which came as an argument.
        // A draft left alone is replaced by the edit; one changed during the save stays.
        showSaved(isStillOpen, currentNoteDraft, text);
        if (isStillOpen()) store.setState({ targetCommentEditedThisVisit: true });
        return true;
      }),

    setTargetCommentIncludeInNarrative: (targetCommentIncludeInNarrative) =>
      admitDataCollectionCommand(undefined, async () => {
        if (!guardDataCollectionWrite(store)) return;
        const owner = dataOwner(store);
        const { currentTarget, ...before } = store.getState();
        if (!currentTarget || !owner) return;
        const isStillOpen = openTargetAtCall(store);
        // Shown before the write, and taken back below if that fails.
        store.setState({ targetCommentIncludeInNarrative });
        try {
          await enqueueDataCollectionWrite(() =>
            setTargetNoteIncludeInNarrative(
              owner.sessionId,
              currentTarget.id,
              targetCommentIncludeInNarrative,
            ),
          );
        } catch (error) {
          log.warn('failed to save target comment narrative inclusion:', error);
          reportObservationSaveFailure(error);
          // The user hears of the failure in either case, but the old flag may go back only onto
          // the target it was read from.
          if (!isStillOpen()) return;
          store.setState({ targetCommentIncludeInNarrative: before.targetCommentIncludeInNarrative });
        }
      }),

    bumpTargetCommentsVersion,
  };
}

/** Tells whether the target that is open now still is. Another session may list the same one. */
function openTargetAtCall(store: DataCollectionStore): () => boolean {
  // Ids are compared, not objects: the open target is replaced by a new object whenever its
  // summary changes.
  const opened = store.getState();
  return () => {
    const { currentTarget, currentTargetEncounterAssignmentId: sessionId } = store.getState();
    return (
      currentTarget?.id === opened.currentTarget?.id &&
      sessionId === opened.currentTargetEncounterAssignmentId
    );
  };
}
