/*
 * Runs the real client, sign-in and discovery against a local test server and checks which
 * requests arrive there, with which headers and how often. Rules and token settings on the server
 * produce refusals, held answers and expired tokens; the tests then compare the server's request
 * log, the stored values and the announced events. Server, page, signed-in person and event list
 * are shared by all tests, so every test starts from a reset with the clinician's account open.
 * The support import stands first because imports are evaluated in order, and the services come
 * after it.
 */
import '../../../tests/support/installedBrowserGlobals';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { installHostBridges } from '../../../tests/support/hostBridges';
import { page } from '../../../tests/support/installedBrowserGlobals';
import { serveTests } from '../../../tests/support/serveTests';
import { installSignInPage, startIdentityServer } from '../../../tests/support/window/signInPage';
import { accountKeyFor } from '../../config/environmentKeys';
import { STORAGE_KEYS } from '../../config/storageKeys';
import {
  getAccountKey,
  registerDiscoveredEnvironment,
  setActiveAccount,
} from '../../ground/environment/environments';
import { serverNow } from '../../ground/platform/serverClock';
import { secureStorage } from '../../ground/storage/secureStorage';
import { envDiscoveryService } from '../auth/discovery/envDiscoveryService';
import { auth0Service } from '../auth/provider/auth0Service';
import { apiEvents } from '../http/apiEvents';
import { apiClient } from './apiClient';
import { withTokenRefreshRetry } from './refreshAccessTokenOnce';

const CLINICIAN = 'clinician@practice.example';
const SUPERVISOR = 'supervisor@practice.example';
const PIN = '/api/user/pin';
/**
 * The path as the server sees it: the client is called with `PIN` and puts the environment's base
 * address in front.
 */
const RECORD_PIN = `/record/north${PIN}`;

const signIn = installSignInPage();
installHostBridges({ database: false });
/**
 * The listeners are registered once for the whole run, so the array is emptied before each test
 * and never replaced.
 */
const announced: string[] = [];
apiEvents.on('unauthorized', () => announced.push('unauthorized'));
apiEvents.on('reauthRequired', () => announced.push('reauthRequired'));
const server = await serveTests(startIdentityServer);

beforeEach(async () => {
  server.control.reset();
  page.reset();
  await openAccount(CLINICIAN);
  // Opening the account makes requests of its own; they are cleared so that the tests count only
  // theirs.
  server.control.clearRequests();
  announced.length = 0;
});

/**
 * Goes through login and discovery like a real sign-in. Called a second time within a test, it
 * changes the open account while a request is under way.
 */
async function openAccount(email: string): Promise<void> {
  signIn.as = email;
  const { accessToken } = await auth0Service.login();
  const [environment] = await envDiscoveryService.discover(accessToken);
  if (!environment) throw new Error('The person has no environment');
  setActiveAccount(registerDiscoveredEnvironment(environment), accountKeyFor(environment, email));
  // The login alone doesn't replace the stored bearer. The test with another person's credential
  // relies on this: it logs in without calling this function.
  await secureStorage.set(STORAGE_KEYS.AUTH_TOKEN, accessToken);
}

/** Requests under way at the same time: the refresh is answered only once all of them were refused. */
async function getTogether(count: number) {
  // While the refresh is held no request can be sent again, so exactly `count` answers arrive
  // before the wait below ends.
  const refresh = server.control.addRule({ match: { path: '/oauth/token' }, do: { hold: true } });
  const received: number[] = [];
  // Used as a counter: axios calls it for every answer. `push` returns the new length, which is
  // always above 0, so the result is simply `status === 200`.
  const validateStatus = (status: number) => received.push(status) > 0 && status === 200;
  const requests = Array.from({ length: count }, () => apiClient.get(PIN, { validateStatus }));
  // Attached before the wait, so that a request failing early isn't reported as an unhandled
  // rejection.
  const answers = Promise.allSettled(requests);
  await vi.waitUntil(() => received.length === count);
  server.control.removeRule(refresh);
  return answers;
}

const statusesOf = (path: string) => server.control.requests(0, path).map(({ status }) => status);

