// Reads the constrained markup in which templates write their sentences: headings, list items, bold, italic, and tags
// that stand for pieces of session data. The first problem ends the reading.
import type { NoteBlock, NoteBlockKind, NoteMark, NoteRun } from './noteBlocks';

export type NoteMarkupProblem =
  'control-character' | 'bad-escape' | 'crossing-marks' | 'empty-mark' | 'unclosed-mark' | 'stray-braces';

interface MarkupToken {
  /** One UTF-16 unit, or the digits of a tag. */
  readonly text: string;
  readonly isTag: boolean;
  /**
   * Replaced when unmarkOuterSpaces takes a mark off a space; text and isTag stay as readTokens
   * set them.
   */
  marks: readonly NoteMark[];
}

/**
 * Each prefix ends in a space, so "## x" can't match "# " and the order of the rows doesn't
 * matter. Only a literal "1. " starts a numbered line; "2. x" is a paragraph.
 */
const LINE_KINDS: readonly (readonly [start: string, kind: NoteBlockKind])[] = [
  ['# ', 'heading1'],
  ['## ', 'heading2'],
  ['### ', 'heading3'],
  ['- ', 'bullet'],
  ['1. ', 'numbered'],
];
/**
 * This order is also the order of the marks on each token, so text inside "*_" and text inside
 * "_*" carry equal lists, which joinRuns relies on when it compares them.
 */
const MARKS: readonly NoteMark[] = ['bold', 'italic'];
const MARK_SIGNS: Readonly<Record<string, NoteMark>> = { '*': 'bold', _: 'italic' };
/**
 * Besides the mark signs and the backslash, these are the characters that can start a line prefix:
 * "\# x" stays a paragraph that reads "# x". Braces are not among them, so "\{" is a bad escape.
 */
const ESCAPABLE = '\\*_-.#';
/**
 * Sticky, so it matches only at the lastIndex that tagAt sets and never searches ahead.
 */
const TAG = /\{\{(\d+)\}\}/y;
const TAGS = /\{\{\d+\}\}/g;
const CANONICAL_NUMBER = /^(?:0|[1-9]\d*)$/;
const LARGEST_TAG_NUMBER = 2 ** 31 - 1;

// biome-ignore lint/suspicious/noControlCharactersInRegex: these are what it looks for
const FORBIDDEN_CHARACTER = /[\u0000-\u0009\u000b-\u001f]/;

class NoteMarkupError extends Error {
  override readonly name = 'NoteMarkupError';

  constructor(readonly code: NoteMarkupProblem) {
    super(`The note markup can't be read: ${code}`);
  }
}

/** Null for markup that can be read. */
export function noteMarkupProblem(markup: string): NoteMarkupProblem | null {
  const blocks = readNoteMarkup(markup);
  return typeof blocks === 'string' ? blocks : null;
}

/** Each once, in the order of the text; none for markup that can't be read. */
export function noteMarkupTagNumbers(markup: string): number[] {
  // Unreadable markup becomes an empty list here, so callers that need the reason have to ask
  // noteMarkupProblem.
  const blocks = parseNoteMarkup(markup) ?? [];
  const numbers = blocks.flatMap(({ content }) =>
    content.map((run) => ('tag' in run ? tagNumber(run.tag) : null)),
  );
  // "{{2}} {{1}} {{2}}" gives [2, 1]. A tag such as "{{007}}" can be read as markup but has no
  // number, so its null is dropped here.
  return [...new Set(numbers.filter((number) => number !== null))];
}

/** Null for markup that can't be read. */
export function parseNoteMarkup(markup: string): NoteBlock[] | null {
  const blocks = readNoteMarkup(markup);
  return typeof blocks === 'string' ? null : blocks;
}

/** Null for digits that no data item has. */
export function tagNumber(digits: string): number | null {
  const number = Number(digits);
  // The pattern refuses leading zeros, so "007" gives null although Number reads it as 7. The
  // largest number accepted is 2147483647.
  return CANONICAL_NUMBER.test(digits) && number <= LARGEST_TAG_NUMBER ? number : null;
}

/** Makes plain text safe to stand inside markup. */
export const escapeNoteMarkup = (text: string): string => text.replace(/[\\*_]/g, '\\$&');

function readNoteMarkup(markup: string): NoteBlock[] | NoteMarkupProblem {
  // The line feed is the one control character allowed, as it separates the lines. A tab or a
  // carriage return fails the whole markup, so text with "\r\n" line ends can't be read.
  if (FORBIDDEN_CHARACTER.test(markup)) return 'control-character';
  try {
    // Lines without content disappear, whether they are blank or hold only a prefix such as "# ".
    // Blank lines therefore never become blocks.
    return markup
      .split('\n')
      .map(parseLine)
      .filter(({ content }) => content.length > 0);
  } catch (error) {
    // Only the parser's own error turns into a result; anything else is a programming error and
    // goes on to the caller.
    if (error instanceof NoteMarkupError) return error.code;
    throw error;
  }
}

