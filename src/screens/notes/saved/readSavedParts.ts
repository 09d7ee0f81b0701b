// Cuts a saved narrative into its headed parts. Those that stand exactly for a section of the template come with its fields
// and their answers.
import {
  isDataField,
  isPlainSection,
  type SectionEntry,
  sectionEntries,
  takesSeveralOptions,
} from '../../../services/notes/fields/noteFields';
import { type NoteResponses, responseList } from '../../../services/notes/fields/noteResponses';
import { type NoteTextSection, splitNoteSections } from '../../../services/notes/outline/classifyNoteLines';
import { matchOutlineSections } from '../../../services/notes/outline/matchOutlineSections';
import {
  isIdentifiedOutline,
  type NoteOutline,
  outlineForTemplate,
} from '../../../services/notes/outline/NoteOutline';
import { sectionTextVariants } from '../../../services/notes/outline/printedRows';
import { responsesByTitle, responsesFromOutline } from '../../../services/notes/outline/responsesFromOutline';
import { parseNoteOutline, parseNoteOutlineLoose } from '../../../services/notes/outline/storedNoteOutline';
import type { ConfiguredSection } from '../../../services/notes/template/configuredNoteTemplate';

export interface SavedPart extends NoteTextSection {
  /**
   * Set only where the answers print exactly the part's text; without it the part can be shown as
   * text alone.
   */
  readonly answered?: { readonly entry: SectionEntry; readonly responses: NoteResponses };
}

export interface SavedNarrative {
  readonly text: string;
  readonly narrativeJson: string | undefined;
  readonly templateId: string | undefined;
  readonly sections: readonly ConfiguredSection[];
}

/**
 * Splits the text first and then looks for answers part by part, so a part that fails a check is
 * still returned, in its place and with its text unchanged.
 */
export function readSavedParts({ text, narrativeJson, templateId, sections }: SavedNarrative): SavedPart[] {
  const full = parseNoteOutline(narrativeJson);
  // Only an outline that passes the full parse is fitted to the template. The loose parse is tried
  // when the full one gives nothing, not when the fitting does.
  const outline = full ? outlineForTemplate(full, templateId) : parseNoteOutlineLoose(narrativeJson);
  const parts = splitNoteSections(text, outline);
  if (!outline) return parts;
  const answersOf = answerReader(outline, sections);
  return parts.map((part) => {
    // Titles must be equal to the letter, and of several sections with the same title the first
    // one is taken.
    const entry = answersOf.entries.find(({ section }) => section.title === part.title);
    // One data field is enough to leave the whole part as text.
    if (!entry || entry.fields.some(isDataField)) return part;
    const responses = answersOf.read(entry);
    return isPrinted(part, entry, responses) ? { ...part, answered: { entry, responses } } : part;
  });
}

/**
 * Offers the sections that may be matched and a way to read their answers. An outline without
 * identification can be read by titles alone; an identified one is paired with the template's
 * sections first.
 */
function answerReader(outline: NoteOutline, sections: readonly ConfiguredSection[]) {
  if (!isIdentifiedOutline(outline)) {
    return {
      entries: sectionEntries(sections.filter(({ systemKey }) => !systemKey)),
      read: ({ section }: SectionEntry) => responsesByTitle([section], outline),
    };
  }
  const candidates = sections.filter(isPlainSection);
  // Kept as an array because `read` searches the pairs again for each part.
  const matches = [...matchOutlineSections(candidates, outline, {}, sections)];
  return {
    entries: sectionEntries(candidates),
    read(entry: SectionEntry): NoteResponses {
      // Sections are compared by reference, so the entries and the matches must both come from the
      // same `candidates` objects. Copying a section on the way would leave it without its
      // answers.
      const [outlineSection] = matches.find(([, match]) => match.section === entry.section) ?? [];
      // A section without a partner counts as unanswered; its part still qualifies if the text is
      // what an empty section prints.
      return outlineSection ? responsesFromOutline(outlineSection, entry) : {};
    },
  };
}

/** Text that was changed by hand is none of the section's any more. */
function isPrinted({ lines }: NoteTextSection, entry: SectionEntry, responses: NoteResponses): boolean {
  // An answer that the template no longer offers rules the part out: with options A and B, a
  // response of A and C fails even if the text would match.
  const areOffered = entry.fields
    .filter(takesSeveralOptions)
    .every(({ id, options = [] }) => responseList(responses[id]).every((option) => options.includes(option)));
  const text = lines.map((line) => line.text).join('\n');
  // The whole text has to equal one of the variants; a single added blank or line feed is enough
  // to make it hand-written.
  return areOffered && sectionTextVariants(entry, responses).includes(text);
}
