// Draws a stored note text again from its sidecar. A sidecar that doesn't fit the text in every respect is refused, so
// that a note is never shown with formatting it didn't have.
import type { NoteBlockLetter, NoteFormatSidecar, NoteMark } from './noteBlocks';
import { noteTextCrc32 } from './noteTextCrc32';

export interface NoteSegment {
  readonly text: string;
  /** Bold first. */
  readonly marks: readonly NoteMark[];
}

export interface FormattedNoteLine {
  readonly kind: NoteBlockLetter;
  /** Without the marker of a list item. */
  readonly segments: readonly NoteSegment[];
}

interface TextRange {
  readonly start: number;
  readonly end: number;
}

interface PrintedLine extends TextRange {
  readonly kind: NoteBlockLetter;
  /** Where the text after the marker begins. */
  readonly contentStart: number;
}

const RANGES = '((?:\\d+-\\d+(?:,\\d+-\\d+)*)?)';
const SIDECAR = new RegExp(`^((?:[phijbn][1-9]\\d*)+)\\|${RANGES}\\|${RANGES}\\|([0-9a-f]{8})$`);
const BLOCK_RUN = /([phijbn])(\d+)/g;
const MARKERS: Readonly<Partial<Record<NoteBlockLetter, RegExp>>> = { b: /^• /, n: /^[1-9]\d*\. / };

/** How many lines a sidecar describes; 0 for a text that is none. */
export function sidecarLineCount(sidecar: NoteFormatSidecar): number {
  const blockRuns = SIDECAR.exec(sidecar)?.[1] ?? '';
  return [...blockRuns.matchAll(BLOCK_RUN)].reduce((count, run) => count + Number(run[2]), 0);
}

/** One entry for each line, or null when the text has to be shown plain. */
export function parseFormattedNote(
  printed: string,
  sidecar: NoteFormatSidecar | null | undefined,
): FormattedNoteLine[] | null {
  const [, blockRuns = '', boldList = '', italicList = '', crc] = SIDECAR.exec(sidecar ?? '') ?? [];
  const text = printed.replace(/\r\n?/g, '\n');
  const texts = text.split('\n');
  if (!sidecar || sidecarLineCount(sidecar) !== texts.length || noteTextCrc32(text) !== crc) return null;

  const lines = readLines(texts, blockRuns);
  const bold = lines && readRanges(boldList, text, lines);
  const italic = lines && readRanges(italicList, text, lines);
  if (!bold || !italic) return null;
  return lines.map((line) => ({ kind: line.kind, segments: cutLine(text, line, bold, italic) }));
}

/** Null when a list item lacks its marker. */
function readLines(texts: readonly string[], blockRuns: string): PrintedLine[] | null {
  const kinds = [...blockRuns.matchAll(BLOCK_RUN)].flatMap(([, letter, count]) =>
    Array<NoteBlockLetter>(Number(count)).fill(letter as NoteBlockLetter),
  );
  const lines: PrintedLine[] = [];
  let start = 0;
  for (const [index, text] of texts.entries()) {
    const kind = kinds[index] ?? 'p';
    const marker = MARKERS[kind] ? MARKERS[kind].exec(text)?.[0] : '';
    if (marker === undefined) return null;
    lines.push({ kind, start, end: start + text.length, contentStart: start + marker.length });
    start += text.length + 1;
  }
  return lines;
}

/** Null when a range is out of order, leaves its line, covers a marker or splits a character. */
function readRanges(list: string, text: string, lines: readonly PrintedLine[]): TextRange[] | null {
  const ranges: TextRange[] = [];
  for (const entry of list ? list.split(',') : []) {
    const [start = 0, end = 0] = entry.split('-').map(Number);
    const line = lines.find((candidate) => start >= candidate.contentStart && end <= candidate.end);
    const isInOrder = start < end && start >= (ranges.at(-1)?.end ?? 0);
    if (!line || !isInOrder || splitsCharacter(text, start) || splitsCharacter(text, end)) return null;
    ranges.push({ start, end });
  }
  return ranges;
}

function splitsCharacter(text: string, offset: number): boolean {
  return offset > 0 && (text.codePointAt(offset - 1) ?? 0) > 0xffff;
}

function cutLine(
  text: string,
  { contentStart, end }: PrintedLine,
  bold: readonly TextRange[],
  italic: readonly TextRange[],
): NoteSegment[] {
  const edges = [...bold, ...italic].flatMap((range) => [range.start, range.end]);
  const cuts = [...new Set([contentStart, end, ...edges])]
    .filter((offset) => offset >= contentStart && offset <= end)
    .sort((first, second) => first - second);
  const segments: NoteSegment[] = [];
  for (const [index, start] of cuts.slice(0, -1).entries()) {
    const isCovered = (ranges: readonly TextRange[]) =>
      ranges.some((range) => range.start <= start && start < range.end);
    const marks: NoteMark[] = [];
    if (isCovered(bold)) marks.push('bold');
    if (isCovered(italic)) marks.push('italic');
    const piece = text.slice(start, cuts[index + 1]);
    const last = segments.at(-1);
    if (last?.marks.join() === marks.join()) segments.pop();
    segments.push({ text: last?.marks.join() === marks.join() ? last.text + piece : piece, marks });
  }
  return segments;
}
