/*
 * Checks that withAlpha rewrites hex and rgb colours, clamps the opacity and hands back what it
 * cannot take apart.
 */
import { expect, test } from 'vitest';
import { withAlpha } from './themeTokens';

test.each([
  ['#abc', 0.5, 'rgba(170, 187, 204, 0.5)'],
  ['#0098DC', 0.16, 'rgba(0, 152, 220, 0.16)'],
  ['rgba(60,60,67,0.18)', 2, 'rgba(60, 60, 67, 1)'],
  ['rgb(1, 2, 3)', -1, 'rgba(1, 2, 3, 0)'],
  ['#11223344', 0.5, '#11223344'],
  ['tomato', 0.5, 'tomato'],
])('%s at %d is %s', (color, alpha, expected) => {
  expect(withAlpha(color, alpha)).toBe(expected);
});
