/*
 * Covers bringing an edit into a record that changed meanwhile: which fields count as changed, and
 * how id lists and comments combine. Table rows give shown, edited and stored values, then the
 * expected result.
 */
import { expect, it } from 'vitest';
import { changedFields, mergeEditedComment, mergeEditedIds } from './mergeEdit';

it('writes only what the person changed', () => {
  const shown = { name: 'Colors', trials: 5, people: ['a'], days: { mon: 1 } };
  // `people` and `days` are new objects with equal content, so only `trials` counts.
  expect(changedFields(shown, { ...shown, trials: 6, people: ['a'], days: { mon: 1 } })).toEqual({
    trials: 6,
  });
  expect(changedFields(shown, { ...shown, people: [] })).toEqual({ people: [] });
});

// In the third row, taking out 'A' removes the stored 'a' too.
it.each([
  ['what a colleague added stays', ['a'], ['a', 'b'], ['a', 'c'], ['a', 'c', 'b']],
  ['what a colleague took out stays out', ['a', 'b'], ['a', 'b', 'c'], ['a'], ['a', 'c']],
  ['what the person took out goes', ['A', 'b'], ['b'], ['a', 'b', 'c'], ['b', 'c']],
  ['what both added is there once', [], ['B'], ['b'], ['b']],
])('%s', (_case, shown, edited, stored, merged) => {
  expect(mergeEditedIds(shown, edited, stored)).toEqual(merged);
});

// A stored text that differs from the shown one only in white space counts as unchanged, so the
// edit replaces it; when both really differ, the stored text comes first.
it.each([
  ['Tired', 'Tired', 'Tired. Bit his hand.', 'Tired. Bit his hand.'],
  ['Tired', 'Tired and hungry', 'Tired', 'Tired and hungry'],
  ['Tired', 'Tired and hungry', 'Tired\n', 'Tired and hungry'],
  ['Wet. Dry.', 'Wet.\nDry.', 'Wet. Dry.', 'Wet.\nDry.'],
  ['Tired', null, 'Tired', ''],
  ['Tired', 'Awake', 'Awake', 'Awake'],
  ['Tired', 'Went home early.', 'Bit his hand.', 'Bit his hand.\nWent home early.'],
  ['Tired', '', 'Bit his hand.', 'Bit his hand.'],
])('a comment %j became %j over %j: %j is stored', (shown, edited, stored, merged) => {
  expect(mergeEditedComment(shown, edited, stored)).toBe(merged);
});
