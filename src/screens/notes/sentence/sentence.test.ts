/*
 * Checks how typing, line kinds and marks change a draft, and that a draft survives being printed
 * and opened again. Positions are written into the strings: at() turns a string with "|" into a
 * draft with its selection, an edit is applied, and show() turns the result back into such a
 * string to compare. Styles are written as one letter per line, so "pi" is a paragraph above a
 * heading.
 */
import { expect, it } from 'vitest';
import type { NoteMark } from '../../../services/notes/markup/noteBlocks';
import { applyLineKind, isMarkOn, toggleMark } from './formatDraft';
import type { EditedDraft, LineStyle, NoteDraft, TextSelection } from './NoteDraft';
import { draftFromPrinted, printedFromDraft } from './printedDraft';
import { applyTypedChange } from './typedChange';

/** "|" is the caret or, twice, the selection. */
function at(marked: string, styles?: string): EditedDraft {
  // One "|" leaves `after` undefined and gives a caret; two give a range. "say |hello| now"
  // selects from 4 to 9.
  const [before = '', selected, after] = marked.split('|');
  const text = marked.replaceAll('|', '');
  const end = after === undefined ? before.length : before.length + (selected ?? '').length;
  // Given styles replace those of the whole draft, so they need one letter for each line, blank
  // lines included.
  const draft = { ...draftFromPrinted(text, null), ...(styles && { styles: [...styles] as LineStyle[] }) };
  return { draft, selection: { start: before.length, end } };
}

/**
 * The inverse of at() for text and selection. Styles and marks are not shown, so tests that care
 * about them compare them separately.
 */
function show({ draft, selection: { start, end } }: EditedDraft): string {
  const selected = start === end ? '|' : `|${draft.text.slice(start, end)}|`;
  return draft.text.slice(0, start) + selected + draft.text.slice(end);
}

/** Replaces the selection, as the box does. */
function type({ draft, selection: { start, end } }: EditedDraft, text: string): EditedDraft {
  // Builds the text and caret that a text box would report, because applyTypedChange is given no
  // keystroke.
  const newText = draft.text.slice(0, start) + text + draft.text.slice(end);
  const edited = applyTypedChange(draft, newText, { start, end }, start + text.length);
  // Callers outside this program tell no caret.
  expect(applyTypedChange(draft, newText, { start, end })).toEqual(edited);
  return edited;
}

/**
 * Leaves out the unmarked characters and closes the gaps, so a bold "• a\n• b" with plain markers
 * gives "ab".
 */
const marked = (draft: NoteDraft, mark: NoteMark): string =>
  [...draft.text].filter((_unit, index) => draft[mark][index]).join('');

// The numbers in the expected texts also show the renumbering: a new item between 1 and 2 becomes
// 2 and pushes the old one to 3.
it.each([
  ['Enter continues a bulleted list', '• milk|', '\n', '• milk\n• |'],
  ['Enter on an empty item ends the list', '• milk\n• |', '\n', '• milk\n|'],
  ['Enter continues a numbered list', '1. a\n2. b|', '\n', '1. a\n2. b\n3. |'],
  ['an item in between renumbers those after it', '1. a|\n2. b', '\n', '1. a\n2. |\n3. b'],
  ['text replaces the selection', 'say |hello| now', 'x', 'say x| now'],
  ['"0. " is no list', '0. a|', '\n', '0. a\n|'],
])('%s', (_case, before, typed, after) => {
  expect(show(type(at(before), typed))).toBe(after);
});

// Removing the blank line joins two numbered lists, so the second "1." becomes "2.". In the
// heading rows, the i must stay with "Plan" unless its line is merged into the one above, which
// keeps its own p.
it.each([
  ['Backspace', '1. a\n|\n1. b', 'ppp', '1. a|\n2. b', 'pp'],
  ['Delete', '1. a\n|\n1. b', 'ppp', '1. a\n|2. b', 'pp'],
  ['Backspace', 'a\n|\nPlan', 'ppi', 'a|\nPlan', 'pi'],
  ['Delete', 'a\n|\nPlan', 'ppi', 'a\n|Plan', 'pi'],
  ['Backspace', 'a\n\n|Plan', 'ppi', 'a\n|Plan', 'pi'],
  ['Backspace', 'a\n|Plan', 'pi', 'a|Plan', 'p'],
])('%s in %j with the styles %s', (key, before, styles, after, stylesAfter) => {
  const { draft, selection } = at(before, styles);
  // In the rows where the caret stands between two line breaks, both keys leave the same text.
  // Only the caret tells them apart: in the first row it is 4 after Backspace and 5 after Delete.
  const caret = key === 'Backspace' ? selection.start - 1 : selection.start;
  const newText = draft.text.slice(0, caret) + draft.text.slice(caret + 1);
  const edited = applyTypedChange(draft, newText, selection, caret);
  expect([show(edited), edited.draft.styles.join('')]).toEqual([after, stylesAfter]);
});

