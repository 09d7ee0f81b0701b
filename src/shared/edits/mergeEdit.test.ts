import { expect, it } from 'vitest';
import {
  ChangedMeanwhileError,
  changedFields,
  mergeEditedIds,
  mergeEditedOrder,
  mergeEditedText,
} from './mergeEdit';

it('writes only what the person changed', () => {
  const shown = { name: 'Colors', trials: 5, people: ['a'], days: { mon: 1 } };
  expect(changedFields(shown, { ...shown, trials: 6, people: ['a'], days: { mon: 1 } })).toEqual({
    trials: 6,
  });
  expect(changedFields(shown, { ...shown, people: [] })).toEqual({ people: [] });
});

it.each([
  ['what a colleague added stays', ['a'], ['a', 'b'], ['a', 'c'], ['a', 'c', 'b']],
  ['what a colleague took out stays out', ['a', 'b'], ['a', 'b', 'c'], ['a'], ['a', 'c']],
  ['what the person took out goes', ['A', 'b'], ['b'], ['a', 'b', 'c'], ['b', 'c']],
  ['what both added is there once', [], ['B'], ['b'], ['b']],
])('%s', (_case, shown, edited, stored, merged) => {
  expect(mergeEditedIds(shown, edited, stored)).toEqual(merged);
});

it.each([
  ['a colleague moved, the person added', 'abc', 'abcx', 'cab', 'cabx'],
  ['a colleague added in the middle, the person at the end', 'abc', 'abcx', 'aybc', 'aybcx'],
  ['a colleague added, the person moved', 'abc', 'cab', 'abyc', 'caby'],
  ['both added at the end', 'abc', 'abcx', 'abcy', 'abcyx'],
  ['both moved', 'abc', 'cab', 'bac', 'cab'],
  ['both took out and added', 'abcd', 'xacd', 'abdy', 'xady'],
])('merges a list whose order counts: %s', (_case, ...lists) => {
  const [shown = [], edited = [], stored = [], merged] = lists.map((list) => [...list]);
  expect(mergeEditedOrder(shown, edited, stored)).toEqual(merged);
});

it.each([
  ['Tired', 'Tired', 'Tired. Bit his hand.', 'Tired. Bit his hand.'],
  ['Tired', 'Tired and hungry', 'Tired', 'Tired and hungry'],
  ['Tired', 'Tired and hungry', 'Tired\n', 'Tired and hungry'],
  ['Wet. Dry.', 'Wet.\nDry.', 'Wet. Dry.', 'Wet.\nDry.'],
  ['Tired', null, 'Tired', ''],
  ['Tired', 'Awake', 'Awake', 'Awake'],
])('%j became %j over %j: %j is stored', (shown, edited, stored, merged) => {
  expect(mergeEditedText(shown, edited, stored)).toBe(merged);
});

it('keeps a text that somebody else has changed until the person decides', () => {
  const merge = () => mergeEditedText('Tired', 'Tired Went home early.', 'Tired. Bit his hand.');
  expect(merge).toThrow(ChangedMeanwhileError);
  expect(merge).toThrow(expect.objectContaining({ stored: 'Tired. Bit his hand.' }));
});