describe('where requests go', () => {
  it('sends records to the environment and platform requests to the platform', async () => {
    await apiClient.get(PIN);
    await apiClient.get('/api/v1/pull/feature-flags', { brevanOrgId: 'https://north.practice.example' });
    const [record, platform] = server.control.requests();
    expect(record?.path).toBe(RECORD_PIN);
    expect(record?.headers).toMatchObject({ 'zumo-api-version': '2.0.0', dbschemaversion: '10' });
    expect(platform?.headers).toMatchObject({
      'x-brevan-org-id': 'https://north.practice.example',
      dbschemaversion: '10',
    });
    // The client sets this header by default and takes it off again for requests to the platform.
    expect(platform?.headers).not.toHaveProperty('zumo-api-version');
  });

  it('tells the time of the server there, for sessions that begin before a pull', async () => {
    await apiClient.get(PIN);
    // If no server time was learned, the 0 makes the difference as large as the time since 1970,
    // far above the minute allowed, and the test fails.
    expect(Math.abs(Date.now() - (serverNow() ?? 0))).toBeLessThan(60_000);
  });
});

describe('a refused token', () => {
  it('is refreshed once for all requests, each of which is sent again', async () => {
    server.control.setTokens({ expireAccess: true });
    const answers = await getTogether(5);
    expect(answers).toMatchObject(Array(5).fill({ value: { status: 200 } }));
    // Ten requests in all: five refused with 401 and the same five sent again. Sorting makes the
    // order of arrival irrelevant.
    expect(statusesOf(RECORD_PIN).toSorted()).toEqual([...Array(5).fill(200), ...Array(5).fill(401)]);
    expect(statusesOf('/oauth/token')).toEqual([200]);
    expect(announced).toEqual([]);
  });

  it('asks for a new sign-in when the refresh is revoked, and keeps the data', async () => {
    const before = storedEntries();
    server.control.setTokens({ expireAccess: true, refuseRefresh: 'invalid_grant' });
    const answers = await getTogether(2);
    // The error of the failed refresh replaces the 401 that set it off, for both waiting requests,
    // yet it is announced once.
    expect(answers).toMatchObject(Array(2).fill({ reason: { name: 'Auth0ReauthRequiredError' } }));
    expect(announced).toEqual(['reauthRequired']);
    expect(storedEntries()).toEqual(before);
  });

  it('is announced once when the fresh one is refused as well', async () => {
    server.control.addRule({ match: { path: RECORD_PIN }, do: { status: 401 } });
    // Each round is refused, refreshes, is sent again and is refused again. The second refusal
    // finds `_retry` set and announces instead of refreshing once more.
    for (let request = 0; request < 2; request += 1) {
      await expect(apiClient.get(PIN)).rejects.toMatchObject({
        response: { status: 401 },
        brevanRoute: 'GET /api/user/pin',
      });
    }
    // Each request refreshed successfully, which ends the bad period before it.
    expect(announced).toEqual(['reauthRequired', 'reauthRequired']);
    // The stored token was renewed a moment ago, well within the 120 seconds in which a refused
    // one isn't renewed again. So no refresh takes place, nothing ends the bad period, and the
    // count stays at two.
    await expect(apiClient.get(PIN, { noRetry: true })).rejects.toMatchObject({ response: { status: 401 } });
    expect(announced).toHaveLength(2);
  });

  it('is refreshed, but the request left to its caller, when that repeats it itself', async () => {
    server.control.setTokens({ expireAccess: true });
    await expect(apiClient.post(PIN, '"1234"', { noRetry: true })).rejects.toMatchObject({
      name: 'NotReplayedError',
      message: 'request not replayed after token refresh',
    });
    // One request only: the token was renewed, but the client didn't repeat the post.
    expect(statusesOf(RECORD_PIN)).toEqual([401]);
    // Succeeds at once because the first call left the fresh token in the store.
    expect((await apiClient.post(PIN, '"1234"', { noRetry: true })).status).toBe(200);
  });

  it('gives requests made elsewhere their first answer when nothing better can be had', async () => {
    server.control.setTokens({ refuseRefresh: 'invalid_grant' });
    const send = vi.fn(async (token?: string) => ({ status: 401, token }));
    // The refresh is refused, yet the helper hands back the first answer instead of throwing;
    // `token` is undefined since that call was made without one.
    expect(await withTokenRefreshRetry(send)).toEqual({ status: 401, token: undefined });
    expect(send).toHaveBeenCalledOnce();
  });
});

