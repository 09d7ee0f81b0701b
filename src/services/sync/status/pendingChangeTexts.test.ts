/*
 * Checks the state, label and counts given to queued changes, and the exact wording of the
 * headline for different totals. The first test runs a small queue through
 * `describePendingChanges` and compares its headline with what `pendingChangesHeadline` gives for
 * the same counts. The table below it then pins that wording itself, so a change of text has to be
 * made there too.
 */
import { expect, test } from 'vitest';
import { describePendingChanges, pendingChangesHeadline } from './pendingChangeTexts';

test('each waiting change is told by its record, age and state', () => {
  const change = (id: string, attempts: number, tableName = 'msemr_observation') => ({
    id,
    tableName,
    recordId: 'r',
    attempts,
    createdAt: '2025-03-10T14:00:00Z',
  });
  // The attempts 10 and 9 lie on either side of the parking threshold. The empty id is among the
  // refusals on purpose: it must still not count as refused.
  const { items, ...counts } = describePendingChanges(
    [
      change('1', 10),
      change('2', 10, 'MSEMR_Encounter'),
      change('3', 9),
      change('4', 0, 'other'),
      change('', 0),
    ],
    (createdAt) => `since ${createdAt.slice(0, 10)}`,
    new Set(['1', '']),
  );
  // The first change also has 10 attempts, but a refusal goes before failing.
  expect(items.map(({ state }) => state)).toEqual(['refused', 'failing', 'retrying', 'waiting', 'waiting']);
  // The key ends in the position 1, not in the id '2', and the label is found although the table
  // name has capitals.
  expect(items[1]).toEqual({
    key: 'MSEMR_Encounter/r/1',
    label: 'Session',
    state: 'failing',
    age: 'since 2025-03-10',
    reference: 'MSEMR_Encounter/r',
  });
  expect(items[3]?.label).toBe('Other change');
  // Two do not get through: one refused and one failing.
  expect(counts).toEqual({
    failingCount: 2,
    refusedCount: 1,
    headline: pendingChangesHeadline(5, 2, 1),
  });
});

// Each row holds total, failing and refused, where failing includes the refused. In the row 3, 3,
// 1 only some of the failing changes are refused, so the general text is expected.
test.each([
  [0, 0, 0, 'Everything on this device has reached the server.'],
  [
    2,
    0,
    0,
    'These changes are saved on this device and are still being sent. They send on their own — no action needed.',
  ],
  [
    1,
    1,
    1,
    'This change was refused: your account is not allowed to make it. It is still saved on this device. Ask your administrator to check your access, and send the reference below to support if it should be allowed.',
  ],
  [
    5,
    2,
    2,
    '2 of these were refused: your account is not allowed to make them. They are still saved on this device. Ask your administrator to check your access, and send the references below to support if they should be allowed.',
  ],
  [
    3,
    3,
    1,
    'These changes are not reaching the server. Nothing has been lost — they are still saved on this device. Send the references below to support so they can look.',
  ],
  [
    4,
    1,
    0,
    '1 of these is not reaching the server. Nothing has been lost — it is still saved on this device. Send the reference below to support so they can look.',
  ],
])('of %i changes %i do not get through, %i refused', (total, failing, refused, headline) => {
  expect(pendingChangesHeadline(total, failing, refused)).toBe(headline);
});
