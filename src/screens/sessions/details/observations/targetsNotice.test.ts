import { expect, it } from 'vitest';
import type { TargetInclusion } from '../../../../services/observations/TargetInclusion';
import { emptyListText } from './targetsNotice';

const nothingShown: TargetInclusion = {
  loaded: 3,
  shown: 0,
  hiddenByStatus: 0,
  hiddenByAssignment: 0,
  hiddenByUnconfigured: 0,
  hiddenByNoData: 0,
  hiddenByCreatedAfter: 0,
  assignmentFilter: 'applied',
};

it.each([
  [{ hiddenByStatus: 3 }, 'There are no in progress targets for this session.'],
  [
    { hiddenByAssignment: 3 },
    'None of this care plan’s 3 targets are shown here — they are not assigned to this session’s provider.',
  ],
])('a session without targets tells why: %j', (hidden, text) => {
  expect(emptyListText({ ...nothingShown, ...hidden })).toBe(
    `${text} Please contact your BCBA for assistance.`,
  );
});
