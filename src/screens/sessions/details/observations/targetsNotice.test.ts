/*
 * Checks the text that stands in for an empty list, for targets hidden by status and for targets
 * assigned to others.
 */
import { expect, it } from 'vitest';
import { targetInclusion } from '../../../../../tests/support/targetInclusion';
import { emptyListText } from './targetsNotice';

it.each([
  [{ hiddenByStatus: 3 }, 'There are no in progress targets for this session.'],
  [
    { hiddenByAssignment: 3 },
    'None of this care plan’s 3 targets are shown here — they are not assigned to this session’s provider.',
  ],
])('a session without targets tells why: %j', (hidden, text) => {
  // Three targets are loaded and none shown; only the reason differs.
  expect(emptyListText(targetInclusion({ loaded: 3, shown: 0, ...hidden }))).toBe(
    `${text} Please contact your BCBA for assistance.`,
  );
});