function parseLine(line: string): NoteBlock {
  const text = line.replace(/^ +/, '');
  // A paragraph has an empty prefix, so the slice below keeps its whole text.
  const [start, kind] = LINE_KINDS.find(([prefix]) => text.startsWith(prefix)) ?? ['', 'paragraph'];
  return { kind, content: parseInlineMarkup(text.slice(start.length)) };
}

// --- One line -------------------------------------------------------------------------------------

function parseInlineMarkup(content: string): NoteRun[] {
  const tokens = readTokens(content);
  // Each tag gives way to a space rather than to nothing, so that single braces on either side of
  // it don't join into a pair: "{{{1}}{" leaves "{ {", which is allowed. Single braces are
  // ordinary text.
  if (/\{\{|\}\}/.test(content.replace(TAGS, ' '))) throw new NoteMarkupError('stray-braces');
  for (const mark of MARKS) unmarkOuterSpaces(tokens, mark);
  const first = tokens.findIndex((token) => !isSpace(token));
  const last = tokens.findLastIndex((token) => !isSpace(token));
  // A line of nothing but spaces gives no runs, and readNoteMarkup then drops its block.
  return first < 0 ? [] : joinRuns(tokens.slice(first, last + 1));
}

function readTokens(content: string): MarkupToken[] {
  const tokens: MarkupToken[] = [];
  /** The innermost is last. */
  const open: { readonly mark: NoteMark; readonly tokensBefore: number }[] = [];
  // The marks are worked out when the token is added, so closing a mark later doesn't change the
  // tokens before it.
  const add = (text: string, isTag = false) =>
    tokens.push({ text, isTag, marks: MARKS.filter((mark) => open.some((other) => other.mark === mark)) });

  for (let at = 0; at < content.length; at += 1) {
    const unit = content.charAt(at);
    const mark = MARK_SIGNS[unit];
    const tag = unit === '{' ? tagAt(content, at) : null;
    // Tested before the marks, so that an escaped sign neither opens nor closes anything. A
    // backslash at the end of the line has nothing after it and is a bad escape too.
    if (unit === '\\') {
      at += 1;
      const escaped = content.charAt(at);
      if (!escaped || !ESCAPABLE.includes(escaped)) throw new NoteMarkupError('bad-escape');
      add(escaped);
    } else if (mark && open.some((other) => other.mark === mark)) {
      // Marks must close in the reverse of the order in which they opened: in "*a _b* c_" the
      // second "*" meets an open italic and fails as crossing.
      const innermost = open.pop();
      if (innermost?.mark !== mark) throw new NoteMarkupError('crossing-marks');
      // No token was added since the mark opened. Doubled signs fail here, so "**a**" is an empty
      // mark and not bold text.
      if (innermost.tokensBefore === tokens.length) throw new NoteMarkupError('empty-mark');
    } else if (mark) {
      open.push({ mark, tokensBefore: tokens.length });
    } else if (tag) {
      add(tag, true);
      // The loop adds the last step itself: for "{{12}}" this moves on by 2 + 4 - 1 = 5, and the
      // loop makes it 6.
      at += tag.length + '{{}}'.length - 1;
    } else {
      add(unit);
    }
  }
  // Each line is read by itself, so a mark can't run on into the next line.
  if (open.length > 0) throw new NoteMarkupError('unclosed-mark');
  return tokens;
}

function tagAt(content: string, at: number): string | null {
  // The pattern is shared and exec moves its lastIndex, so the position has to be set before every
  // use.
  TAG.lastIndex = at;
  return TAG.exec(content)?.[1] ?? null;
}

const isSpace = ({ text, isTag }: MarkupToken): boolean => !isTag && text === ' ';

/** A marked stretch neither begins nor ends with a space. */
function unmarkOuterSpaces(tokens: readonly MarkupToken[], mark: NoteMark): void {
  const unmarkFrom = (start: number, step: 1 | -1) => {
    for (let at = start; ; at += step) {
      const token = tokens[at];
      // Stops at the end of the line, at the first token that isn't a space, or where the mark
      // ends, so spaces between marked words keep their mark.
      if (!token || !isSpace(token) || !token.marks.includes(mark)) return;
      token.marks = token.marks.filter((other) => other !== mark);
    }
  };
  const isMarked = (at: number) => tokens[at]?.marks.includes(mark) ?? false;
  // In "a* b *c" the spaces on both sides of b lose the mark and only b stays bold. A stretch that
  // holds only spaces loses it altogether.
  for (let at = 0; at < tokens.length; at += 1) {
    if (isMarked(at) && !isMarked(at - 1)) unmarkFrom(at, 1);
    if (isMarked(at) && !isMarked(at + 1)) unmarkFrom(at, -1);
  }
}

function joinRuns(tokens: readonly MarkupToken[]): NoteRun[] {
  const runs: NoteRun[] = [];
  for (const { text, isTag, marks } of tokens) {
    const last = runs.at(-1);
    // A tag is always a run of its own, even between texts with the same marks.
    if (isTag) runs.push({ tag: text, marks });
    else if (last && 'text' in last && last.marks.join() === marks.join()) {
      runs[runs.length - 1] = { text: last.text + text, marks };
    } else runs.push({ text, marks });
  }
  return runs;
}
