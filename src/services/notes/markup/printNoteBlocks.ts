// Prints formatted blocks as the plain text that a note is stored and sent as, with the sidecar that draws them again.
import {
  BLOCK_LETTERS,
  BULLET_PREFIX,
  isTagRun,
  type NoteBlock,
  type NoteMark,
  type PrintedNote,
} from './noteBlocks';
import { noteTextCrc32 } from './noteTextCrc32';

interface MarkedRange {
  readonly start: number;
  end: number;
}

/** A tag that is still in a block prints as nothing. */
export function printNoteBlocks(blocks: readonly NoteBlock[]): PrintedNote {
  const ranges: Record<NoteMark, MarkedRange[]> = { bold: [], italic: [] };
  const lines: string[] = [];
  let lineStart = 0;
  let number = 0;
  for (const { kind, content } of blocks) {
    number = kind === 'numbered' ? number + 1 : 0;
    let line = kind === 'bullet' ? BULLET_PREFIX : '';
    if (kind === 'numbered') line = `${number}. `;
    for (const run of content) {
      if (isTagRun(run) || !run.text) continue;
      const start = lineStart + line.length;
      for (const mark of run.marks) addRange(ranges[mark], start, start + run.text.length);
      line += run.text;
    }
    lines.push(line);
    lineStart += line.length + 1;
  }

  const printed = lines.join('\n');
  const isPlain = blocks.every(({ kind }) => kind === 'paragraph') && !ranges.bold[0] && !ranges.italic[0];
  if (isPlain) return { printed, fmt: null };
  const fields = [
    blockRuns(blocks),
    rangeList(ranges.bold),
    rangeList(ranges.italic),
    noteTextCrc32(printed),
  ];
  return { printed, fmt: fields.join('|') };
}

function addRange(ranges: MarkedRange[], start: number, end: number): void {
  const last = ranges.at(-1);
  if (last?.end === start) last.end = end;
  else ranges.push({ start, end });
}

const rangeList = (ranges: readonly MarkedRange[]): string =>
  ranges.map(({ start, end }) => `${start}-${end}`).join(',');

/** "b3n2": three bullets, then two numbered lines. */
function blockRuns(blocks: readonly NoteBlock[]): string {
  const letters = blocks.map(({ kind }) => BLOCK_LETTERS[kind]).join('');
  return letters.replace(/(.)\1*/g, (run) => run.charAt(0) + run.length);
}
