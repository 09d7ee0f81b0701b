/*
 * Drives the cross-origin handler without a browser engine. A plain object takes the place of
 * webRequest and keeps the listener that each hook receives; the tests then call those listeners
 * by hand, outgoing headers first and response second. The handler is installed anew before each
 * test, so its tables of origins and requested headers start empty. The address filter is tested
 * apart, by matching its patterns directly.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { settings } from '../../src/config/settings';
import { matchesPatterns } from '../framework/engine/urlPatterns';
import type { WebRequest } from '../framework/types';
import { apiUrlFilter, installApiCorsHandler, makeIsInjectableApiRequest } from './apiCors';

const API = `https://api.${settings.platformDomain}/pull`;
/**
 * Both hosts lie under the hosting suffix, so the list alone decides between them; API lies
 * outside it and is granted unlisted.
 */
const LISTED = `https://listed${settings.hostingSuffix}/`;
const UNLISTED = `https://unlisted${settings.hostingSuffix}/`;
const SIGN_IN = `https://identity.${settings.platformDomain}/token`;

// biome-ignore lint/suspicious/noExplicitAny: stands for the listeners of all five hooks
const hooks: Record<string, any> = {};
const capture = (name: string) => (_filter: unknown, listener: unknown) => {
  hooks[name] = listener;
};
const webRequest = Object.fromEntries(
  ['onBeforeRequest', 'onBeforeSendHeaders', 'onHeadersReceived', 'onCompleted', 'onErrorOccurred'].map(
    (name) => [name, capture(name)],
  ),
) as unknown as WebRequest;

beforeEach(() => {
  installApiCorsHandler({
    session: { webRequest },
    urlFilter: [],
    defaultOrigin: 'app://bundle',
    // The host test alone would let SIGN_IN through, as it does API on the same domain; this
    // predicate is what refuses it.
    isIdentityProviderRequest: (url) => url === SIGN_IN,
    isInjectableApiRequest: makeIsInjectableApiRequest(() => ({ isAllowed: (url) => url === LISTED })),
    logRequests: true,
  });
});

/**
 * Takes one exchange through both hooks. The id is 1 in every call, so an entry left over from an
 * earlier exchange would show up in the next.
 */
function respond(url: string, method = 'GET', requestHeaders = {}, responseHeaders = {}) {
  const request = { id: 1, url, method, requestHeaders };
  hooks.onBeforeSendHeaders(request, (answer: object) => expect(answer).toEqual({ requestHeaders }));
  const answer = vi.fn();
  hooks.onHeadersReceived({ ...request, responseHeaders }, answer);
  return answer.mock.calls[0]?.[0];
}

test('a refused preflight is granted, and the server has no say', () => {
  const asked = { origin: 'app://bundle', 'Access-Control-Request-Headers': 'x-own' };
  // The server's header is in lower case and the handler's isn't: unless the first were dropped,
  // both would stand in the answer.
  const answer = respond(API, 'OPTIONS', asked, { 'access-control-allow-origin': ['*'], Date: ['now'] });
  expect(answer).toEqual({
    statusLine: 'HTTP/1.1 200 OK',
    responseHeaders: {
      Date: ['now'],
      'Access-Control-Allow-Origin': ['app://bundle'],
      'Access-Control-Allow-Methods': ['GET, POST, PUT, PATCH, DELETE, OPTIONS'],
      'Access-Control-Allow-Headers': ['x-own'],
      'Access-Control-Expose-Headers': ['*'],
    },
  });
  // Nothing of one request is left for the next.
  const next = respond(API).responseHeaders;
  // With the same id, 'x-own' would come back here if the response hook didn't delete its entry.
  expect(next['Access-Control-Allow-Headers'][0]).toContain('InitialSyncRequestId');
});

test.each([
  ['a listed host', LISTED, true],
  ['an unlisted host under the hosting domain', UNLISTED, false],
  ['the apex of the hosting domain', `https://${settings.hostingSuffix.slice(1)}/`, false],
  ['the identity provider', SIGN_IN, false],
])('%s is granted: %s', (_name, url, granted) => {
  const answer = respond(url, 'OPTIONS', { Origin: 'https://named.example' });
  if (granted) {
    expect(answer.responseHeaders['Access-Control-Allow-Origin']).toEqual(['https://named.example']);
  } else expect(answer).toEqual({});
});

test('an installed build sees no request to this machine', () => {
  const seenBy = (isPackaged: boolean, url: string) => matchesPatterns(url, apiUrlFilter({ isPackaged }));
  for (const url of ['http://localhost:7071/api', 'http://127.0.0.1/']) {
    expect(seenBy(false, url)).toBe(true);
    expect(seenBy(true, url)).toBe(false);
  }
  expect([API, LISTED, `https://${settings.platformDomain}/`].every((url) => seenBy(true, url))).toBe(true);
  // The wildcard pattern has a dot before the domain, so a name that merely ends in the same
  // letters doesn't match.
  expect(seenBy(true, `https://not${settings.platformDomain}/`)).toBe(false);
});

test('the request log leaves out the query, which can hold a one-time code', () => {
  const log = vi.spyOn(console, 'log').mockImplementation(() => {});
  hooks.onCompleted({ method: 'GET', statusCode: 200, url: `${API}?code=1#x` });
  hooks.onErrorOccurred({ method: 'GET', error: 'net::ERR_FAILED', url: 'https://a.example/b?code=1' });
  // Leaves no line: the error hook is registered for all addresses and skips those that start with
  // devtools.
  hooks.onErrorOccurred({ method: 'GET', error: 'x', url: 'devtools://a' });
  expect(log.mock.calls.flat()).toEqual([
    `[api] GET 200 ${API}`,
    '[api-err] GET net::ERR_FAILED https://a.example/b',
  ]);
  log.mockRestore();
});
