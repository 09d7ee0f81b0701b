// The state of the open narrative sheet: what is typed over its boxes, the answers of its sections, and saving them.
import { useEffect, useMemo, useRef, useState } from 'react';
import { Alert, AppState } from 'react-native';
import { setResponse } from '../../../services/notes/fields/noteResponses';
import type { AnswerChange } from '../fields/ConfiguredFieldList';
import {
  missingRequiredFields,
  REQUIRED_FIELDS_TITLE,
  requiredFieldsMessage,
} from '../fields/requiredFields';
import { useShownNote } from '../model/NoteContext';
import { showsParticipants } from '../model/NoteState';
import { openDrafts } from '../model/openDrafts';
import { saveNarrative } from '../model/saveNarrative';
import { sessionNoteLog } from '../model/sessionNoteLog';
import type { NarrativeSheet, OpenSheet } from './NarrativeSheet';
import { ReviewTextDraft } from './ReviewTextDraft';
import { savedOutline } from './savedOutline';
import { restoreTyped, type SheetContent, typedEntries } from './sheetContent';
import { printNarrative, workingBox } from './workingNarrative';

const log = sessionNoteLog.child('NarrativeModal');
const draftLog = sessionNoteLog.child('ReviewTextDraft');

/**
 * Everything shown derives from one content state: typed texts and answers go through workingBox
 * into working, and from there through printNarrative into the narrative that save stores. The
 * draft hook watches the same content.
 */
export function useNarrativeEditor(sheet: OpenSheet, onSaved: () => void) {
  const { note, state, sections } = useShownNote();
  const { boxes, configured, purpose } = sheet;
  // The initializer runs on the first render alone, so a different sheet handed to a mounted
  // editor would not replace what is typed. What an earlier draft held is already merged in here.
  const [content, setContent] = useState(() => restoreTyped(sheet));
  const { texts, responses } = content;
  const [isSaving, setIsSaving] = useState(false);
  // The ref changes at once, while isSaving waits for the next render. A second tap in between is
  // stopped by the ref; the state is for display.
  const isBusy = useRef(false);

  // texts runs parallel to boxes: the text at an index belongs to the box at that index.
  const working = useMemo(
    () => boxes.map((box, index) => workingBox(box, texts[index] ?? '')),
    [boxes, texts],
  );
  const narrative = useMemo(
    () => printNarrative({ boxes: working, configured }, responses),
    [working, configured, responses],
  );
  const draft = useReviewTextDraft(sheet, content);

  const close = () => note.show({ sheet: null });
  const discard = () => {
    log.note(`${purpose}: discarded`);
    void draft.clear();
    close();
  };

  const save = async () => {
    // This check comes before the lock is taken, so returning here leaves nothing to release.
    const missing = missingRequiredFields(configured?.sections ?? [], responses);
    if (missing.length > 0) {
      Alert.alert(REQUIRED_FIELDS_TITLE, requiredFieldsMessage(missing, 'saving'), [{ text: 'OK' }]);
      return;
    }
    if (isBusy.current) return;
    isBusy.current = true;
    setIsSaving(true);
    try {
      // Text and outline are built from the same working boxes and responses, so what is stored
      // beside the narrative matches its words.
      const isSaved = await saveNarrative(note, {
        text: narrative,
        outline: note.hasTemplates
          ? savedOutline({ boxes: working, configured }, responses, state.template?.templateId)
          : null,
        hasParticipants: showsParticipants(state, sections),
        ...(configured && { responses }),
      });
      // The draft goes only once the note is saved. A falsy result or an error leaves the sheet
      // open with its content and the draft in place.
      if (isSaved) {
        await draft.clear();
        close();
        onSaved();
      }
    } catch (error) {
      log.warn('onClose', error);
      Alert.alert('Error', 'Failed to save session note. Please try again.');
    }
    // Reached after success and after failure, since the catch doesn't rethrow; otherwise the
    // sheet could be neither saved again nor closed.
    isBusy.current = false;
    setIsSaving(false);
  };

  return {
    texts,
    responses,
    narrative,
    isSaving,
    // Changing from the current state keeps two edits that land before the same render. The array
    // is copied, so working sees a new texts and is built anew; an index outside the boxes would
    // throw.
    type: (index: number, text: string) =>
      setContent((current) => ({ ...current, texts: current.texts.with(index, text) })),
    answer: ((key, value) =>
      setContent((current) => ({
        ...current,
        responses: setResponse(current.responses, key, value),
      }))) satisfies AnswerChange,
    save,
    // Compares printed text with the sheet as it was opened, before any earlier draft. Typing a
    // word and deleting it again closes without a question, while a restored draft that alters the
    // print still asks.
    requestClose() {
      if (isBusy.current) return;
      if (narrative === printNarrative(sheet)) {
        close();
        return;
      }
      Alert.alert('Discard Changes?', 'Your unsaved edits to the session narrative will be lost.', [
        { text: 'Keep Editing', style: 'cancel' },
        { text: 'Discard', style: 'destructive', onPress: discard },
      ]);
    },
  };
}

function useReviewTextDraft(sheet: NarrativeSheet, content: SheetContent): ReviewTextDraft {
  const { note } = useShownNote();
  const { purpose } = sheet;
  // Made once per mounted sheet, and begun with the entries restored into content, so an earlier
  // draft counts as its starting point.
  const [draft] = useState(() => new ReviewTextDraft(note, typedEntries(sheet, content)));
  useEffect(() => draft.change(typedEntries(sheet, content)), [draft, sheet, content]);
  // Pending typing is written out when the app turns inactive or goes to the background, and when
  // the sheet unmounts. The draft is listed in openDrafts just as long as the sheet is mounted.
  useEffect(() => {
    const subscription = AppState.addEventListener('change', (next) => {
      if (next === 'active') return;
      draftLog.note(`${purpose}: the app left the foreground with the sheet open`);
      void draft.flush();
    });
    openDrafts.add(draft);
    return () => {
      openDrafts.delete(draft);
      subscription?.remove();
      void draft.flush();
    };
  }, [draft, purpose]);
  return draft;
}
