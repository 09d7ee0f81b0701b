/*
 * Fixes which edits nextPinValue takes and which it refuses, one row for each rule.
 */
import { expect, test } from 'vitest';
import { nextPinValue } from './pinValue';

// "1212" can be 12 with 12 or with 21 put in, which would give 1212 or 1221, so 12 stays.
test.each([
  ['a fifth digit is refused', '1234', '12345', '1234'],
  ['letters between pasted digits are dropped', '', '1a2b3c4', '1234'],
  ['deleting a digit inside removes the last one', '1234', '134', '123'],
  ['a digit typed inside is added at the end', '12', '192', '129'],
  ['an ambiguous insertion is refused', '12', '1212', '12'],
  ['a replacement is refused', '12', '13', '12'],
])('%s', (_rule, current, text, expected) => {
  expect(nextPinValue(current, text)).toBe(expected);
});
