// The note model of one session, told of everything that happens around it while the tab shows it.
import { type RefObject, useEffect, useMemo, useState } from 'react';
import { AppState } from 'react-native';
import { useStore } from 'zustand';
import { featureFlagService } from '../../../ground/flags/featureFlagService';
import { useSyncStore } from '../../../stores/useSyncStore';
import type { SessionNoteTabProps } from '../SessionNoteTabProps';
import { SessionNoteModel } from './SessionNoteModel';

/** `shownId`: the session that the tab shows, also after this one was left. */
export function useNoteModel(props: SessionNoteTabProps, shownId: RefObject<string>): SessionNoteModel {
  const {
    encounterAssignmentId: sessionId,
    session,
    hasCollectedObservations = false,
    isOwner = true,
  } = props;
  const hasTemplates = featureFlagService.isEnabled('enableBrevanNoteTemplates');
  const inputs = useMemo(
    () => ({ session, hasCollectedObservations, isOwner, hasTemplates }),
    [session, hasCollectedObservations, isOwner, hasTemplates],
  );
  const [note] = useState(() => new SessionNoteModel(sessionId, inputs));
  const isSheetOpen = useStore(note.store, ({ sheet }) => sheet !== null);
  const lastSync = useSyncStore(({ lastSyncTimestamp }) => lastSyncTimestamp);

  useEffect(() => {
    void note.load();
    return () => note.leave(shownId.current !== note.sessionId);
  }, [note, shownId]);

  useEffect(() => void note.changeInputs(inputs), [note, inputs]);

  useEffect(() => {
    if (!isSheetOpen) void note.catchUp();
  }, [note, isSheetOpen]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: a sync may have brought the template, a sheet delayed the look
  useEffect(() => void note.lookForTemplate(), [note, lastSync, isSheetOpen]);

  useEffect(() => {
    const subscription = AppState.addEventListener('change', (next) => {
      if (next !== 'active') note.drafts.saveInBackground();
    });
    return () => subscription?.remove();
  }, [note]);
  return note;
}
