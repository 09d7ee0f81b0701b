import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { installBrowserGlobals } from '../../../tests/support/browserGlobals';
import {
  clearActiveAccount,
  registerDiscoveredEnvironment,
  setActiveAccount,
} from '../environment/environments';
import { errorReporter } from '../reporting/errorReporter';

installBrowserGlobals();
const { featureFlagService } = await import('./featureFlagService');
const {
  connectFlags,
  installServerFeatureFlagRefresh,
  invalidateServerFeatureFlags,
  refreshServerFeatureFlags,
} = await import('./serverFeatureFlagService');

const api = vi.hoisted(() => ({ baseUrl: '' }));
vi.mock('../environment/brevanApi', async (load) => ({
  ...(await load<typeof import('../environment/brevanApi')>()),
  getBrevanApiBaseUrl: () => api.baseUrl,
}));

let answer: (response: ServerResponse) => void;
const requests: IncomingMessage[] = [];
const server = createServer((request, response) => {
  requests.push(request);
  answer(response);
});

const json = (status: number, body: unknown) => (response: ServerResponse) => {
  response.writeHead(status, { 'content-type': 'application/json' }).end(JSON.stringify(body));
};
const subscribe = vi.fn();
const isDark = () => featureFlagService.isEnabled('enableDarkMode');

beforeAll(async () => {
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done));
  api.baseUrl = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  connectFlags({
    onSyncLanded: subscribe,
    getAccessToken: async () => 'token-1',
    headersFor: (token, { extra }) => ({ Authorization: `Bearer ${token}`, ...extra }),
  });
});
afterAll(() => server.close());

beforeEach(() => {
  requests.length = 0;
  answer = json(200, { flags: { 'feature:dark-mode': true } });
  const key = registerDiscoveredEnvironment({
    name: 'North',
    environmentUrl: 'https://north.crm.example',
    ostrelUrl: 'https://records.example',
    initialSyncUrl: 'https://functions.example/api/sync',
  });
  setActiveAccount(key, `${key}~jane`);
  featureFlagService.saveServerValues(`${key}~jane`, {});
  for (const channel of ['log', 'warn', 'error'] as const) vi.spyOn(console, channel).mockReturnValue();
});
afterEach(() => vi.restoreAllMocks());

test('saves what the server answers, and keeps it through a failure', async () => {
  await refreshServerFeatureFlags();
  expect(isDark()).toBe(true);
  expect(requests[0]?.url).toBe('/api/v1/pull/feature-flags');
  expect(requests[0]?.headers).toMatchObject({
    authorization: 'Bearer token-1',
    'x-brevan-org-id': 'https://north.crm.example',
  });

  answer = json(404, {});
  await refreshServerFeatureFlags();
  expect(console.log).toHaveBeenCalledOnce(); // expected: an older server
  answer = json(500, {});
  await refreshServerFeatureFlags();
  expect(console.error).toHaveBeenCalledOnce();
  answer = json(200, {});
  await refreshServerFeatureFlags();
  expect(isDark()).toBe(true);
  answer = json(200, { flags: {} });
  await refreshServerFeatureFlags();
  expect(isDark()).toBe(false);
});

test('calls during a fetch cause exactly one more', async () => {
  await Promise.all([1, 2, 3, 4].map(() => refreshServerFeatureFlags()));
  expect(requests).toHaveLength(2);
});

test('an invalidation drops the answer under way and the fetch after it', async () => {
  answer = (response) => {
    invalidateServerFeatureFlags();
    json(200, { flags: { 'feature:dark-mode': true } })(response);
  };
  await Promise.all([refreshServerFeatureFlags(), refreshServerFeatureFlags()]);
  expect(requests).toHaveLength(1);
  expect(isDark()).toBe(false);
});

test('without an account it asks nothing and says why', async () => {
  clearActiveAccount();
  const captureLog = vi.spyOn(errorReporter, 'captureLog');
  await refreshServerFeatureFlags();
  expect(requests).toHaveLength(0);
  expect(captureLog).toHaveBeenCalledExactlyOnceWith('info', 'feature_flags.fetch_skipped', {
    reason: 'account_key_unresolved',
  });
});

test('refreshes after every landed sync, subscribed once', () => {
  installServerFeatureFlagRefresh();
  installServerFeatureFlagRefresh();
  expect(subscribe).toHaveBeenCalledExactlyOnceWith(refreshServerFeatureFlags);
});
