// Carries what was typed into the text box over into the draft. The box reports only its new text: what was replaced is
// told by what was selected, and by where the caret stands now.
import {
  BULLET_MARKER,
  type EditedDraft,
  type LineStyle,
  lineIndexAt,
  type NoteDraft,
  normalizeSelection,
  renumberDraft,
  replaceDraftRange,
  splitDraftLines,
  type TextSelection,
} from './NoteDraft';

interface TypedChange {
  readonly from: number;
  /** Where the replaced text ended. */
  readonly oldEnd: number;
  readonly inserted: string;
}

export function applyTypedChange(
  draft: NoteDraft,
  newText: string,
  lastSelection: TextSelection,
  caret = findCaret(draft.text, newText, normalizeSelection(lastSelection, draft.text)),
): EditedDraft {
  const change = findChange(draft.text, newText, normalizeSelection(lastSelection, draft.text), caret);
  const { from, inserted } = change;
  const lineIndex = lineIndexAt(draft.text, from);
  const line = splitDraftLines(draft.text)[lineIndex] ?? { start: 0, text: '', prefix: 0 };
  // A line break that is undone may come back behind the caret: nobody pressed Enter.
  const isEnter = inserted === '\n' && change.oldEnd === from && caret > from;
  const isListEnter = isEnter && line.prefix > 0 && from >= line.start + line.prefix;

  // Enter on an empty item ends the list.
  if (isListEnter && !line.text.slice(line.prefix).trim()) {
    return replaceDraftRange(draft, line.start, line.prefix, '', { start: from, end: from });
  }
  const typed: EditedDraft = {
    draft: {
      text: newText,
      styles: moveStyles(draft, lineIndex, change),
      bold: moveMarks(draft, draft.bold, change),
      italic: moveMarks(draft, draft.italic, change),
    },
    selection: { start: caret, end: caret },
  };
  const continued = isListEnter ? continueList(typed, line.text) : typed;
  return renumberDraft(unmarkMarkers(continued.draft), continued.selection);
}

/** Behind what was typed, as far as the texts tell. For callers outside this program. */
function findCaret(oldText: string, newText: string, { start, end }: TextSelection): number {
  const common = commonLength(oldText, newText, 0);
  const behind = oldText.length - end;
  const isAtSelection = common >= start && commonLength(oldText, newText, start, true) >= behind;
  return newText.length - (isAtSelection ? behind : commonLength(oldText, newText, common, true));
}

function findChange(
  oldText: string,
  newText: string,
  { start, end }: TextSelection,
  caret: number,
): TypedChange {
  // What is undone may come back behind the caret.
  const kept = Math.min(newText.length - caret, commonLength(oldText, newText, 0, true));
  const oldEnd = oldText.length - kept;
  const common = commonLength(oldText, newText, kept);
  // What was selected is replaced as a whole, also by a text that begins like it.
  const from = oldEnd === end ? Math.min(start, common) : common;
  return { from, oldEnd, inserted: newText.slice(from, newText.length - kept) };
}

/** Length of the common beginning without the last `except` units, or of the common end. */
function commonLength(first: string, second: string, except: number, fromEnd = false): number {
  const limit = Math.min(first.length, second.length) - except;
  const unit = (text: string, index: number) => text.charCodeAt(fromEnd ? text.length - 1 - index : index);
  let length = 0;
  while (length < limit && unit(first, length) === unit(second, length)) length += 1;
  return length;
}

/** Typed text is marked like what stands before it on its line, or else after it. */
function moveMarks(
  { text }: NoteDraft,
  marks: readonly boolean[],
  { from, oldEnd, inserted }: TypedChange,
): boolean[] {
  const isSource = (offset: number) => offset >= 0 && offset < text.length && text[offset] !== '\n';
  const source = [from - 1, from].find(isSource);
  const mark = source !== undefined && marks[source] === true;
  const added = Array.from({ length: inserted.length }, (_, index) => mark && inserted[index] !== '\n');
  return marks.toSpliced(from, oldEnd - from, ...added);
}

function moveStyles({ text, styles }: NoteDraft, lineIndex: number, change: TypedChange): LineStyle[] {
  const { from, oldEnd, inserted } = change;
  const added = inserted
    .split('\n')
    .slice(1)
    .map((): LineStyle => 'p');
  const merged = lineIndexAt(text, oldEnd) - lineIndex;
  const isLineStart = (offset: number) => offset === 0 || text[offset - 1] === '\n';
  // Whole lines come and go without a trace in the line below.
  const isWholeLines =
    isLineStart(from) && isLineStart(oldEnd) && (inserted === '' || inserted.endsWith('\n'));
  if (isWholeLines) return styles.toSpliced(lineIndex, merged, ...added);
  return styles.toSpliced(lineIndex + 1, merged, ...added);
}

function continueList({ draft, selection }: EditedDraft, itemText: string): EditedDraft {
  const marker = itemText.startsWith(BULLET_MARKER) ? BULLET_MARKER : '1. ';
  const caret = selection.start + marker.length;
  const { draft: continued } = replaceDraftRange(draft, selection.start, 0, marker, selection);
  return { draft: continued, selection: { start: caret, end: caret } };
}

function unmarkMarkers(draft: NoteDraft): NoteDraft {
  const bold = [...draft.bold];
  const italic = [...draft.italic];
  for (const { start, prefix } of splitDraftLines(draft.text)) {
    bold.fill(false, start, start + prefix);
    italic.fill(false, start, start + prefix);
  }
  return { ...draft, bold, italic };
}
