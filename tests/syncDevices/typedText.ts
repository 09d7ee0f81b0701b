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

/** Names that read as numbers, as no other one does. */
const numberLike = (word: string, random: RandomNumbers): string =>
  word.replace(/\D+/g, random.pick(['00', '+', '0.'])) + random.pick(['', '.0', 'e1']);

/** Half of the texts are plain. `word` tells them apart, by the number in it alone. */
export function typedText(word: string, random: RandomNumbers): string {
  if (random.chance(0.5)) return word;
  if (random.chance(0.2)) return numberLike(word, random);
  return `${word} ${random.pick(PIECES)} ${random.pick(PIECES)}`.trim();
}