it('undoes a Delete at the end of a list item', () => {
  const { draft, selection } = at('• milk|• bread');
  // The line break returns behind the caret, which stays at 6. It therefore doesn't count as
  // Enter, and no second bullet is added.
  const undone = applyTypedChange(draft, '• milk\n• bread', selection, selection.end);
  expect(show(undone)).toBe('• milk|\n• bread');
});

it('finds what was typed elsewhere than where the selection was known', () => {
  const { draft, selection } = at('1. a b\n2. c|');
  // No caret is passed, so it is worked out from the texts. They share 4 units at the start and 5
  // at the end, which puts the caret at 9 - 5 = 4.
  expect(show(applyTypedChange(draft, '1. a\n2. c', selection))).toBe('1. a|\n2. c');
});

it('takes a repeated letter as typed where the caret was', () => {
  const { draft, selection } = at('hel|lo');
  const bold = { ...draft, bold: [true, true, true, false, false] };
  // By the texts alone the new letter could also stand after the second "l", which isn't bold. The
  // caret places it at offset 3, where it takes the mark of offset 2.
  expect(type({ draft: bold, selection }, 'l').draft.bold).toEqual([true, true, true, true, false, false]);
});

// At the start, a whole empty line is put in above and the heading's style moves down with its
// words. Inside, the first half keeps the style and the rest becomes a paragraph.
it.each([
  ['at its start moves the heading down', '|Plan', 'i', 'pi'],
  ['inside it ends the heading there', 'Pl|an', 'i', 'ip'],
])('Enter in a heading %s', (_case, before, styles, after) => {
  expect(type(at(before, styles), '\n').draft.styles.join('')).toBe(after);
});

it('keeps marks in step with characters of two units', () => {
  const { draft, selection } = at('a|b');
  const bold = { ...draft, bold: [true, false] };
  // The emoji is two UTF-16 units, so it adds two entries to the marks.
  expect(type({ draft: bold, selection }, '😀').draft.bold).toEqual([true, true, true, false]);
});

// Bullets and numbers leave the style at p, since their marker stands in the text. The expected
// selections also show how far the ends move when a marker is put in before them.
it.each<[string, string, string | undefined, 'h' | 'b' | 'n', string, string]>([
  ['a heading removes the bullet', '• a|', undefined, 'h', 'a|', 'h'],
  ['all headings become paragraphs', '|a\nb|', 'hh', 'h', '|a\nb|', 'pp'],
  ['a mix becomes headings', '|a\nb|', 'hp', 'h', '|a\nb|', 'hh'],
  ['bullets become numbers', '|• a\n• b|', undefined, 'n', '|1. a\n2. b|', 'pp'],
  ['a line at whose start the selection ends stays', '|a\n|b', undefined, 'b', '|• a\n|b', 'pp'],
  ['the next words stand behind the bullet of an empty line', 'a\n|', undefined, 'b', 'a\n• |', 'pp'],
  ['the next words stand behind a later number', '1. a\n|b', undefined, 'n', '1. a\n2. |b', 'pp'],
])('%s', (_case, before, styles, kind, after, stylesAfter) => {
  const { draft, selection } = at(before, styles);
  const edited = applyLineKind(draft, selection, kind);
  expect([show(edited), edited.draft.styles.join('')]).toEqual([after, stylesAfter]);
});

it.each([
  ['a word with its apostrophe', "I can|'t go", "can't"],
  ['nothing between two spaces', 'a | b', ''],
  ['the words of list items alone', '|• a\n• b|', 'ab'],
])('marks %s', (_case, text, expected) => {
  const { draft, selection } = at(text);
  const bold = toggleMark(draft, selection, 'bold');
  expect(marked(bold, 'bold')).toBe(expected);
  // Where there is no word to mark, the mark must not read as on either.
  expect(isMarkOn(bold, selection, 'bold')).toBe(expected !== '');
  expect(marked(toggleMark(bold, selection, 'bold'), 'bold')).toBe('');
});

it('prints numbered lines with a blank one between them as one list', () => {
  const draft = draftFromPrinted('1. one\n\n1. two', null);
  // The numbers come from printing: the draft still holds "1." twice.
  expect(printedFromDraft(draft).printed).toBe('1. one\n2. two');
});

it('opens a printed sentence with the formatting it was stored with', () => {
  // The end lies beyond the text, so the selection reaches the last line whatever its length.
  const all: TextSelection = { start: 0, end: 99 };
  const { draft } = applyLineKind(at('Plan\n• walk  far ').draft, { start: 0, end: 0 }, 'i');
  const stored = printedFromDraft(toggleMark(draft, all, 'italic'));
  const opened = draftFromPrinted(stored.printed, stored.fmt);
  // The blank at the end is lost in printing, while the two inside the line stay.
  expect(opened.text).toBe('Plan\n• walk  far');
  expect([opened.styles.join(''), marked(opened, 'italic')]).toEqual(['ip', 'Planwalk  far']);
  // Printing what was opened must give the same text and sidecar, or a note would change just by
  // being opened and saved.
  expect(printedFromDraft(opened)).toEqual(stored);
});
