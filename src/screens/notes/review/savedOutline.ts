// The outline that is stored beside a saved narrative, so that the note opens in its sections again.
import { isPlainSection } from '../../../services/notes/fields/noteFields';
import type { NoteResponses } from '../../../services/notes/fields/noteResponses';
import type { OutlineSection } from '../../../services/notes/outline/NoteOutline';
import { noteBoxOrder } from '../../../services/notes/outline/noteTextItems';
import { outlineSection } from '../../../services/notes/outline/outlineOfRows';
import { fieldRows } from '../../../services/notes/outline/printedRows';
import { serializeNoteOutline } from '../../../services/notes/outline/storedNoteOutline';
import type { PreparedNarrative } from './NarrativeSheet';

/** Null when nothing of the narrative came from configured sections. */
export function savedOutline(
  { boxes, configured }: PreparedNarrative,
  responses: NoteResponses,
  templateId: string | undefined,
): string | null {
  const sections = noteBoxOrder(boxes, configured).flatMap((place): OutlineSection[] => {
    if ('box' in place) return place.box.stored && place.box.text.trim() ? [place.box.stored] : [];
    const { answered } = place;
    const rows = isPlainSection(answered.section)
      ? fieldRows(answered.fields, responses, configured?.items)
      : [];
    return rows.length > 0 ? [outlineSection(answered, rows)] : [];
  });
  return sections.length > 0 ? serializeNoteOutline({ ...(templateId && { templateId }), sections }) : null;
}
