// Looks a single word up in the English dictionary, which is loaded with the first word. Words are never
// added to it, and none is kept.

import type { ContextMenuParams } from '../types';

type Speller = { correct(word: string): boolean; suggest(word: string): string[] };

let speller: Promise<Speller> | null = null;

export async function checkSpelling(
  word: string,
): Promise<Pick<ContextMenuParams, 'misspelledWord' | 'dictionarySuggestions'>> {
  if (word === '') return { misspelledWord: '', dictionarySuggestions: [] };
  speller ??= loadSpeller();
  const { correct, suggest } = await speller;
  const plain = word.replaceAll('’', "'");
  return correct(plain)
    ? { misspelledWord: '', dictionarySuggestions: [] }
    : { misspelledWord: word, dictionarySuggestions: suggest(plain) };
}

async function loadSpeller(): Promise<Speller> {
  const [{ default: nspell }, { default: dictionary }] = await Promise.all([
    import('nspell'),
    import('dictionary-en'),
  ]);
  const loaded = nspell(Buffer.from(dictionary.aff), Buffer.from(dictionary.dic));
  return {
    correct: (word) => loaded.correct(word),
    suggest: (word) => swappedFirst(word, loaded.suggest(word)),
  };
}

/** Fast fingers swap letters more than anything else; for "teh" the dictionary has "the" in the ninth place. */
function swappedFirst(word: string, suggestions: string[]): string[] {
  const isSwapped = (suggestion: string) => Number(lettersOf(suggestion) === lettersOf(word));
  return suggestions.toSorted((first, second) => isSwapped(second) - isSwapped(first));
}

const lettersOf = (word: string): string => [...word.toLowerCase()].sort().join('');