describe('a credential of another person', () => {
  it('never reaches the requests of the open account', async () => {
    const ownToken = await secureStorage.get(STORAGE_KEYS.AUTH_TOKEN);
    signIn.as = SUPERVISOR;
    // Puts the supervisor into the credential slot while the clinician's account stays open, which
    // is the mismatch under test.
    await auth0Service.login();
    // The expired token forces a refresh, the point where the supervisor's credential would come
    // into play.
    server.control.setTokens({ expireAccess: true });
    server.control.clearRequests();

    await expect(apiClient.get(PIN)).rejects.toMatchObject({
      name: 'SlotIdentityMismatchError',
      accountKey: getAccountKey(),
      slotIdentity: SUPERVISOR,
    });
    expect(await secureStorage.get(STORAGE_KEYS.AUTH_TOKEN)).toBe(ownToken);
    const bearers = server.control.requests(0, RECORD_PIN).map(({ headers }) => headers.authorization);
    // Only the first attempt went out, with the clinician's own bearer; it was never repeated with
    // another.
    expect(bearers).toEqual([`Bearer ${ownToken}`]);
    expect(announced).toEqual([]);
  });

  it('is refused before anything is sent when the caller named its person', async () => {
    const request = apiClient.get(PIN, { expectSubject: 'auth0|practice-supervisor' });
    await expect(request).rejects.toMatchObject({ name: 'SlotIdentityMismatchError', slotIdentity: null });
    // The subject is compared while the request is being prepared, so the server sees nothing.
    expect(server.control.requests()).toEqual([]);
  });
});

describe('a passing trouble', () => {
  // A hundredth of a second, so that the waits between attempts don't slow the tests down.
  const soon = { 'Retry-After': '0.01' };

  it('is waited out', async () => {
    // Three failures are the most that can be waited out: the fourth attempt is the last one and
    // succeeds here.
    server.control.addRule({ match: { path: RECORD_PIN }, times: 3, do: { status: 503, headers: soon } });
    expect((await apiClient.get(PIN)).status).toBe(200);
    expect(statusesOf(RECORD_PIN)).toEqual([503, 503, 503, 200]);
  });

  it('that will last is told at once, and not waited out behind a spinner', async () => {
    // The server asks for an hour. The client gives up after the first answer instead of waiting
    // that long.
    const maintenance = { status: 503, headers: { 'Retry-After': '3600' } };
    server.control.addRule({ match: { path: RECORD_PIN }, do: maintenance });
    await expect(apiClient.get(PIN)).rejects.toMatchObject({ response: { status: 503 } });
    expect(statusesOf(RECORD_PIN)).toEqual([503]);
  }, 10_000);

  it('ends after four attempts', async () => {
    server.control.addRule({ match: { path: RECORD_PIN }, do: { status: 429, headers: soon } });
    await expect(apiClient.post(PIN, '"1234"')).rejects.toMatchObject({
      response: { status: 429 },
      brevanRoute: 'POST /api/user/pin',
    });
    // The first attempt and three repeats. The rule has no `times`, so the server would go on
    // refusing.
    expect(statusesOf(RECORD_PIN)).toHaveLength(4);
  });

  // The two statuses take different ways through the client, 429 the timed repeat and 401 the
  // token refresh. Both must check that the account is still the same before sending again.
  it.each([429, 401])('never sends a request for the account opened meanwhile (%i)', async (status) => {
    const answer = { status, headers: soon, hold: true };
    server.control.addRule({ match: { path: RECORD_PIN }, do: answer });
    const request = apiClient.post(PIN, '"1234"');
    // The request may fail before the `expect` below is attached; this handler keeps that from
    // counting as unhandled.
    request.catch(() => undefined);
    await vi.waitUntil(() => statusesOf(RECORD_PIN).length === 1);
    await openAccount(SUPERVISOR);
    // Lets the held answer go only now that the supervisor's account is open, so the client has to
    // decide about a repeat after the change.
    server.control.removeRule();
    await expect(request).rejects.toMatchObject({ response: { status } });
    expect(statusesOf(RECORD_PIN)).toHaveLength(1);
  });
});

/**
 * Names of the stored entries only, sorted so that their order doesn't matter; a changed value
 * under the same name isn't noticed.
 */
function storedEntries(): string[] {
  const { localStorage } = page;
  return Array.from({ length: localStorage.length }, (_, index) => localStorage.key(index) ?? '').toSorted();
}
