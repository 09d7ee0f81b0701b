/*
 * Walks one person through skipped, shared, throttled and forced refreshes; the steps build on
 * each other, because the module remembers the last start.
 */
import { expect, it, vi } from 'vitest';
import { type AccountParts, accountParts, connectAccounts } from '../accountParts';
import { refreshDiscovery } from './refreshDiscovery';

it('looks for new environments every 15 minutes at most, unless asked to', async () => {
  const refreshDiscoveredAccounts = vi.fn(async () => 1);
  const state = {
    isAuthenticated: true,
    isLocked: true,
    userEmail: 'Jane@practice.example',
    refreshDiscoveredAccounts,
  };
  const auth = { getState: () => state } as unknown as AccountParts['auth'];
  connectAccounts({ ...accountParts, auth });
  // Locked, so it is skipped without starting the interval.
  expect(await refreshDiscovery('foreground')).toBe(0);
  state.isLocked = false;
  // The second call joins the first one's run, so both get its count.
  expect(await Promise.all([refreshDiscovery('unlock'), refreshDiscovery('foreground')])).toEqual([1, 1]);
  expect(await refreshDiscovery('foreground')).toBe(0);
  refreshDiscoveredAccounts.mockRejectedValueOnce(new Error('offline'));
  // Force passes the interval, and the failure becomes 0.
  expect(await refreshDiscovery('pull-to-refresh', true)).toBe(0);
  expect(refreshDiscoveredAccounts).toHaveBeenCalledTimes(2);
});
