/*
 * Tests the sign-in service from login to clearing against a local identity server, with a
 * scripted sign-in page and keystore. These are shared by the whole file, so they are reset and
 * the service is loaded anew before each test. The races are built in one order: sign in, hold the
 * token request, start a refresh, wait until the server has it, then clear or sign in, and let the
 * request go. Modules that a test imports itself must come after openWindow, so that they are the
 * instances the service uses.
 */
import '../../../../tests/support/installedBrowserGlobals';
import { addHours } from 'date-fns';
import { afterEach, beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest';
import type { RuleEffect } from '../../../../practice-server/traffic/Rules';
import { installHostBridges } from '../../../../tests/support/hostBridges';
import { page } from '../../../../tests/support/installedBrowserGlobals';
import { serveTests } from '../../../../tests/support/serveTests';
import { installSignInPage, startIdentityServer } from '../../../../tests/support/window/signInPage';

const CLINICIAN = 'clinician@practice.example';
const SUPERVISOR = 'supervisor@practice.example';
/**
 * With throwIfTransient a failed refresh can reject with its code; without it the same failure
 * gives null.
 */
const REFRESH = { forceRefresh: true, throwIfTransient: true };

const signIn = installSignInPage();
const host = installHostBridges({ database: false });
const server = await serveTests(startIdentityServer);
let auth0Service: Awaited<ReturnType<typeof openWindow>>;

beforeEach(async () => {
  server.control.reset();
  page.reset();
  Object.assign(signIn, { as: CLINICIAN, allowsPopups: true });
  // A test that ends early may leave the keystore locked, and the host outlives the test.
  host.keystore.state = 'available';
  auth0Service = await openWindow();
});

/** The page after a restart, or a second one: it shares nothing but the device's storage. */
async function openWindow() {
  // Drops the loaded modules, so that the import runs them again without the client, memory
  // entries or fence state of the window before. That window goes on working with its own
  // instances.
  vi.resetModules();
  return (await import('./auth0Service')).auth0Service;
}

const tokenRequests = () => server.control.requests(0, '/oauth/token').length;

it('goes on with the session after a restart, without asking anybody', async () => {
  const credentials = await auth0Service.login();
  expect(credentials).toMatchObject({ email: CLINICIAN, expiresAt: expect.any(Number) });
  expect(credentials).not.toHaveProperty('refreshToken');

  const restarted = await openWindow();
  expect(await restarted.hasValidCredentials()).toBe(true);
  expect(await restarted.getAccessToken()).toBe(credentials.accessToken);
  expect(await restarted.getAccessToken(REFRESH)).toEqual(expect.any(String));
  // One request for the code at the sign-in, one for the forced refresh; the plain read in between
  // sent none.
  expect(tokenRequests()).toBe(2);
  expect(signIn.popups).toHaveLength(1);
});

it('goes on with the session on a device whose clock is hours ahead', async () => {
  await auth0Service.login();
  // Imported after openWindow, this is the clock module that the service's client reads. One
  // imported at the top would be a different instance, and noting the date there would change
  // nothing.
  const { noteServerDate } = await import('../../../ground/platform/serverClock');
  const trueTime = new Date();
  const wrongTime = addHours(trueTime, 30);
  vi.useFakeTimers({ toFake: ['Date'], now: wrongTime });
  onTestFinished(() => void vi.useRealTimers());
  noteServerDate(trueTime.toUTCString());
  // Taken before the spy, or the mock would call itself.
  const { fetch } = globalThis;
  const request = vi.spyOn(globalThis, 'fetch').mockImplementation(async (...options) => {
    // The right time holds just while a request is out, so the server's side sees it and the
    // page's side stays thirty hours ahead.
    vi.setSystemTime(trueTime);
    const answer = await fetch(...options);
    vi.setSystemTime(wrongTime);
    return answer;
  });
  onTestFinished(() => request.mockRestore());
  expect(await auth0Service.getAccessToken(REFRESH)).toEqual(expect.any(String));
});

describe('a refresh that fails', () => {
  it.each([
    ['a revoked refresh token', 'invalid_grant', { name: 'Auth0ReauthRequiredError', code: 'invalid_grant' }],
    [
      'an overloaded provider',
      'too_many_requests',
      { name: 'Auth0TransientError', code: 'too_many_requests' },
    ],
  ])('tells %s from the others', async (_case, refusal, failure) => {
    await auth0Service.login();
    server.control.setTokens({ refuseRefresh: refusal });
    await expect(auth0Service.getAccessToken(REFRESH)).rejects.toMatchObject(failure);
    expect(await auth0Service.getAccessToken({ forceRefresh: true })).toBeNull();
  });

  it('sends a refused refresh token once, and the next one again', async () => {
    const { accessToken } = await auth0Service.login();
    server.control.setTokens({ refuseRefresh: 'invalid_grant' });
    // Takes the sign-in's own token request out of the count.
    server.control.clearRequests();
    for (let attempt = 0; attempt < 3; attempt += 1) {
      await expect(auth0Service.getAccessToken(REFRESH)).rejects.toMatchObject({ code: 'invalid_grant' });
    }
    // The first attempt reaches the server; the other two fail with the same code without sending
    // anything. The refusal leaves the access token usable, and a new sign-in brings a refresh
    // token that is sent again.
    expect(tokenRequests()).toBe(1);
    expect(await auth0Service.getAccessToken()).toBe(accessToken);

    server.control.setTokens({ refuseRefresh: null });
    await auth0Service.login();
    expect(await auth0Service.getAccessToken(REFRESH)).toEqual(expect.any(String));
  });

  it('tells nobody the token of a second factor', async () => {
    await auth0Service.login();
    const body = { error: 'mfa_required', error_description: 'Second factor', mfa_token: 'mfa-secret' };
    server.control.addRule({ match: { path: '/oauth/token' }, do: { status: 403, body } });
    const failure = await auth0Service.getAccessToken(REFRESH).catch((error: Error) => error);
    expect(failure).toMatchObject({ code: 'mfa_required', cause: { error: 'mfa_required' } });
    expect(JSON.stringify(failure)).not.toContain('mfa-secret');
  });

  it('gives null when the provider denies access for good', async () => {
    await auth0Service.login();
    server.control.setTokens({ refuseRefresh: 'access_denied' });
    // Unlike invalid_grant, this refusal gives null even with throwIfTransient.
    expect(await auth0Service.getAccessToken(REFRESH)).toBeNull();
  });

  // None of these is the provider's own answer: HTML, nothing or cut-off JSON under status 200 is
  // no token, and a 403 with HTML is no refusal. Each counts as NETWORK, and the stored refresh
  // token has to work again once the rule is gone.
  it.each<[string, RuleEffect]>([
    ['out of reach', { drop: 'before' }],
    ['hidden behind the sign-in page of a network', { status: 200, body: '<html>Guest network' }],
    ['blocked by a filter', { status: 403, body: '<html>Blocked' }],
    ['answered for with nothing', { status: 200, body: '' }],
    ['answered for with a piece of an answer', { status: 200, body: '{"access_token":"eyJ' }],
  ])('keeps the session while the provider is %s', async (_case, answer) => {
    await auth0Service.login();
    const rule = server.control.addRule({ match: { path: '/oauth/token' }, do: answer });
    await expect(auth0Service.getAccessToken(REFRESH)).rejects.toMatchObject({ code: 'NETWORK' });
    server.control.removeRule(rule);
    expect(await auth0Service.getAccessToken(REFRESH)).toEqual(expect.any(String));
  });
});

it('still tells whose session it is when a day without a connection has used up its token', async () => {
  const { expiresAt = 0 } = await auth0Service.login();
  server.control.addRule({ match: { path: '/oauth/token' }, do: { drop: 'before' } });
  // expiresAt is in seconds: times 1000, plus 1, is a millisecond after the token's end. The
  // dropped requests keep a refresh from replacing it.
  vi.useFakeTimers({ now: expiresAt * 1000 + 1, toFake: ['Date'] });
  const { slotHolderEmail } = await import('../identity/slotIdentity');
  const holder = await slotHolderEmail();
  vi.useRealTimers();
  expect(holder).toBe(CLINICIAN);
});

describe('a keystore that is away for a moment', () => {
  beforeEach(async () => {
    await auth0Service.login();
    // The second window has nothing in memory, so it must open the sealed entry to go on.
    auth0Service = await openWindow();
  });

  it('loses nothing', async () => {
    host.keystore.state = 'locked';
    await expect(auth0Service.getAccessToken(REFRESH)).rejects.toMatchObject({
      code: 'KEYSTORE_UNAVAILABLE',
    });
    await expect(auth0Service.credentialsUsableStrict()).rejects.toThrow('could not be read');
    host.keystore.state = 'available';
    expect(await auth0Service.getAccessToken(REFRESH)).toEqual(expect.any(String));
  });

  it('is no missing session either when it is back before anybody asks', async () => {
    host.keystore.state = 'locked';
    // The probe says yes while decrypting still fails, as when the keystore returns just after the
    // read. Whoever asked the probe alone would take the unread entry for a missing session.
    const isAvailable = vi.spyOn(host.bridges.__electronSecure, 'isAvailable').mockResolvedValue(true);
    await expect(auth0Service.getAccessToken(REFRESH)).rejects.toMatchObject({
      code: 'KEYSTORE_UNAVAILABLE',
    });
    // The host is shared, so the spy would go on answering in later tests.
    isAvailable.mockRestore();
  });
});

describe('clearing', () => {
  it('keeps a refresh that runs in another window from bringing the session back', async () => {
    await auth0Service.login();
    const rule = server.control.addRule({ match: { path: '/oauth/token' }, do: { hold: true } });
    const refresh = auth0Service.getAccessToken(REFRESH);
    // The refresh may reject before the test awaits it. This empty handler keeps that from being
    // reported as unhandled, and the promise itself still rejects below.
    refresh.catch(() => undefined);
    // The sign-in was the first token request. Waiting for the second makes sure that the refresh
    // is under way when the other window clears.
    await vi.waitUntil(() => tokenRequests() === 2);
    // This window knows nothing of the refresh and doesn't wait for it; that it cleared can reach
    // the first one through the shared storage alone.
    await (await openWindow()).clearCredentialsStrict();
    server.control.removeRule(rule);

    await expect(refresh).rejects.toMatchObject({ name: 'Auth0TransientError', code: 'STALE_RENEW' });
    expect(await (await openWindow()).getSessionCredentials()).toBeNull();
  });

  it('at a sign-out ends a refresh that still runs, but no sign-in that follows', async () => {
    await auth0Service.login();
    // Held once: the refresh uses the rule up, and the token request of the sign-in that follows
    // passes.
    const rule = server.control.addRule({ match: { path: '/oauth/token' }, do: { hold: true }, times: 1 });
    const refresh = auth0Service.getAccessToken(REFRESH);
    refresh.catch(() => undefined);
    await vi.waitUntil(() => tokenRequests() === 2);
    await auth0Service.clearCredentials();
    signIn.as = SUPERVISOR;
    await auth0Service.login();
    // Let go after the new sign-in, so that the old answer comes last and would overwrite it if it
    // were still saved.
    server.control.removeRule(rule);

    await expect(refresh).rejects.toMatchObject({ code: 'STALE_RENEW' });
    expect(await (await openWindow()).getSessionCredentials()).toMatchObject({ email: SUPERVISOR });
    await auth0Service.clearCredentials();
    expect(await (await openWindow()).getSessionCredentials()).toBeNull();
  });

  it('waits for what runs in its own window, and gives up without touching the session', async () => {
    await auth0Service.login();
    server.control.addRule({ match: { path: '/oauth/token' }, do: { hold: true } });
    const refresh = auth0Service.getAccessToken(REFRESH);
    refresh.catch(() => undefined);
    await vi.waitUntil(() => tokenRequests() === 2);
    // Faked when the request is already out, so that the clear's own wait runs on this clock.
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] });
    // The check is attached before the time moves on, so that the rejection finds a handler.
    const clear = expect(auth0Service.clearCredentialsStrict()).rejects.toMatchObject({
      code: 'CLEAR_DRAIN_TIMEOUT',
    });
    // The clear waits for the refresh, whose answer is held; within these thirty seconds it gives
    // up.
    await vi.advanceTimersByTimeAsync(30_000);
    await clear;
    vi.useRealTimers();
    server.control.removeRule();
    // Though the clear gave up, the refresh counts as overtaken, and the session from the sign-in
    // remains.
    await expect(refresh).rejects.toMatchObject({ code: 'STALE_RENEW' });
    expect(await auth0Service.getSessionCredentials()).toMatchObject({ email: CLINICIAN });
  });
  // For a test that fails between faking and restoring the timers.
  afterEach(() => vi.useRealTimers());
});

