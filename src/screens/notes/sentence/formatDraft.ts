// What the format toolbar does to a draft.
import type { NoteMark } from '../../../services/notes/markup/noteBlocks';
import {
  BULLET_MARKER,
  type EditedDraft,
  type LineKind,
  lineIndexAt,
  lineKindOf,
  type NoteDraft,
  normalizeSelection,
  renumberDraft,
  replaceDraftRange,
  splitDraftLines,
  type TextSelection,
} from './NoteDraft';

/** One UTF-16 unit: half of a pair is no word character. */
const WORD_CHARACTER_PATTERN = /^[\p{L}\p{N}'’-]$/u;

export type ChosenLineKind = Exclude<LineKind, 'p'>;

const MARKERS: Readonly<Partial<Record<ChosenLineKind, string>>> = { b: BULLET_MARKER, n: '1. ' };

/** A line at whose start the selection ends doesn't count. */
export function selectedLineIndexes({ text }: NoteDraft, selection: TextSelection): number[] {
  const { start, end } = normalizeSelection(selection, text);
  const first = lineIndexAt(text, start);
  const last = lineIndexAt(text, end > start ? end - 1 : end);
  return Array.from({ length: last - first + 1 }, (_, index) => first + index);
}

/** The kind that all selected lines have. */
export function selectedLineKind(draft: NoteDraft, selection: TextSelection): LineKind | null {
  const lines = splitDraftLines(draft.text);
  const kinds = selectedLineIndexes(draft, selection).map((index) => {
    const line = lines[index];
    return line ? lineKindOf(draft, line, index) : 'p';
  });
  return new Set(kinds).size === 1 ? (kinds[0] ?? null) : null;
}

/** Lines that all have the kind become paragraphs. */
export function applyLineKind(draft: NoteDraft, selection: TextSelection, kind: ChosenLineKind): EditedDraft {
  const isTurnedOff = selectedLineKind(draft, selection) === kind;
  const marker = (!isTurnedOff && MARKERS[kind]) || '';
  const style = isTurnedOff || kind === 'b' || kind === 'n' ? 'p' : kind;
  const lines = splitDraftLines(draft.text);
  const isCaret = selection.start === selection.end;
  let edited: EditedDraft = { draft, selection };
  // From the end, so that the starts of the lines before stay true.
  for (const index of selectedLineIndexes(draft, selection).toReversed()) {
    const { start = 0, prefix = 0 } = lines[index] ?? {};
    edited = replaceDraftRange(edited.draft, start, prefix, marker, edited.selection);
    edited = { ...edited, draft: { ...edited.draft, styles: edited.draft.styles.with(index, style) } };
    // A caret before the marker would have the next words typed there.
    const caret = Math.max(edited.selection.start, start + marker.length);
    if (isCaret) edited = { ...edited, selection: { start: caret, end: caret } };
  }
  return renumberDraft(edited.draft, edited.selection);
}

/** The selected text, or the word at the caret, without list markers. */
export function markTargetPositions({ text }: NoteDraft, selection: TextSelection): number[] {
  let { start, end } = normalizeSelection(selection, text);
  if (start === end) {
    while (WORD_CHARACTER_PATTERN.test(text.charAt(start - 1))) start -= 1;
    while (WORD_CHARACTER_PATTERN.test(text.charAt(end))) end += 1;
  }
  return splitDraftLines(text).flatMap((line) => {
    const first = Math.max(start, line.start + line.prefix);
    const length = Math.min(end, line.start + line.text.length) - first;
    return Array.from({ length: Math.max(0, length) }, (_, index) => first + index);
  });
}

export function isMarkOn(draft: NoteDraft, selection: TextSelection, mark: NoteMark): boolean {
  const positions = markTargetPositions(draft, selection);
  return positions.length > 0 && positions.every((position) => draft[mark][position]);
}

export function toggleMark(draft: NoteDraft, selection: TextSelection, mark: NoteMark): NoteDraft {
  const isMarked = !isMarkOn(draft, selection, mark);
  const marks = [...draft[mark]];
  for (const position of markTargetPositions(draft, selection)) marks[position] = isMarked;
  return { ...draft, [mark]: marks };
}
