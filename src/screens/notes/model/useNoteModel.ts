// The note model of one session, told of everything that happens around it by the tab that people see.
import { type RefObject, useEffect, useMemo, useState } from 'react';
import { AppState } from 'react-native';
import { useStore } from 'zustand';
import { useInFront } from '../../../components/hooks/useInFront';
import { useOnNewDay } from '../../../components/hooks/useToday';
import { featureFlagService } from '../../../ground/flags/featureFlagService';
import { useSyncStore } from '../../../stores/useSyncStore';
import type { SessionNoteTabProps } from '../SessionNoteTabProps';
import { findNote, joinNote, leaveNote } from './openNotes';
import type { SessionNoteModel } from './SessionNoteModel';

export interface NoteTab {
  readonly tabId: string;
  /** The session that the tab shows, also after this one was left. */
  readonly shownId: RefObject<string>;
}

export function useNoteModel(props: SessionNoteTabProps, { tabId, shownId }: NoteTab): SessionNoteModel {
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
  const [note] = useState(() => findNote(sessionId, inputs));
  const isInFront = useInFront();
  const isSheetOpen = useStore(note.store, ({ sheet }) => sheet !== null);
  const lastSync = useSyncStore(({ lastSyncTimestamp }) => lastSyncTimestamp);

  useEffect(() => {
    joinNote(note);
    return () => {
      note.closeSheetOf(tabId);
      leaveNote(note, shownId.current !== note.sessionId);
    };
  }, [note, tabId, shownId]);

  useEffect(() => {
    if (isInFront) void note.changeInputs(inputs);
  }, [note, isInFront, inputs]);

  // Some notes can be written from the day of their session on.
  useOnNewDay(() => void note.reconsiderView());

  useEffect(() => {
    if (!isInFront || isSheetOpen) return;
    void note.catchUp();
    void note.refreshChecklist();
  }, [note, isInFront, isSheetOpen]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: a sync may have brought the template, a sheet delayed the look
  useEffect(() => {
    if (isInFront) void note.lookForTemplate();
  }, [note, isInFront, lastSync, isSheetOpen]);

  useEffect(() => {
    const subscription = AppState.addEventListener('change', (next) => {
      if (next !== 'active') note.drafts.saveInBackground();
    });
    return () => subscription?.remove();
  }, [note]);
  return note;
}