describe('signing in', () => {
  it.each([
    ['succeeds', null],
    ['fails', 'invalid_grant'],
  ])('overtakes a refresh for the person before that %s later', async (_case, refuseRefresh) => {
    await auth0Service.login();
    // This touches refreshes alone, so the second sign-in still gets its tokens while the held
    // refresh later succeeds or is refused.
    server.control.setTokens({ refuseRefresh });
    const rule = server.control.addRule({ match: { path: '/oauth/token' }, do: { hold: true }, times: 1 });
    const refresh = auth0Service.getAccessToken(REFRESH);
    refresh.catch(() => undefined);
    await vi.waitUntil(() => tokenRequests() === 2);
    signIn.as = SUPERVISOR;
    await auth0Service.login();
    server.control.removeRule(rule);

    // Whichever way the old refresh ends, it must neither bring the clinician back nor cost the
    // supervisor the session.
    await expect(refresh).rejects.toMatchObject({ code: 'STALE_RENEW' });
    expect(await auth0Service.getSessionCredentials()).toMatchObject({ email: SUPERVISOR });
    expect(await (await openWindow()).getSessionCredentials()).toMatchObject({ email: SUPERVISOR });
  });

  it.each([{}, { signUp: true }, { persist: false }])(
    'asks for the credentials although the provider may remember who was there before (%j)',
    async (options) => {
      await auth0Service.login(options);
      expect(signIn.popups.at(-1)?.searchParams.get('prompt')).toBe('login');
    },
  );

  it('aside leaves the credential slot to its holder', async () => {
    await auth0Service.login();
    signIn.as = SUPERVISOR;
    expect(await auth0Service.login({ persist: false })).toMatchObject({ email: SUPERVISOR });
    expect(await auth0Service.getSessionCredentials()).toMatchObject({ email: CLINICIAN });
  });

  it('says what to do when the window is blocked', async () => {
    signIn.allowsPopups = false;
    await expect(auth0Service.login()).rejects.toThrow(
      'Sign-in window could not open. Please restart the app',
    );
  });

  it('closes its window after five minutes, and says so: whoever went on there would sign in to nothing', async () => {
    const { explainSignInFailure, signInWithPopup } = await import('./providerRequests');
    const { clearSnapshot } = await import('./clearFence');
    const { PopupTimeoutError } = await import('@auth0/auth0-spa-js');
    const popup = { close: vi.fn() };
    // The library's timeout error carries the window that is still open, which is how it can be
    // closed.
    const client = { loginWithPopup: vi.fn().mockRejectedValue(new PopupTimeoutError(popup as never)) };
    const failure = await signInWithPopup(client as never, {}, clearSnapshot()).catch(
      (error: Error) => error,
    );
    expect(popup.close).toHaveBeenCalledOnce();
    expect(explainSignInFailure(failure)).toMatchObject({ message: expect.stringContaining('five minutes') });
  });

  it('shows its window again at each press on the page, until it ends', async () => {
    const { signInWithPopup } = await import('./providerRequests');
    const { clearSnapshot } = await import('./clearFence');
    const focus = vi.fn();
    const press = () => window.dispatchEvent(new Event('click'));
    const loginWithPopup = async (_options: object, config: { popup?: object }) => {
      // The window is put into the config that was passed in, where the presses can find it. The
      // two during the call focus it and the one after the end must not, hence two and not three.
      config.popup = { focus };
      press();
      press();
    };
    await signInWithPopup({ loginWithPopup } as never, {}, clearSnapshot());
    press();
    expect(focus).toHaveBeenCalledTimes(2);
  });

  // A failed request, an aborted one and an HTML page parsed as JSON get the same message; the
  // original error stays as the cause.
  it.each([
    new TypeError('Failed to fetch'),
    new DOMException('signal is aborted without reason', 'AbortError'),
    new SyntaxError(`Unexpected token '<', "<!DOCTYPE "... is not valid JSON`),
  ])('says that the server is out of reach instead of "%s"', async (failure) => {
    const { explainSignInFailure } = await import('./providerRequests');
    expect(explainSignInFailure(failure)).toMatchObject({
      message: 'Unable to reach the server. Please check your internet connection and try again.',
      cause: failure,
    });
  });

  it('says that the connection broke off when the answer to the code was lost', async () => {
    // The popup has already given its code; the connection drops at the exchange of that code for
    // tokens.
    server.control.addRule({ match: { path: '/oauth/token' }, do: { drop: 'after' }, times: 1 });
    await expect(auth0Service.login()).rejects.toThrow(
      'The connection was interrupted while you signed in. Please sign in again.',
    );
  });

  it('says that the clock is wrong when a new token has expired', async () => {
    const { explainSignInFailure } = await import('./providerRequests');
    // A plain Error, so its text is all that tells it from other failures.
    const inItsWords = new Error(
      'Expiration Time (exp) claim error in the ID token; current time (Sun Dec 27 2026) is after expiration time (Sun Dec 27 2026)',
    );
    expect(explainSignInFailure(inItsWords)).toMatchObject({
      message: 'The clock of this device is wrong. Set it, then sign in again.',
      cause: inItsWords,
    });
  });

  it('leaves a plain browser’s page and ends when it comes back', async () => {
    const scope = globalThis as { __electronSecure?: unknown };
    const keystore = scope.__electronSecure;
    // Without this bridge the window counts as a plain browser and signs in by redirect. The
    // finally block puts it back, since the host is shared.
    delete scope.__electronSecure;
    try {
      let hasSettled = false;
      // Not awaited: the page is being left, so this promise stays open and a wait would hang.
      void auth0Service.login({ loginHint: CLINICIAN }).finally(() => {
        hasSettled = true;
      });
      await vi.waitUntil(() => signIn.redirects.length > 0);
      const address = new URL(signIn.redirects.at(-1) ?? '');
      // As the page does once a person was chosen on it.
      address.searchParams.delete('prompt');
      // The redirect is followed by hand, so that the address with the code and state can become
      // the page's own.
      const answer = await fetch(address, { redirect: 'manual' });
      location.href = answer.headers.get('Location') ?? '';

      // The fresh window finds the code and state in its address and finishes the sign-in when its
      // client loads.
      const returned = await openWindow();
      expect(await returned.getSessionCredentials()).toMatchObject({ email: CLINICIAN });
      // The query goes once it is used, or a reload would offer the same code again.
      expect(location.search).toBe('');
      expect(hasSettled).toBe(false);
      // With no keystore to seal them, the tokens stay in memory.
      expect(page.localStorage.length).toBe(0);
    } finally {
      scope.__electronSecure = keystore;
    }
  });
});
