// Turns a saved narrative back into what it was written in: sections that are answered as fields, and boxes of text for all
// else. Text that the fields would not print again stays in its box, so that saving loses nothing.
import { SESSION_SUMMARY_TITLE, splitNoteSections } from '../../../services/notes/outline/classifyNoteLines';
import { isIdentifiedOutline } from '../../../services/notes/outline/NoteOutline';
import type { NotePart, PreparedNarrative, SavedNote } from './NarrativeSheet';
import { rebuildByOutline } from './rebuildByOutline';
import { rebuildByTitle } from './rebuildByTitle';

export function prepareEdit(note: SavedNote, hasSections: boolean): PreparedNarrative {
  const { text, outline } = note;
  if (!hasSections || !(outline || hasSummaryHeading(text))) return { boxes: [{ title: null, text }] };
  const parts = joinTypedHeadings(splitNoteSections(text, outline));
  return outline && isIdentifiedOutline(outline)
    ? rebuildByOutline(note, outline, parts)
    : rebuildByTitle(note, parts);
}

/** Nothing is saved under a heading without text: a line that looks like one was typed. */
function joinTypedHeadings(parts: readonly NotePart[]): NotePart[] {
  const joined: NotePart[] = [];
  for (const part of parts) {
    const last = joined.at(-1);
    if (part.text || !last) joined.push(part);
    else joined[joined.length - 1] = { ...last, text: `${last.text}\n\n${part.title}:` };
  }
  return joined;
}

const hasSummaryHeading = (text: string): boolean =>
  text.split('\n').some((line) => line.trim().toLowerCase() === `${SESSION_SUMMARY_TITLE}:`.toLowerCase());
