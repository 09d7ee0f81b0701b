// The sections of a saved narrative that are edited as fields.
import { isDataField, type SectionEntry, sectionEntries } from '../../../services/notes/fields/noteFields';
import { type NoteResponses, setResponse } from '../../../services/notes/fields/noteResponses';
import { SESSION_SUMMARY_TITLE } from '../../../services/notes/outline/classifyNoteLines';
import { fieldRows, type PrintedRow, sectionTextVariants } from '../../../services/notes/outline/printedRows';
import { sectionPositions } from '../../../services/notes/outline/sectionPositions';
import type {
  ConfiguredField,
  ConfiguredSection,
} from '../../../services/notes/template/configuredNoteTemplate';
import type { ConfiguredPart, NotePart } from './NarrativeSheet';

/** `places`: by index of a part of the narrative, the section that stands for it. */
export function answeredPart(
  { sections, responses, items }: Omit<ConfiguredPart, 'positions'>,
  parts: readonly NotePart[],
  places: ReadonlyMap<number, ConfiguredSection>,
): ConfiguredPart {
  // What a field would fill in beyond the saved text was emptied, or wasn't there yet.
  const emptied = sectionEntries(sections).flatMap((entry) => {
    const [index = -1] = [...places].find(([, section]) => section === entry.section) ?? [];
    const part = parts[index];
    const isAsSaved = part !== undefined && isPrintedBy(part, entry, responses);
    return entry.fields.filter(
      (field) =>
        isDataField(field) &&
        responses[field.id] === undefined &&
        !(isAsSaved && fieldRows([field], responses).length > 0),
    );
  });
  return {
    sections,
    responses: emptied.reduce((kept, { id }) => setResponse(kept, id, ''), responses),
    positions: sectionPositions(sections, places),
    items,
  };
}

export function isPrintedBy(
  { title, text }: NotePart,
  entry: SectionEntry,
  responses: NoteResponses,
): boolean {
  return (
    title === entry.section.title &&
    title !== SESSION_SUMMARY_TITLE &&
    sectionTextVariants(entry, responses).some((variant) => variant?.trim() === text)
  );
}

/** Without what the session fills in. */
export const typedRows = (fields: readonly ConfiguredField[], responses: NoteResponses): PrintedRow[] =>
  fieldRows(fields, responses).filter(({ field, retyped }) => retyped || !isDataField(field));
