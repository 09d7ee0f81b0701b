/*
 * Checks the answering rules of configured note fields without rendering anything. Made-up
 * sections and responses go through the functions for choices, required fields and typed numbers,
 * and the results are compared with literal values. The cases share one field helper and no
 * changing state, so they can run in any order.
 */
import { expect, it } from 'vitest';
import { noteField, noteSection as section } from '../../../../tests/support/screens/noteTemplates';
import { choiceRows, pressChoice } from './choices';
import { missingRequiredFields, requiredFieldsMessage } from './requiredFields';
import { cleanNumberEntry } from './typedAnswers';

/**
 * The extra settings are spread last, so a case can still pass isRequired: false.
 */
const field: typeof noteField = (id, more) => noteField(id, { isRequired: true, ...more });

it('names the required fields that are unanswered, and those whose number is none', () => {
  const sections = [
    section('Goals', [field('Progress', { type: 'numeric' }), field('Other', { isRequired: false })]),
    section('Visits', [
      field('Planned', { type: 'numeric', isRequired: false }),
      field('Kept', { type: 'numeric', isRequired: false }),
    ]),
    section('Plan', [field('Next steps')], { hideFieldLabelWhenSingleField: true }),
    section('Data', [field('Scores', { type: 'sessionData' }), field('Level', { type: 'dropdown' })]),
    section('People', [field('Who')], { controls: ['participants'] }),
  ];
  // Progress holds a lone sign and Kept a fraction, so both are named, Kept although it is
  // optional. Planned is optional and blank, so it is not. Scores, Level and Who stay out of the
  // message although the helper makes them required.
  const missing = missingRequiredFields(sections, { Progress: '-', Kept: '4/5' });
  expect(requiredFieldsMessage(missing, 'saving')).toBe(
    'Please complete the following required fields before saving the session note:\n• Goals — Progress\n• Visits — Kept\n• Plan',
  );
});

// A minus is dropped only when it is neither first nor after a digit, hence "5-" stays.
it.each([
  ['1.2.3', '1.23'],
  ['-a5', '-5'],
  ['5-', '5-'],
  ['1.5-2', '1.5-2'],
  ['2–3', '2–3'],
  ['.', '.'],
  ['1,5', '1,5'],
  ['1,234.5', '1234.5'],
  ['4/5', '4/5'],
])('takes %s as %s', (typed, number) => {
  expect(cleanNumberEntry(typed)).toBe(number);
});

it('shows an answer that is no longer offered, but does not offer it', () => {
  const choice = field('Mood', { type: 'multiSelect', options: ['calm', 'tired'] });
  const answer = ['sad', 'tired'];
  const labels = (isEditable: boolean) => choiceRows(choice, answer, isEditable).map(({ label }) => label);
  expect([labels(false), labels(true)]).toEqual([
    ['tired', 'sad'],
    ['calm', 'tired'],
  ]);
  // The outdated "sad" has no row while editing, yet a press on another option must not lose it.
  expect(pressChoice(choice, answer, 'calm')).toEqual(['sad', 'tired', 'calm']);
});

// The options a and b are passed to the yesNo field too, where they have no effect.
it.each([
  ['dropdown', 'a', undefined],
  ['yesNo', 'yes', 'yes'],
] as const)('a chosen option of a %s pressed again', (type, option, answer) => {
  expect(pressChoice(field('f', { type, options: ['a', 'b'] }), option, option)).toBe(answer);
});
