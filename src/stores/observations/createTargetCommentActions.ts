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
import type { DataCollectionStore, TargetCommentActions } from './DataCollectionState';
import { admitDataCollectionCommand, dataOwner, guardDataCollectionWrite } from './writeGuard';

const log = logger.child('DataCollectionStore');

export function createTargetCommentActions(store: DataCollectionStore): TargetCommentActions {
  const bumpTargetCommentsVersion = () =>
    store.setState({ targetCommentsVersion: store.getState().targetCommentsVersion + 1 });
  /** What was typed since the save began stays. */
  const showSaved = (targetId: string, typed: string, savedNoteText: string) => {
    bumpTargetCommentsVersion();
    if (!isStillOpen(store, targetId)) return;
    const hasTypedOn = store.getState().currentNoteDraft !== typed;
    store.setState({ savedNoteText, ...(!hasTypedOn && { currentNoteDraft: savedNoteText }) });
  };

  return {
    setCurrentNoteDraft: (currentNoteDraft) => store.setState({ currentNoteDraft }),

    saveCurrentTargetNote: () =>
      admitDataCollectionCommand(false, async () => {
        if (!guardDataCollectionWrite(store)) return false;
        const { currentNoteDraft, savedNoteText, currentTarget, ...state } = store.getState();
        const text = currentNoteDraft.trim();
        const isUnchanged = text === savedNoteText.trim();
        if (isUnchanged && !featureFlagService.isEnabled('enableTargetComments')) return false;
        const owner = dataOwner(store);
        if (!currentTarget || !owner) return false;
        const isSaved = await enqueueDataCollectionWrite(() =>
          saveTargetNote(owner, currentTarget, text, state.targetCommentIncludeInNarrative),
        );
        if (isSaved) showSaved(currentTarget.id, currentNoteDraft, text);
        return isSaved;
      }),

    saveTargetCommentEdit: (typed) =>
      admitDataCollectionCommand(false, async () => {
        if (!guardDataCollectionWrite(store)) return false;
        const owner = dataOwner(store);
        const { currentTarget, currentNoteDraft } = store.getState();
        if (!currentTarget || !owner) return false;
        const text = typed.trim();
        const isSaved = await enqueueDataCollectionWrite(() =>
          saveTargetObservationNoteEdit(owner.sessionId, currentTarget.id, text),
        );
        if (!isSaved) return false;
        showSaved(currentTarget.id, currentNoteDraft, text);
        if (isStillOpen(store, currentTarget.id)) store.setState({ targetCommentEditedThisVisit: true });
        return true;
      }),

    setTargetCommentIncludeInNarrative: (targetCommentIncludeInNarrative) =>
      admitDataCollectionCommand(undefined, async () => {
        if (!guardDataCollectionWrite(store)) return;
        const owner = dataOwner(store);
        const { currentTarget, ...before } = store.getState();
        if (!currentTarget || !owner) return;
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
          if (!isStillOpen(store, currentTarget.id)) return;
          store.setState({ targetCommentIncludeInNarrative: before.targetCommentIncludeInNarrative });
        }
      }),

    bumpTargetCommentsVersion,
  };
}

const isStillOpen = (store: DataCollectionStore, targetId: string): boolean =>
  store.getState().currentTarget?.id === targetId;
