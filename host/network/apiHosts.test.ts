/*
 * Tests which addresses may join the host list, how the list merges its seeds, stored entries and
 * additions, and what the bridge logs. Loading and saving are passed in as functions, so no file
 * is touched.
 */
import { expect, test, vi } from 'vitest';
import {
  createApiHostAllowlist,
  GRANTABLE_SUFFIX,
  installApiHostsBridge,
  isGrantableUrl,
  isNamespaceGated,
} from './apiHosts';

const host = (name: string) => name + GRANTABLE_SUFFIX;

// URL drops :443 as the default port of https, so host equals hostname and the address passes;
// :8443 stays in host and fails.
test.each([
  [`https://${host('north')}/api`, true],
  [`https://${host('north')}:443/`, true],
  [`https://${host('north')}:8443/`, false],
  [`http://${host('north')}/`, false],
  [`https://${GRANTABLE_SUFFIX.slice(1)}/`, false],
  ['https://example.com/', false],
  ['north', false],
])('%s may be added: %s', (url, grantable) => {
  expect(isGrantableUrl(url)).toBe(grantable);
});

test('the apex of the hosting domain is decided by the list too', () => {
  expect(isNamespaceGated(GRANTABLE_SUFFIX.slice(1))).toBe(true);
  expect(isNamespaceGated('api.brevan.example')).toBe(false);
});

test('hosts are added once, in lower case, and written in order', () => {
  const save = vi.fn();
  // Seeds skip the suffix test: 'API.example' is kept in lower case, and only the empty one is
  // dropped.
  const list = createApiHostAllowlist({ seedHosts: ['API.example', ''], save });
  // The result follows the order of the request, south before north, while save gets the whole
  // list sorted.
  expect(list.allow([`https://${host('South')}/`, 7, 'x', `https://${host('north')}/`])).toEqual([
    host('south'),
    host('north'),
  ]);
  expect(save).toHaveBeenCalledExactlyOnceWith(['api.example', host('north'), host('south')]);
  expect(list.isAllowed(`https://${host('SOUTH')}/x`)).toBe(true);
  expect(list.allow([`https://${host('south')}/`])).toEqual([]);
  // A bare string isn't an array, so it counts as an empty list.
  expect(list.allow('https://nothing')).toEqual([]);
  expect(save).toHaveBeenCalledTimes(1);
});

// In the last case the port and the foreign host fail the test again, while 'path' passes and is
// cut down to its host.
test.each([
  ['another JSON value', () => ({ hosts: [] }), []],
  ['an unreadable file', () => JSON.parse('['), []],
  [
    'entries that no longer pass',
    () => [host('kept'), `${host('port')}:8443`, 'api.example', 5, `${host('path')}/x`],
    [host('kept'), host('path')],
  ],
])('start-up goes on with %s', (_name, load, stored) => {
  expect(createApiHostAllowlist({ seedHosts: ['seed.example'], load }).hosts()).toEqual(
    ['seed.example', ...stored].sort(),
  );
});

test('a list that cannot be written still counts for this run', () => {
  const save = () => {
    throw new Error('disk full');
  };
  const list = createApiHostAllowlist({ save });
  expect(list.allow([`https://${host('north')}/`])).toEqual([host('north')]);
  expect(list.isAllowed(`https://${host('north')}/`)).toBe(true);
});

test('the bridge logs the hosts that it granted, and only then', () => {
  const log = vi.spyOn(console, 'log').mockImplementation(() => {});
  const handle = vi.fn();
  installApiHostsBridge({ handle }, createApiHostAllowlist());
  // The listener is the second argument of handle, after the channel.
  const allow = handle.mock.calls[0]?.[1];
  allow({}, [`https://${host('a')}/?secret`, `https://${host('b')}/`]);
  allow({}, [`https://${host('a')}/`]);
  expect(log.mock.calls).toEqual([[`[api-cors] allowlisted ${host('a')}, ${host('b')}`]]);
  log.mockRestore();
});
