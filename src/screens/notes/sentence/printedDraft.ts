// Between the stored form of a retyped sentence, its printed text with a sidecar, and the draft that is edited.
import type {
  NoteBlock,
  NoteBlockKind,
  NoteMark,
  NoteTextRun,
  PrintedNote,
} from '../../../services/notes/markup/noteBlocks';
import { parseFormattedNote } from '../../../services/notes/markup/parseFormattedNote';
import { printNoteBlocks } from '../../../services/notes/markup/printNoteBlocks';
import { type LineKind, type LineStyle, lineKindOf, type NoteDraft, splitDraftLines } from './NoteDraft';

/**
 * Only h, i and j come from the draft's styles here. draftFromPrinted leaves every other line at
 * p, so a bullet or number is told by its marker in the text.
 */
const BLOCK_KIND_BY_STYLE: Readonly<Record<LineKind, NoteBlockKind>> = {
  p: 'paragraph',
  h: 'heading1',
  i: 'heading2',
  j: 'heading3',
  b: 'bullet',
  n: 'numbered',
};

/** A sidecar that doesn't fit the text is ignored. */
export function draftFromPrinted(printed: string, fmt: string | null): NoteDraft {
  // Marks are stored by offset, so line ends must be normalised before anything is measured:
  // "a\r\nb" gets three entries per mark.
  const text = printed.replace(/\r\n?/g, '\n');
  const lines = splitDraftLines(text);
  const styles = lines.map((): LineStyle => 'p');
  const marks = {
    bold: Array<boolean>(text.length).fill(false),
    italic: Array<boolean>(text.length).fill(false),
  };
  // A parse that yields nothing leaves each line a paragraph without marks.
  for (const [index, { kind, segments }] of (parseFormattedNote(text, fmt) ?? []).entries()) {
    const line = lines[index];
    if (!line) continue;
    if (kind === 'h' || kind === 'i' || kind === 'j') styles[index] = kind;
    // Segments are laid from the line's end backwards, so a marker before them stays unmarked.
    // With the one segment "milk", "• milk" is marked from 2 to 6.
    let end = line.start + line.text.length;
    for (const segment of segments.toReversed()) {
      const start = end - segment.text.length;
      for (const mark of segment.marks) marks[mark].fill(true, start, end);
      end = start;
    }
  }
  return { text, styles, ...marks };
}

/** Blank lines never print. */
export function printedFromDraft(draft: NoteDraft): PrintedNote {
  const blocks = splitDraftLines(draft.text).flatMap((line, index): NoteBlock[] => {
    const content = line.text.slice(line.prefix);
    // Outer blanks are cut off by offset, since the marks are read by offset too. For "  hi " at
    // offset 0, start is 0 + 0 + 5 - 3 = 2 and end is 4.
    const start = line.start + line.prefix + content.length - content.trimStart().length;
    const end = start + content.trim().length;
    // This also drops an item that has a marker and no words.
    if (start >= end) return [];
    return [
      { kind: BLOCK_KIND_BY_STYLE[lineKindOf(draft, line, index)], content: cutRuns(draft, start, end) },
    ];
  });
  return blocks.length > 0 ? printNoteBlocks(blocks) : { printed: '', fmt: null };
}

/** Bold first. */
function marksAt({ bold, italic }: NoteDraft, offset: number): NoteMark[] {
  return [...(bold[offset] ? (['bold'] as const) : []), ...(italic[offset] ? (['italic'] as const) : [])];
}

/** Pieces of equal marks. */
export function cutRuns(draft: NoteDraft, start: number, end: number): NoteTextRun[] {
  const runs: NoteTextRun[] = [];
  for (let offset = start; offset < end; offset += 1) {
    const marks = marksAt(draft, offset);
    const unit = draft.text.charAt(offset);
    const last = runs.at(-1);
    // Comparing the joined names works because marksAt gives them in a fixed order.
    if (last && last.marks.join() === marks.join()) runs[runs.length - 1] = { text: last.text + unit, marks };
    else runs.push({ text: unit, marks });
  }
  return runs;
}
