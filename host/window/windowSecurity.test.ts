/*
 * Pins down the rules for which addresses count as the application's own, which may open as a
 * popup, which go to the system browser and which get nothing. The factories are given an origin
 * or a domain and return the function that judges an address, so each case builds one and calls it
 * directly. The permission cases do the same with the two handlers that are registered on a
 * session.
 */
import { describe, expect, test, vi } from 'vitest';
import type { Session, WebContents } from '../framework/types';
import {
  installPermissionHandler,
  makeIsIdentityProviderRequest,
  makeIsOwnOrigin,
  makeNavigationGuard,
  makeWindowOpenHandler,
  originOf,
} from './windowSecurity';

const OWN = 'app://bundle';
const DOMAIN = 'vima.identity.example';

// Addresses without a usable origin, unreadable text and undefined all give the empty string
// instead of an error, so callers need no try block.
test.each([
  ['app://bundle/index.html', 'app://bundle'],
  ['https://example.com:8443/a', 'https://example.com:8443'],
  ['about:blank', ''],
  ['data:text/html,x', ''],
  ['not an address', ''],
  [undefined, ''],
])('the origin of %s is "%s"', (url, origin) => {
  expect(originOf(url)).toBe(origin);
});

test('an address whose origin only begins with the own one is foreign', () => {
  const isOwn = makeIsOwnOrigin(OWN);
  // The second address begins with the same characters as the own origin and the third differs
  // only by its port; a comparison by prefix would let both pass.
  expect(['app://bundle/x', 'app://bundle.example/x', 'app://bundle:1/x', 'about:blank'].map(isOwn)).toEqual([
    true,
    false,
    false,
    false,
  ]);
});

test('a request to the identity provider names its exact host', () => {
  const isSignIn = makeIsIdentityProviderRequest(DOMAIN);
  expect(isSignIn(`https://${DOMAIN}/authorize`)).toBe(true);
  // The port belongs to the host that is compared, so the right name on another port is refused.
  expect(isSignIn(`https://${DOMAIN}:8443/`)).toBe(false);
  expect(makeIsIdentityProviderRequest('')('about:blank')).toBe(false);
});

describe('a window that the page asks for', () => {
  // Blank pages, the configured domain and subdomains of auth0.com become popups. The bare
  // auth0.com and notauth0.com do not, so a match on the ending has to include the dot.
  test.each([
    ['about:blank', 'popup'],
    [`https://${DOMAIN}/authorize?code=1`, 'popup'],
    ['https://other.auth0.com/authorize', 'popup'],
    ['https://auth0.com/', 'browser'],
    ['https://notauth0.com/', 'browser'],
    [`https://${DOMAIN}:8443/`, 'browser'],
    ['https://example.com/', 'browser'],
    ['http://%', 'browser'],
    ['mailto:parent@example.com', 'browser'],
    ['blob:app://bundle/1', 'nothing'],
    ['chrome://settings', 'nothing'],
  ])('%s opens as %s', (url, expected) => {
    const openExternal = vi.fn();
    const decision = makeWindowOpenHandler({ auth0Domain: DOMAIN, openExternal })({ url });
    // The full list of calls is compared: "browser" means one call with the address unchanged, and
    // both other outcomes mean none.
    expect(openExternal.mock.calls).toEqual(expected === 'browser' ? [[url]] : []);
    expect(decision.action).toBe(expected === 'popup' ? 'allow' : 'deny');
    const options = decision.action === 'allow' ? decision.overrideBrowserWindowOptions : undefined;
    expect(options !== undefined).toBe(expected === 'popup');
    // The popup is foreign: whatever the defaults are, it has no bridge script.
    if (options) expect(options.webPreferences).toMatchObject({ preload: undefined, sandbox: true });
  });
});

// The own origin moves on freely. A mail address is held back but not handed outside, unlike in
// the window cases above, where it goes to the browser.
test.each([
  ['app://bundle/other', false, false],
  ['https://example.com/', true, true],
  ['mailto:a@example.com', true, false],
])('following %s: held %s, opened outside %s', (url, held, outside) => {
  const openExternal = vi.fn();
  const event = { preventDefault: vi.fn() };
  makeNavigationGuard({ isOwnOrigin: makeIsOwnOrigin(OWN), openExternal })(event, url);
  expect(event.preventDefault).toHaveBeenCalledTimes(held ? 1 : 0);
  expect(openExternal).toHaveBeenCalledTimes(outside ? 1 : 0);
});

// When the asking address is empty, the address of the page decides. When it is given, it counts
// by itself, so a foreign frame gains nothing from the page around it.
test.each([
  {
    permission: 'geolocation',
    from: 'app://bundle/index.html',
    page: 'app://bundle/index.html',
    granted: true,
  },
  { permission: 'geolocation', from: '', page: 'app://bundle/index.html', granted: true },
  { permission: 'geolocation', from: '', page: `https://${DOMAIN}/`, granted: false },
  // A foreign frame inside the application's page.
  {
    permission: 'geolocation',
    from: 'https://example.com/',
    page: 'app://bundle/index.html',
    granted: false,
  },
  { permission: 'camera', from: 'app://bundle/index.html', page: 'app://bundle/index.html', granted: false },
])('$permission asked for by "$from" in $page: $granted', ({ permission, from, page, granted }) => {
  const session = { setPermissionRequestHandler: vi.fn(), setPermissionCheckHandler: vi.fn() };
  installPermissionHandler(session, { ownOrigin: OWN });
  const contents = { getURL: () => page } as WebContents;
  // The handlers are taken from the mocks' first calls, since a session offers no way to read them
  // back.
  const onRequest: Parameters<Session['setPermissionRequestHandler']>[0] =
    session.setPermissionRequestHandler.mock.calls[0]?.[0];
  const onCheck: Parameters<Session['setPermissionCheckHandler']>[0] =
    session.setPermissionCheckHandler.mock.calls[0]?.[0];
  const answer = vi.fn();
  // One handler answers through a callback, exactly once, and the other by its return value; both
  // have to reach the same verdict.
  onRequest?.(contents, permission, answer, { requestingUrl: from });
  expect(answer).toHaveBeenCalledExactlyOnceWith(granted);
  expect(onCheck?.(contents, permission, from, {})).toBe(granted);
});
