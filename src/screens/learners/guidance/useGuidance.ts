// Holds the open form of the guidance card and runs its writes, one at a time.
import { useEffect, useRef, useState } from 'react';
import { Alert } from 'react-native';
import { useBusyHold } from '../../../components/hooks/useBusyHold';
import { useEventCallback } from '../../../components/hooks/useEventCallback';
import { useLeaveGuard } from '../../../components/hooks/useLeaveGuard';
import type { CareTeamNote } from '../../../queries/learners/careTeamNotes';
import {
  careTeamNoteErrorMessage,
  careTeamNoteFailureOf,
} from '../../../services/learners/CareTeamNoteWriteError';
import {
  createCareTeamNote,
  deleteCareTeamNote,
  updateCareTeamNote,
} from '../../../services/learners/careTeamNoteWrites';
import { useAuthStore } from '../../../stores/auth/useAuthStore';
import type { BcbaGuidanceCardProps } from './BcbaGuidanceCard';
import { asNewGuidance, canSaveGuidanceDraft, type GuidanceDraft, newGuidanceDraft } from './guidanceDraft';
import { askToDropGuidance, holdUnsavedGuidance } from './leaveLearner';

/**
 * The three picked fields pass through to the card unchanged, so their types are taken from it.
 */
interface GuidanceOptions extends Pick<BcbaGuidanceCardProps, 'notes' | 'knownAs' | 'canAdd'> {
  readonly patientId: string;
  /** Reads the notes again. */
  readonly reload: () => Promise<unknown>;
}

const NOT_SAVED = 'Guidance not saved';

/**
 * A draft begins in `open`, is replaced on every change and ends by cancelling, a finished save,
 * another learner or the loss of its note. Deleting goes its own way and doesn't touch the draft.
 */
export function useGuidance(options: GuidanceOptions): BcbaGuidanceCardProps {
  const { patientId, notes, canAdd, reload } = options;
  const currentContactId = useAuthStore((state) => state.userId);
  const [draft, setDraft] = useState<GuidanceDraft | null>(null);
  // The draft as it was when its form opened, and for which learner. Typed text is recognized by
  // identity: as soon as `draft` is another object, there is something to lose.
  const [opened, setOpened] = useState<{ of: string; draft: GuidanceDraft } | null>(null);
  const [isSaving, setIsSaving] = useState(false);
  // A ref and not the state, because it changes at once: a second press before the next render
  // would still see `isSaving` as false.
  const isWriting = useRef(false);
  // Typed text stays in view also when its author may add no more.
  const hasUnsavedText = draft !== null && draft !== opened?.draft && opened?.of === patientId;
  // Without the right to add, an untouched form disappears, while one with typed text stays.
  const shownDraft = canAdd || hasUnsavedText ? draft : null;
  useBusyHold(shownDraft !== null);
  useLeaveGuard(hasUnsavedText, askToDropGuidance);
  // The hold's own release function is returned as the cleanup, so the hold ends when the text is
  // saved or dropped, the learner changes or the screen goes.
  useEffect(() => (hasUnsavedText ? holdUnsavedGuidance(patientId) : undefined), [hasUnsavedText, patientId]);

  const open = (note?: CareTeamNote) => {
    const fresh = newGuidanceDraft(note);
    setOpened({ of: patientId, draft: fresh });
    setDraft(fresh);
  };
  // Closes only the form that was saved. If another draft has taken its place during the write,
  // the request ids differ and it stays open.
  const close = ({ requestId }: GuidanceDraft) =>
    setDraft((current) => (current?.requestId === requestId ? null : current));
  // biome-ignore lint/correctness/useExhaustiveDependencies: the form belongs to one learner
  useEffect(() => () => setDraft(null), [patientId]);
  const editedNoteId = draft?.noteId ?? null;
  // Only a list that was read can prove this. With null or undefined notes the comparison gives
  // false, while an empty list gives true for any edited note.
  const isGone = editedNoteId !== null && notes?.every(({ id }) => id !== editedNoteId) === true;
  /** The note is gone, but not what was typed: a new note can be made of it. */
  const leaveNote = useEventCallback((edited: GuidanceDraft) => {
    // The loss can be noticed both by a failed save and by newly read notes. After the first
    // report the draft is null or has a new request id, so a second one for the same form ends
    // here.
    if (draft?.requestId !== edited.requestId) return;
    const keepsText = edited !== opened?.draft;
    setDraft(keepsText ? asNewGuidance(edited) : null);
    Alert.alert(NOT_SAVED, careTeamNoteErrorMessage('gone', keepsText));
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each note
  useEffect(() => {
    if (isGone && draft) leaveNote(draft);
  }, [isGone]);

  const save = useEventCallback(async () => {
    // The check is repeated here, whatever state the button was in.
    if (!draft || !canSaveGuidanceDraft(draft) || isWriting.current) return;
    isWriting.current = true;
    setIsSaving(true);
    const { noteId, requestId, title, body } = draft;
    try {
      // Only a new note needs the request id; an update is addressed by its note id.
      if (noteId === null) await createCareTeamNote(patientId, requestId, title, body);
      else await updateCareTeamNote(patientId, noteId, title, body);
      // Reading again isn't awaited, so the form closes and saving ends without waiting for the
      // list.
      close(draft);
      void reload();
    } catch (error) {
      const reason = careTeamNoteFailureOf(error);
      if (reason === 'gone') {
        // Comes before the reload: by then the draft no longer points to the missing note. After
        // any other failure the draft stays as it is, and another try sends the same request id.
        leaveNote(draft);
        void reload();
      } else {
        Alert.alert(NOT_SAVED, careTeamNoteErrorMessage(reason, true));
      }
    } finally {
      isWriting.current = false;
      setIsSaving(false);
    }
  });

  const remove = async (note: CareTeamNote) => {
    try {
      await deleteCareTeamNote(patientId, note.id);
    } catch (error) {
      const reason = careTeamNoteFailureOf(error);
      // A note that is already gone is what the user wanted, so no alert is shown. The list is
      // read again in every case.
      if (reason !== 'gone') Alert.alert('Guidance not deleted', careTeamNoteErrorMessage(reason, false));
    }
    void reload();
  };
  // Nothing is deleted until the destructive button is pressed; the card's `onDelete` only opens
  // this question.
  const askToRemove = (note: CareTeamNote) =>
    Alert.alert(
      'Delete note?',
      `${note.title ? `‘${note.title}’` : 'This guidance'} will be removed for the whole care team, including behavior technicians.`,
      [
        { text: 'Cancel', style: 'cancel' },
        { text: 'Delete', style: 'destructive', onPress: () => void remove(note) },
      ],
    );

  return {
    notes,
    knownAs: options.knownAs,
    canAdd,
    currentContactId,
    draft: shownDraft,
    isSaving,
    // Wrapped so that an argument from the press handler can't be taken for a note to edit.
    onAdd: () => open(),
    onEdit: open,
    onDelete: askToRemove,
    onDraftChange: setDraft,
    onCancel: () => setDraft(null),
    onSave: () => void save(),
    onReload: reload,
  };
}
