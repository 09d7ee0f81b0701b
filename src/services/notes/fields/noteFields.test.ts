/*
 * Checks how the stored answers of a note's fields turn into printed text, and when a field counts
 * as answered. Responses are plain maps by field id; details and the format of a retyped sentence
 * sit beside the answer under keys derived from that id. Each case starts from a free text field
 * and overrides what it needs.
 */
import { expect, test } from 'vitest';
import { SESSION_DATA_ITEMS } from '../../../config/sessionCodes';
import type { ConfiguredField } from '../template/configuredNoteTemplate';
import { composedOverride } from './composedSentence';
import { fieldPrintedValue, isFieldAnswered } from './fieldPrintedValue';
import { detailKey, fmtKey, type NoteResponse, setResponse } from './noteResponses';

const field = (more: Partial<ConfiguredField>): ConfiguredField => ({
  id: 'f',
  label: 'Field',
  type: 'freeText',
  order: 1,
  canDelete: true,
  canRename: true,
  isRequired: false,
  ...more,
});
const { participantRoles, skillAreas } = SESSION_DATA_ITEMS;
const SENTENCES = {
  byCode: { [participantRoles]: 'Ada was there.', [skillAreas]: 'Labels.' },
  separator: '\n',
};

// Printing and being answered are separate questions: "perhaps" prints nothing for a yes/no field
// and still counts as an answer. An option that no longer exists ("gone") prints as it was stored,
// while blank entries drop out. With data parts the generated sentences win over "typed", and they
// don't follow the order of `dataParts`.
test.each<[Partial<ConfiguredField>, NoteResponse, string, boolean]>([
  [{ type: 'numeric' }, '.5', '.5', true],
  [{ type: 'numeric' }, '-', '', false],
  [{ type: 'numeric' }, '1e3', '', false],
  [{ type: 'yesNo' }, 'YES', 'Yes', true],
  [{ type: 'yesNo' }, 'perhaps', '', true],
  [
    { type: 'multiSelect', options: ['a', 'b'], optionLabels: { b: 'Bee' } },
    ['b', ' ', 'gone'],
    'Bee, gone',
    true,
  ],
  [{ type: 'checkbox', options: ['a'] }, [' '], '', false],
  [
    { type: 'sessionData', dataParts: [skillAreas, participantRoles] },
    'typed',
    'Ada was there.\nLabels.',
    true,
  ],
])('%o answered with %j prints %j', (more, response, printed, isAnswered) => {
  const responses = { f: response };
  expect(fieldPrintedValue(field(more), responses, SENTENCES)).toBe(printed);
  expect(isFieldAnswered(field(more), responses)).toBe(isAnswered);
});

test('prints the details of the options that take one, on one line', () => {
  const choice = field({ type: 'multiSelect', options: ['Snack', 'Toy'], detailOptions: ['Snack'] });
  const responses = {
    f: ['Snack', 'Toy'],
    [detailKey('f', 'Snack')]: ' twice \n daily ',
    [detailKey('f', 'Toy')]: 'ignored',
  };
  expect(fieldPrintedValue(choice, responses)).toBe('Snack: twice daily, Toy');
});

test('a sentence is retyped only when its text or its formatting differs', () => {
  const sentence = field({ type: 'composedSentence', sentence: `*Now:* {{${skillAreas}}}` });
  const generated = fieldPrintedValue(sentence, {}, SENTENCES);
  expect(generated).toBe('Now: Labels.');
  const override = (responses: Record<string, string>) => composedOverride(sentence, responses, SENTENCES);
  expect(override({ f: generated })).toBeNull();
  // The text is unchanged, but the mere presence of the format key, even empty, makes it a retyped
  // sentence.
  expect(override({ f: generated, [fmtKey('f')]: '' })).toEqual({ printed: generated, fmt: null });
  expect(override({ f: 'Own words' })).toEqual({ printed: 'Own words', fmt: null });
  // An empty answer is kept as such; only a missing key brings the generated sentence.
  expect(fieldPrintedValue(sentence, { f: '' }, SENTENCES)).toBe('');
});

test('an answer that is taken back leaves no key', () => {
  const responses = { a: 'x' };
  // `toBe` demands the very same object, so removing an absent key must not copy the map.
  expect(setResponse(responses, 'b')).toBe(responses);
  expect(setResponse({ a: 'x', b: 'y' }, 'b')).toEqual(responses);
});
