// Rebuilds a narrative whose outline doesn't say what its parts came from: by their titles, where a section's answers print
// the part's text.
import {
  hasNoOptions,
  type SectionEntry,
  sectionEntries,
} from '../../../services/session/notes/fields/noteFields';
import { type NoteResponses, responseList } from '../../../services/session/notes/fields/noteResponses';
import { SESSION_SUMMARY_TITLE } from '../../../services/session/notes/outline/classifyNoteLines';
import { sectionTextVariants } from '../../../services/session/notes/outline/printedRows';
import { responsesByTitle } from '../../../services/session/notes/outline/responsesFromOutline';
import type { ConfiguredSection } from '../../../services/session/notes/template/configuredNoteTemplate';
import type { PreparedNarrative } from './NarrativeSheet';
import type { NotePart, SavedNote } from './prepareEdit';

/**
 * Each section entry claims the first free part that has its title and prints its text. Claimed
 * parts come back as configured sections, and the remaining parts as plain boxes in their old
 * order.
 */
export function rebuildByTitle(
  { sections, responses: ownResponses, outline, items }: SavedNote,
  parts: readonly NotePart[],
): PreparedNarrative {
  const candidates = sections.filter(({ systemKey }) => !systemKey);
  const toBox = ({ title, text }: NotePart) => ({ title: title ?? SESSION_SUMMARY_TITLE, text });
  // With real answers but no outline, nothing is matched and each part stays a box.
  const isUnreadable = !outline && hasRealAnswer(ownResponses, candidates);
  if (candidates.length === 0 || isUnreadable) return { boxes: parts.map(toBox) };

  const hasOwn = Object.keys(ownResponses).length > 0;
  // The note's own answers win over those read from the outline, even if there is just one.
  const responses = hasOwn || !outline ? ownResponses : responsesByTitle(candidates, outline);
  const claims = new Map<NotePart, ConfiguredSection>();
  for (const entry of sectionEntries(candidates)) {
    const part = parts.find(
      (candidate) => !claims.has(candidate) && isPrintedBy(candidate, entry, responses),
    );
    // A claimed part is skipped by later entries, so two sections with the same title can't both
    // take one part.
    if (part) claims.set(part, entry.section);
  }
  const boxes = parts.filter((part) => !claims.has(part));
  // With parts A, B, C and sections A, B, D where only A matches, the boxes are B and C. A is kept
  // as claimed and D because no box has its title, while B is left out.
  const claimed = new Set(claims.values());
  // A section whose text stays in a box would print twice.
  const answered = candidates.filter(
    (section) => claimed.has(section) || !boxes.some(({ title }) => title === section.title),
  );
  return {
    boxes: boxes.map(toBox),
    ...(answered.length > 0 && { configured: { sections: answered, responses, items } }),
  };
}

/**
 * Only the variant is trimmed, so `text` has to come without outer whitespace to match.
 */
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

/** What a choice field without options holds is none. */
function hasRealAnswer(responses: NoteResponses, sections: readonly ConfiguredSection[]): boolean {
  // Leaves such fields out by id, so a value left under one doesn't count as an answer.
  const unanswerable = sections.flatMap(({ fields }) => fields.filter(hasNoOptions)).map(({ id }) => id);
  return Object.entries(responses).some(
    ([key, answer]) => !unanswerable.includes(key) && responseList(answer).length > 0,
  );
}
