/*
 * Runs `webColdStartAction` against a simulated browser page and host, with the session check and
 * the initial-sync check mocked. Each case stores its entries first, then compares the chosen
 * action and the hosts that were allowed along the way. This import stays first because modules
 * evaluate in import order, and the later ones may need the globals.
 */
import '../../../../tests/support/installedBrowserGlobals';
import { beforeEach, expect, it, vi } from 'vitest';
import { installHostBridges } from '../../../../tests/support/hostBridges';
import { page } from '../../../../tests/support/installedBrowserGlobals';
import { secureStorage } from '../../../ground/storage/secureStorage';
import { auth0Service } from '../../auth/provider/auth0Service';
import { initialSyncService } from '../../sync/initial/initialSyncService';
import { webColdStartAction } from './webColdStartAction';

const host = installHostBridges({ database: false });
const ACCOUNTS = JSON.stringify([
  { env: { ostrelUrl: 'https://a.example', initialSyncUrl: 'https://b.example/sync' }, authEmail: 'jane' },
]);

beforeEach(() => {
  page.reset();
  // The host is installed once for all cases, so its set would carry hosts over into the next one.
  host.allowedHosts.clear();
});

it.each([
  [
    'asks for the PIN of a key in parts',
    true,
    { database_key_split: 'true', discovered_envs_full: ACCOUNTS },
    'pin-gate',
  ],
  ['restores a session with accounts', true, { discovered_envs_full: ACCOUNTS }, 'silent-restore'],
  ['looks for environments without accounts', true, {}, 'discover'],
  ['does nothing without a session', false, { discovered_envs_full: ACCOUNTS }, 'none'],
])('%s', async (_case, hasSession, entries: Record<string, string>, expected) => {
  vi.spyOn(auth0Service, 'hasValidCredentials').mockResolvedValue(hasSession);
  vi.spyOn(initialSyncService, 'hasCompletedInitialSync').mockResolvedValue(true);
  for (const [key, value] of Object.entries(entries)) await secureStorage.set(key, value);
  expect(await webColdStartAction()).toBe(expected);
  const isListed = hasSession && 'discovered_envs_full' in entries;
  expect([...host.allowedHosts]).toEqual(isListed ? ['a.example', 'b.example'] : []);
});
