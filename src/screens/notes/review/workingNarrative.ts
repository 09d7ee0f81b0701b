// The narrative as it stands in the sheet while it is edited.
import { isEffectivelyRequired, sectionFields } from '../../../services/notes/fields/noteFields';
import type { NoteResponses } from '../../../services/notes/fields/noteResponses';
import { joinNoteSections, noteTextItems } from '../../../services/notes/outline/noteTextItems';
import { fieldRows } from '../../../services/notes/outline/printedRows';
import { retypeSection } from '../../../services/notes/outline/retypeSection';
import type {
  ConfiguredField,
  ConfiguredSection,
} from '../../../services/notes/template/configuredNoteTemplate';
import type { ConfiguredPart, NarrativeBox, PreparedNarrative } from './NarrativeSheet';

export const printNarrative = (
  { boxes, configured }: PreparedNarrative,
  responses: NoteResponses = configured?.responses ?? {},
): string => joinNoteSections(noteTextItems(boxes, configured, responses));

/** What is typed behind the labels of the stored fields becomes their values. */
export function workingBox(box: NarrativeBox, text: string): NarrativeBox {
  const { stored, rowPrefix } = box;
  const [field] = stored?.fields ?? [];
  if (text === box.text || !stored || !field) return { ...box, text };
  if (rowPrefix === undefined || !text.startsWith(rowPrefix)) {
    return { ...box, text, stored: retypeSection(stored, box.text, text) };
  }
  const value = text.slice(rowPrefix.length).trim();
  return { ...box, text, stored: { ...stored, fields: [{ ...field, value }] } };
}

/** A review leaves out what needn't be answered. What was answered as it began stays while it is typed anew. */
export function reviewedFields(
  section: ConfiguredSection,
  { responses: opened, items }: ConfiguredPart,
  responses: NoteResponses,
): ConfiguredField[] {
  const prints = (field: ConfiguredField, answers: NoteResponses) =>
    fieldRows([field], answers, items).length > 0;
  return sectionFields(section).filter(
    (field) => isEffectivelyRequired(field) || prints(field, opened) || prints(field, responses),
  );
}
