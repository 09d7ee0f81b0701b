/*
 * Pins the wording for a change five minutes old and one 40 seconds ahead of the clock.
 */
import { expect, it } from 'vitest';
import { agoText } from './agoText';

it.each([
  ['2026-03-02T10:00:00Z', '5 minutes ago'],
  ['2026-03-02T10:05:40Z', 'less than a minute ago'],
])('a change of %s was made %s', (date, text) => {
  expect(agoText(new Date(date), new Date('2026-03-02T10:05:00Z'))).toBe(text);
});
