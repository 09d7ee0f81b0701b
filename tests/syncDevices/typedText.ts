// Texts as people type them: with quotes, signs that code and markup read, other scripts, and lines such as the program's own.
import type { RandomNumbers } from './randomNumbers';

const PIECES = [
  "O'Neil's",
  '"so"',
  '100%_\\',
  '<b>&amp;</b>',
  '😀👩‍👧',
  'Zoe\u0301',
  'אבא',
  'a | b; c, d: e',
  '\n• listed\n',
  '\n[Excluded from analysis] drill — Ana on 2026-03-02T10:00:00.000Z\n',
  '\n[seen-by:somebody]\n',
  'null',
  '-0',
];

/** Half of the texts are plain. `word` tells them apart. */
export const typedText = (word: string, random: RandomNumbers): string =>
  random.chance(0.5) ? word : `${word} ${random.pick(PIECES)} ${random.pick(PIECES)}`.trim();
