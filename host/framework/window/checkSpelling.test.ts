/*
 * Looks misspelled words up in the real English dictionary and compares only the two leading
 * suggestions, in their order.
 */
import { expect, test } from 'vitest';
import { checkSpelling } from './checkSpelling';

test.each([
  ['teh', ['the', 'ten']],
  ['adn', ['and', 'Dan']],
  ['Taht', ['That', 'Taut']],
  ['recieve', ['receive', 'relieve']],
])('for %s the words of the same letters come first', async (word, first) => {
  const { dictionarySuggestions } = await checkSpelling(word);
  expect(dictionarySuggestions.slice(0, 2)).toEqual(first);
});
