// Rebuilds a narrative whose outline doesn't say what its parts came from: by their titles, where a section's answers print
// the part's text.
import {
  hasNoOptions,
  isPlainSection,
  sectionEntries,
  sectionFields,
} from '../../../services/notes/fields/noteFields';
import { type NoteResponses, responseList } from '../../../services/notes/fields/noteResponses';
import { SESSION_SUMMARY_TITLE } from '../../../services/notes/outline/classifyNoteLines';
import { responsesByTitle } from '../../../services/notes/outline/responsesFromOutline';
import type { ConfiguredSection } from '../../../services/notes/template/configuredNoteTemplate';
import { answeredPart, isPrintedBy, typedRows } from './answeredPart';
import type { NotePart, PreparedNarrative, SavedNote } from './NarrativeSheet';

export function rebuildByTitle(
  { sections, responses: ownResponses, outline, items }: SavedNote,
  parts: readonly NotePart[],
): PreparedNarrative {
  // A section with built-in parts prints no answers of its own.
  const candidates = sections.filter((section) => !section.systemKey && isPlainSection(section));
  // Older notes began with the summary, without a heading.
  const firstTitle = parts.some(({ title }) => title === SESSION_SUMMARY_TITLE)
    ? null
    : SESSION_SUMMARY_TITLE;
  const toBox = ({ title, text }: NotePart) => ({
    title: title ?? firstTitle,
    text,
    stored: outline?.sections.find((section) => section.title === title),
  });
  const isUnreadable = !outline && hasRealAnswer(ownResponses, candidates);
  if (candidates.length === 0 || isUnreadable) return { boxes: parts.map(toBox) };

  const hasOwn = Object.keys(ownResponses).length > 0;
  const responses = hasOwn || !outline ? ownResponses : responsesByTitle(candidates, outline);
  const claims = new Map<number, ConfiguredSection>();
  for (const entry of sectionEntries(candidates)) {
    const index = parts.findIndex((part, at) => !claims.has(at) && isPrintedBy(part, entry, responses));
    if (index >= 0) claims.set(index, entry.section);
  }
  const boxes = parts.flatMap((part, order) => (claims.has(order) ? [] : { ...toBox(part), order }));
  const claimed = new Set(claims.values());
  // A section whose text stays in a box, or whose answers belong to another one, would print twice.
  const answered = candidates.filter(
    (section) =>
      claimed.has(section) ||
      !(boxes.some(({ title }) => title === section.title) || isAnswered(section, responses)),
  );
  if (answered.length === 0) return { boxes };
  return { boxes, configured: answeredPart({ sections: answered, responses, items }, parts, claims) };
}

const isAnswered = (section: ConfiguredSection, responses: NoteResponses): boolean =>
  typedRows(sectionFields(section), responses).length > 0;

/** What a choice field without options holds is none. */
function hasRealAnswer(responses: NoteResponses, sections: readonly ConfiguredSection[]): boolean {
  const unanswerable = sections.flatMap(({ fields }) => fields.filter(hasNoOptions)).map(({ id }) => id);
  return Object.entries(responses).some(
    ([key, answer]) => !unanswerable.includes(key) && responseList(answer).length > 0,
  );
}
