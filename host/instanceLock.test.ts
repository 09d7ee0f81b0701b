/*
 * Drives the lock's retry loop with a counted request and a mocked pause, then times the real
 * pause.
 */
import { expect, test, vi } from 'vitest';
import { acquireInstanceLock, sleepSync } from './instanceLock';

test.each([
  { grantedAt: 1, result: { acquired: true, attempts: 1 }, pauses: 0 },
  { grantedAt: 4, result: { acquired: true, attempts: 4 }, pauses: 3 },
  { grantedAt: 99, result: { acquired: false, attempts: 10 }, pauses: 9 },
])('a lock granted at try $grantedAt costs $pauses pauses', ({ grantedAt, result, pauses }) => {
  const sleep = vi.fn();
  let tries = 0;
  // The request succeeds at exactly one try; 99 lies beyond the ten attempts, so that case runs
  // out with nine pauses.
  expect(acquireInstanceLock({ requestLock: () => ++tries === grantedAt, sleep })).toEqual(result);
  expect(sleep.mock.calls).toEqual(Array(pauses).fill([60]));
});

test('the pause holds the thread', () => {
  const start = performance.now();
  sleepSync(20);
  expect(performance.now() - start).toBeGreaterThanOrEqual(19);
});
