// @vitest-environment jsdom
import { render } from '@testing-library/react';
import { expect, test } from 'vitest';
import { Avatar } from './Avatar';

// Covers credentials after a comma, a doubled space, a surname put first, a single word and a
// blank name.
test.each([
  ['Marcus Hale, BT', 'MH'],
  ['Dana  Lee Whitfield, BCBA, LBA', 'DW'],
  ['Moss, Ada', 'AM'],
  ['Mia', 'MI'],
  [' ', '?'],
])('the initials of "%s" are %s', (name, initials) => {
  expect(render(<Avatar name={name} />).container.textContent).toBe(initials);
});
