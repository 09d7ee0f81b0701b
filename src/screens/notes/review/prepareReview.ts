// Turns the note form into what the narrative sheet shows for review.
import { isPlainSection, sectionEntries } from '../../../services/notes/fields/noteFields';
import { composePlainNarrative } from '../../../services/notes/narrative/composePlainNarrative';
import type { SessionDataSentences } from '../../../services/notes/narrative/sessionDataSentences';
import { outlineSection } from '../../../services/notes/outline/outlineOfRows';
import {
  fieldRows,
  printsAsSingleField,
  sectionText,
  singleRowPrefix,
} from '../../../services/notes/outline/printedRows';
import type { ConfiguredSection } from '../../../services/notes/template/configuredNoteTemplate';
import { isConfiguredNote, isPlainNote, type NoteState } from '../model/NoteState';
import type { NarrativeBox, PreparedNarrative } from './NarrativeSheet';

export function prepareReview(
  state: NoteState,
  sections: readonly ConfiguredSection[],
  items: SessionDataSentences,
): PreparedNarrative {
  if (isPlainNote(state)) return { boxes: [{ title: null, text: state.narrativeText }] };
  if (!isConfiguredNote(state)) {
    // If nothing can be composed from the session, the narrative already in the state is shown.
    const text = composePlainNarrative(state.templateType, items, state) || state.narrativeText;
    return { boxes: [{ title: null, text }] };
  }
  // Plain sections stay editable as fields, and the others are printed into boxes. Each box
  // carries the order of its section, since the two lists no longer show how they were
  // interleaved.
  const answered = sections.filter(isPlainSection);
  const structural = sections.filter((section) => !isPlainSection(section));
  const boxes = sectionEntries(structural).map((entry): NarrativeBox => {
    const { section, fields } = entry;
    const { title, order } = section;
    const rows = fieldRows(fields, state.responses, items);
    const text = sectionText(rows, printsAsSingleField(section, fields, rows), title);
    // An empty section keeps its box, marked as unanswered and without stored rows, so that the
    // sheet can show the gap.
    if (!text) return { title, order, text: '', unanswered: true };
    const stored = outlineSection(entry, rows);
    return { title, order, text, stored, rowPrefix: singleRowPrefix(stored.fields, title, text) };
  });
  // The key is left out when there are no plain sections, so code that reads it has to allow for
  // undefined. Responses are passed on whole, including those of the sections in boxes.
  return {
    boxes,
    ...(answered.length > 0 && { configured: { sections: answered, responses: state.responses, items } }),
  };
}
