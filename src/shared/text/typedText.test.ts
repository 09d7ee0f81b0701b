/*
 * Pins how commas are read: a thousands comma needs an earlier nonzero digit, so "0,500" is a
 * half.
 */
import { expect, test } from 'vitest';
import { leadingNumber } from './typedText';

test.each([
  ['1,5', 1.5],
  ['0,500', 0.5],
  ['-2,25 m', -2.25],
  ['1,000,000', 1_000_000],
  ['1,200.5', 1200.5],
  ['007', 7],
  ['80%', 80],
  ['4, 5', 4],
  ['many', null],
  [' ', null],
])('"%s" begins with %s', (text, number) => {
  expect(leadingNumber(text)).toBe(number);
});
