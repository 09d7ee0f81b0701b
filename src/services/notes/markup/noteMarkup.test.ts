/*
 * Follows a note from markup through filled-in tags to printed text with its sidecar, and back to
 * lines of marked segments. The sidecar gives line kinds, then bold and italic ranges as offsets
 * into the whole printed text, then a checksum of that text. Reading back needs all of them to
 * fit; otherwise the result is null.
 */
import { expect, test } from 'vitest';
import { composeNoteMarkup } from './composeNoteMarkup';
import type { NoteBlockKind } from './noteBlocks';
import { noteTextCrc32 } from './noteTextCrc32';
import { parseFormattedNote, sidecarLineCount } from './parseFormattedNote';
import { escapeNoteMarkup, noteMarkupProblem, noteMarkupTagNumbers } from './parseNoteMarkup';
import { printNoteBlocks } from './printNoteBlocks';

/**
 * A tag without an entry here, such as 9, resolves to undefined and so has nothing to say. Item 5
 * has text but no letter or number, which doesn't count as words.
 */
const DATA: Record<number, string> = {
  1: '12',
  2: 'We worked on requests.',
  3: '  first \n\n second  ',
  5: '...',
};
const compose = (markup: string) => composeNoteMarkup(markup, (tag) => DATA[tag]);
/**
 * Computes the real checksum, so that a format refused below fails for its own fault and not for a
 * wrong seal.
 */
const sealed = (format: string, printed: string) => `${format}|${noteTextCrc32(printed)}`;

test('seals a text with the checksum of zlib', () => {
  expect(noteTextCrc32('123456789')).toBe('cbf43926');
  // A lone surrogate has no UTF-8 form; the encoder writes the replacement character instead, so
  // both give the same bytes.
  expect(noteTextCrc32('\ud800')).toBe(noteTextCrc32('\ufffd'));
});

test.each([
  ['*bold* {{1}} _both *of*_ \\*', null],
  ['**', 'empty-mark'],
  ['*bold _both* still_', 'crossing-marks'],
  ['one line\n*open', 'unclosed-mark'],
  ['\\a', 'bad-escape'],
  ['ends in \\', 'bad-escape'],
  ['{{x', 'stray-braces'],
  ['{{1} ', 'stray-braces'],
  ['a\tb', 'control-character'],
])('the problem of %j is %s', (markup, problem) => {
  expect(noteMarkupProblem(markup)).toBe(problem);
});

test('lists each data item of the markup once', () => {
  // Leading zeros don't make another item, so 01 is 1. A number too large for a tag is left out,
  // while 0 is kept.
  expect(noteMarkupTagNumbers('{{3}} {{1}} {{3}} {{01}} {{2147483648}} {{0}}')).toEqual([3, 1, 0]);
  // Markup with a problem lists nothing, not even the tags before the problem.
  expect(noteMarkupTagNumbers('{{3}} *')).toEqual([]);
});

// Range ends are exclusive, and a space at the end of a bold run stays outside: "Total: " gives
// 0-6. Before the comma the sentence loses its full stop, so its bold ends at 21 instead of 22.
// Numbering runs on within a list and starts again after a paragraph.
test.each([
  ['*Total* {{1}} trials', 'Total 12 trials', 'p1|0-5|'],
  ['Plain {{1}}', 'Plain 12', null],
  ['*Total: * {{1}}', 'Total:  12', 'p1|0-6|'],
  [
    '## Goals\n  - a\n- b\n\n1. c\n1. d\nthen\n1. e',
    'Goals\n• a\n• b\n1. c\n2. d\nthen\n1. e',
    'i1b2n2p1n1||',
  ],
  ['\\- {{1}}', '- 12', null],
  ['#### {{1}}', '#### 12', null],
  // What has nothing to say leaves no doubled spaces.
  ['one {{9}} two', 'one two', null],
  ['{{9}} {{01}} two', 'two', null],
  // One full stop, and none before a comma.
  ['{{2}}. Then', 'We worked on requests. Then', null],
  ['*{{2}}*, then', 'We worked on requests, then', 'p1|0-21|'],
  ['{{3}}', 'first second', null],
  // Lines without words go.
  ['{{9}}\n{{5}}!\nrest', 'rest', null],
])('%j prints %j', (markup, printed, format) => {
  expect(compose(markup)).toEqual({ printed, fmt: format && sealed(format, printed) });
});

test('prints nothing for markup that is broken or has nothing to say', () => {
  expect([compose('{{9}}\n {{9}}'), compose('*'), compose('')]).toEqual([null, null, null]);
  expect(compose(escapeNoteMarkup('2 * 3 _x_ \\'))?.printed).toBe('2 * 3 _x_ \\');
});

test('draws a printed note as it was formatted', () => {
  const block = (kind: NoteBlockKind, ...content: [string, ...('bold' | 'italic')[]][]) => ({
    kind,
    content: content.map(([text, ...marks]) => ({ text, marks })),
  });
  // Neighbouring runs overlap in their marks, so reading back has to cut where either bold or
  // italic changes. The emoji takes two offsets.
  const { printed, fmt } = printNoteBlocks([
    block('heading1', ['Goals']),
    block('bullet', ['one ', 'bold'], ['two', 'bold', 'italic'], [' three', 'italic']),
    block('numbered', ['👍', 'bold'], [' done']),
  ]);
  const lines = [
    { kind: 'h', segments: [{ text: 'Goals', marks: [] }] },
    {
      kind: 'b',
      segments: [
        { text: 'one ', marks: ['bold'] },
        { text: 'two', marks: ['bold', 'italic'] },
        { text: ' three', marks: ['italic'] },
      ],
    },
    {
      kind: 'n',
      segments: [
        { text: '👍', marks: ['bold'] },
        { text: ' done', marks: [] },
      ],
    },
  ];
  expect(parseFormattedNote(printed, fmt)).toEqual(lines);
  // Line ends are made uniform before the checksum and the offsets are applied.
  expect(parseFormattedNote(printed.replaceAll('\n', '\r\n'), fmt)).toEqual(lines);
  // The length is unchanged and every range still fits, so only the checksum can tell.
  expect(parseFormattedNote(printed.replace('one', 'One'), fmt)).toBeNull();
  expect([sidecarLineCount(fmt ?? ''), sidecarLineCount('b3')]).toEqual([3, 0]);
});

// In order: too few lines, a range across a line break, one over the bullet marker, a missing
// marker, ranges out of order, one past the end, one that splits a surrogate pair, and a line
// count with a leading zero.
test.each([
  ['p1||', 'two\nlines'],
  ['p2|2-5|', 'two\nlines'],
  ['b1|0-4|', '• item'],
  ['b1||', 'no bullet'],
  ['p1|2-4,1-2|', 'ordered'],
  ['p1|0-9|', 'short'],
  ['p1|0-1|', '👍'],
  ['p01||', 'text'],
])('refuses the format %s for %j', (format, text) => {
  expect(parseFormattedNote(text, sealed(format, text))).toBeNull();
});
