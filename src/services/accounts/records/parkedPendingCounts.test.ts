/*
 * Parks a count and reads it back, then sets the remembered value and the stored one apart to
 * check that the larger count wins and that any doubt outweighs a number.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { page } from '../../../../tests/support/installedBrowserGlobals';
import { preferencesStorage } from '../../../ground/storage/preferencesStorage';
import { parkPendingChangeCount, readParkedPendingCount } from './parkedPendingCounts';

const ACCOUNT = 'north~jane';
const STORED_KEY = `@brevanvima:pending_at_park_${ACCOUNT}`;

afterEach(() => {
  vi.restoreAllMocks();
  preferencesStorage.clearAll();
  page.reset();
});

it.each([
  [async () => 2.7, 2],
  [async () => -1, 'unknown'],
  [async () => null, 'unknown'],
  [() => Promise.reject(new Error('closed')), 'unknown'],
])('parks what it could count', async (read, parked) => {
  await parkPendingChangeCount(ACCOUNT, read);
  expect(await readParkedPendingCount(ACCOUNT)).toBe(parked);
});

it.each([
  ['3', '5', 5],
  ['2', 'unknown', 'unknown'],
  ['4', null, 4],
  [null, null, null],
])('takes the larger of %s in memory and %s in storage', async (memory, stored, count) => {
  if (memory) await preferencesStorage.setStringAsync(`pending_at_park_${ACCOUNT}`, memory);
  // Local storage is changed directly, as another window would do it, so the two readings can
  // differ from each other.
  if (stored) page.localStorage.setItem(STORED_KEY, stored);
  else page.localStorage.removeItem(STORED_KEY);
  expect(await readParkedPendingCount(ACCOUNT)).toBe(count);
});

// Nothing was parked here, which would normally read as null; the failed read turns that into
// "unknown", so the account counts as holding work.
it('knows nothing when storage cannot be read', async () => {
  vi.spyOn(page.localStorage, 'getItem').mockImplementation(() => {
    throw new Error('no access');
  });
  expect(await readParkedPendingCount(ACCOUNT)).toBe('unknown');
});
