// Fills a template's sentences with session data. What a tag leaves behind when it has nothing to say, a doubled space
// or full stop or a line without words, goes with it.
import { isTagRun, type NoteBlock, type NoteRun, type NoteTextRun, type PrintedNote } from './noteBlocks';
import { parseNoteMarkup, tagNumber } from './parseNoteMarkup';
import { printNoteBlocks } from './printNoteBlocks';

export type TagResolver = (tagNumber: number) => string | null | undefined;

const LETTER_OR_NUMBER = /[\p{L}\p{N}]/u;
const ENDS_A_CLAUSE = /^[,;:!?]/;

/** Null for markup that can't be read, or that leaves nothing to print. */
export function composeNoteMarkup(markup: string, resolve: TagResolver): PrintedNote | null {
  const blocks = (parseNoteMarkup(markup) ?? [])
    .map((block) => ({ block, content: fillTags(block.content, resolve) }))
    .filter(({ block, content }) => !block.content.some(isTagRun) || hasWords(content))
    .map(({ block, content }): NoteBlock => ({ kind: block.kind, content }));
  return blocks.length > 0 ? printNoteBlocks(blocks) : null;
}

const hasWords = (content: readonly NoteTextRun[]): boolean =>
  content.some(({ text }) => LETTER_OR_NUMBER.test(text));

function fillTags(content: readonly NoteRun[], resolve: TagResolver): NoteTextRun[] {
  const filled: NoteTextRun[] = [];
  let isNextSpaceDropped = false;
  for (const run of content) {
    if (!isTagRun(run)) {
      const text = joinSentence(filled, run.text);
      const kept = isNextSpaceDropped ? text.replace(/^ /, '') : text;
      isNextSpaceDropped = false;
      if (kept) filled.push({ text: kept, marks: run.marks });
      continue;
    }
    const sentence = resolveTag(run.tag, resolve);
    if (sentence) {
      filled.push({ text: sentence, marks: run.marks, sentence: true });
      isNextSpaceDropped = false;
    } else if (filled.length === 0) {
      isNextSpaceDropped = true;
    } else {
      dropLastSpace(filled);
    }
  }
  return filled;
}

function resolveTag(digits: string, resolve: TagResolver): string {
  const number = tagNumber(digits);
  const text = number === null ? null : resolve(number);
  const lines = (text ?? '').split(/\r\n?|\n/).map((line) => line.trim());
  return lines.filter(Boolean).join(' ');
}

function dropLastSpace(runs: NoteTextRun[]): void {
  const last = runs.at(-1);
  if (!last?.text.endsWith(' ')) return;
  runs.pop();
  if (last.text.length > 1) runs.push({ ...last, text: last.text.slice(0, -1) });
}

/** One punctuation mark where a filled-in sentence meets the template's own text. Gives what is left of that text. */
function joinSentence(runs: NoteTextRun[], text: string): string {
  const last = runs.at(-1);
  if (!last?.sentence || !last.text.endsWith('.')) return text;
  if (text.startsWith('.')) return text.slice(1);
  if (ENDS_A_CLAUSE.test(text)) runs[runs.length - 1] = { ...last, text: last.text.slice(0, -1) };
  return text;
}
