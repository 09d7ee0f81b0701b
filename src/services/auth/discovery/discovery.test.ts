/*
 * Runs environment discovery and the loading of permissions against a local identity server, and
 * checks the texts about verifying an address. One real sign-in supplies the token for all tests.
 * A test that needs a particular answer adds a rule for the path to the server; without one, the
 * server answers by itself. The rules are removed before each test, and the permissions, which are
 * module state, are reset before each test of their group.
 */
import '../../../../tests/support/installedBrowserGlobals';
import { beforeAll, beforeEach, describe, expect, it, vi } from 'vitest';
import { PracticeDevice } from '../../../../practice-server/PracticeDevice';
import { serveTests } from '../../../../tests/support/serveTests';
import { startIdentityServer } from '../../../../tests/support/window/signInPage';
import { verifiedEmailForSyncMessage, verifyEmailMessage } from '../identity/emailVerificationTexts';
import { auth0Service } from '../provider/auth0Service';
import {
  getPermissionsState,
  loadPermissions,
  parsePermissions,
  resetPermissions,
} from './brevanPermissions';
import { envDiscoveryService } from './envDiscoveryService';

const DISCOVERY = '/api/v1/auth/discoverable-envs';
const ENV = { name: 'A', ostrelUrl: 'https://a.example', initialSyncUrl: 'https://a.example/sync' };

const server = await serveTests(startIdentityServer);
let token: string;
beforeAll(async () => {
  token = (await PracticeDevice.signIn(server.url)).tokens.access_token;
});
beforeEach(() => server.control.removeRule());

const answerWith = (path: string, status: number, body: unknown) =>
  server.control.addRule({ match: { path }, do: { status, body } });

describe('looking up environments', () => {
  it('hands out those that can be opened', async () => {
    // The second entry has a blank sync address, so it must be missing both from the result and
    // from the calls to `onEnv`.
    answerWith(DISCOVERY, 200, [ENV, { ...ENV, initialSyncUrl: ' ' }]);
    const onEnv = vi.fn();
    expect(await envDiscoveryService.discoverStreaming(token, onEnv)).toEqual([ENV]);
    expect(onEnv).toHaveBeenCalledExactlyOnceWith(ENV);
  });

  it('may find none', async () => {
    answerWith(DISCOVERY, 200, []);
    expect(await envDiscoveryService.discover(token)).toEqual([]);
  });

  // The general text, expected wherever the answer gives no more precise reason.
  const connection = 'Could not look up your environment. Please check your connection and try again.';
  // A 400 is explained by its code or by its error text, which is matched regardless of capitals
  // and extra spaces. The successful answers at the end carry no list: they must count as
  // failures, unlike the empty list above, which truly means that there are no environments.
  it.each([
    [401, {}, 'Your sign-in could not be verified. Please try again.'],
    [400, { code: 'no_verified_email' }, /^We could not look up your environments — that sign-in did not/],
    [400, { error: 'The token has No Email  Claim' }, /^We could not look up your environments — that sign/],
    [400, { error: 'something else' }, connection],
    [500, 'broken', connection],
    [200, '', connection],
    [200, {}, connection],
    [200, null, connection],
    [204, null, connection],
  ])('explains a %i answered with %j', async (status, body, message) => {
    answerWith(DISCOVERY, status, body);
    await expect(envDiscoveryService.discover(token)).rejects.toThrow(message);
  });

  // Calls the streaming reader directly, so that its own error texts show and not those meant for
  // the user.
  const stream = () =>
    envDiscoveryService.streamDiscoverableEnvs(server.url + DISCOVERY, token, () => undefined);
  // A text as the last item is the expected error, a list the expected result. A missing end is
  // forgiven once an environment has arrived, but an empty stream is an error, and a reported
  // error rejects even after an environment was read.
  it.each([
    ['a whole stream', [ENV, { type: 'progress' }, { type: 'complete' }], [ENV]],
    ['a stream without its end', [ENV], [ENV]],
    ['nothing at all', [], 'stream truncated'],
    ['a failure after some', [ENV, { type: 'error', detail: 'no more' }], 'no more'],
  ])('reads %s', async (_case, lines, expected) => {
    answerWith(DISCOVERY, 200, lines.map((line) => JSON.stringify(line)).join('\n'));
    if (typeof expected === 'string') await expect(stream()).rejects.toThrow(expected);
    else expect(await stream()).toEqual(expected);
  });
});

describe('permissions', () => {
  beforeEach(() => {
    resetPermissions();
    // Replaces only the source of the token; the request itself still goes out.
    vi.spyOn(auth0Service, 'getAccessToken').mockResolvedValue(token);
  });

  it('survive a failed load once they are known', async () => {
    const rule = answerWith('/api/v1/auth/permissions', 500, null);
    // Nothing was loaded before, so this failure shows in the state. The same status further down
    // must not.
    expect(await loadPermissions()).toBeNull();
    expect(getPermissionsState()).toEqual({ status: 'failed' });
    server.control.removeRule(rule);
    const value = await loadPermissions();
    expect(value).toMatchObject({ personas: ['Practitioner'], permissions: null });
    // A server error and an empty success take different ways through the load, one by throwing
    // and one by giving null. Neither may replace the known value.
    for (const [status, body] of [
      [500, null],
      [200, ''],
    ] as const) {
      const answer = answerWith('/api/v1/auth/permissions', status, body);
      await loadPermissions();
      expect(getPermissionsState()).toEqual({ status: 'loaded', value });
      server.control.removeRule(answer);
    }
  });

  it('that arrive after a reset are dropped', async () => {
    // Not awaited on purpose: the load has already taken its number when the reset raises the
    // counter, so its answer comes too late to count.
    const load = loadPermissions();
    resetPermissions();
    expect(await load).toBeNull();
    expect(getPermissionsState()).toEqual({ status: 'idle' });
  });

  it('are read leniently', () => {
    // Covers a list with foreign items, a pair with one flag missing, and fields that are absent
    // altogether.
    expect(parsePermissions({ permissions: ['a', 1, null], sessionSeries: { schedule: true } })).toEqual({
      organizationId: null,
      accessibleOrganizationIds: [],
      personas: [],
      permissions: ['a'],
      sessionSeries: null,
      timezoneId: null,
    });
  });
});

// Compares whole texts, so any change of wording must be made here too. The second case passes
// null for the address, and the sentence has to read well without it.
it('tells how to verify an address, with and without knowing it', () => {
  expect(verifyEmailMessage('a@b.example', { justSignedUp: true, retryButton: 'Retry' })).toBe(
    'You’re signed up! One last step: Open the email we sent to a@b.example and tap the link inside. Then come back here and tap Retry. Can’t find the email? Check Junk or Spam. Link expired? Brevan support can send you a new one.',
  );
  expect(verifiedEmailForSyncMessage(null, { resendShown: true })).toBe(
    'Brevan now needs a verified email address to sync. Your work on this device is safe, and you don’t need to sign in again. Open the email we sent you, tap the link inside, then tap Sync now. Can’t find the email? Check Junk or Spam.',
  );
});
