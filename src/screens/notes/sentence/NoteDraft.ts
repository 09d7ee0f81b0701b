// A retyped sentence as it is being edited: its text, a style for each line, and for each UTF-16 unit whether it is bold or
// italic. Whether a line is a list item is told by the marker it begins with.
import type { NoteMark } from '../../../services/notes/markup/noteBlocks';

/** Paragraph or one of three headings. */
export type LineStyle = 'p' | 'h' | 'i' | 'j';
export type ListKind = 'b' | 'n';
export type LineKind = LineStyle | ListKind;

export interface NoteDraft extends Readonly<Record<NoteMark, readonly boolean[]>> {
  readonly text: string;
  readonly styles: readonly LineStyle[];
}

export interface TextSelection {
  readonly start: number;
  readonly end: number;
}

export interface EditedDraft {
  readonly draft: NoteDraft;
  readonly selection: TextSelection;
}

export interface NoteDraftLine {
  readonly start: number;
  /** Without its line feed. */
  readonly text: string;
  /** Length of the list marker. */
  readonly prefix: number;
}

export const BULLET_MARKER = '• ';
export const LIST_PREFIX_PATTERN = /^(?:• |[1-9]\d*\. )/;

export function splitDraftLines(text: string): NoteDraftLine[] {
  let start = 0;
  return text.split('\n').map((line) => {
    const prefix = LIST_PREFIX_PATTERN.exec(line)?.[0].length ?? 0;
    const draftLine = { start, text: line, prefix };
    start += line.length + 1;
    return draftLine;
  });
}

export function lineKindOf({ styles }: NoteDraft, { text, prefix }: NoteDraftLine, index: number): LineKind {
  if (prefix > 0) return text.startsWith(BULLET_MARKER) ? 'b' : 'n';
  return styles[index] ?? 'p';
}

export const lineIndexAt = (text: string, offset: number): number =>
  text.slice(0, offset).split('\n').length - 1;

export function normalizeSelection({ start, end }: TextSelection, text: string): TextSelection {
  const clamp = (offset: number) => Math.max(0, Math.min(offset, text.length));
  return { start: clamp(Math.min(start, end)), end: clamp(Math.max(start, end)) };
}

/** Inserted text is unmarked. The styles stay: callers keep the number of lines. */
export function replaceDraftRange(
  draft: NoteDraft,
  at: number,
  length: number,
  inserted: string,
  selection: TextSelection,
): EditedDraft {
  const unmarked = Array<boolean>(inserted.length).fill(false);
  const spliceMarks = (marks: readonly boolean[]) => marks.toSpliced(at, length, ...unmarked);
  const move = (offset: number) => {
    if (offset <= at) return offset;
    return offset >= at + length ? offset + inserted.length - length : at + inserted.length;
  };
  return {
    draft: {
      text: draft.text.slice(0, at) + inserted + draft.text.slice(at + length),
      styles: draft.styles,
      bold: spliceMarks(draft.bold),
      italic: spliceMarks(draft.italic),
    },
    selection: { start: move(selection.start), end: move(selection.end) },
  };
}

/** Gives numbered lines their numbers; every other line starts anew. */
export function renumberDraft(draft: NoteDraft, selection: TextSelection): EditedDraft {
  let edited: EditedDraft = { draft, selection };
  let number = 0;
  for (let index = 0; index < draft.text.split('\n').length; index += 1) {
    const line = splitDraftLines(edited.draft.text)[index];
    if (!line || lineKindOf(edited.draft, line, index) !== 'n') {
      number = 0;
      continue;
    }
    number += 1;
    const marker = `${number}. `;
    if (line.text.slice(0, line.prefix) === marker) continue;
    edited = replaceDraftRange(edited.draft, line.start, line.prefix, marker, edited.selection);
  }
  return edited;
}
