/*
 * Pins the exact keys and hosts derived from a discovered environment and an e-mail. Stored data
 * is found again only under the same key, so a changed expectation here means that existing
 * installations would look under another name.
 */
import { expect, test } from 'vitest';
import {
  accountKeyFor,
  type DiscoveredEnv,
  emailSlug,
  environmentKeyFor,
  isUsableEnvironment,
  legacyEnvKeyFor,
  ostrelHostOf,
} from './environmentKeys';

const env = (fields: Partial<DiscoveredEnv>): DiscoveredEnv => ({
  name: '',
  environmentUrl: '',
  ostrelUrl: '',
  initialSyncUrl: '',
  ...fields,
});

// In 'A  & B' the spaces on both sides of "&" become hyphens before the sign is dropped, hence the
// double hyphen. A name of punctuation alone leaves nothing, so the host stands by itself, its
// port included.
test.each([
  [{ name: 'North Clinic', environmentUrl: 'https://North.CRM.example/x' }, 'north-clinic-north-crm-example'],
  [{ name: ' ?! ', environmentUrl: 'https://north.example:8443' }, 'north-example-8443'],
  [{ name: 'A  & B', environmentUrl: 'https://north.example' }, 'a--b-north-example'],
  [{ name: 'North' }, 'north'],
  [{ ostrelUrl: 'records.example/api' }, 'records-example-api'],
  [{}, ''],
])('the key of %o is "%s"', (fields, key) => {
  expect(environmentKeyFor(env(fields))).toBe(key);
});

test('the older key has no host when there is a name', () => {
  expect(legacyEnvKeyFor(env({ name: 'North Clinic', ostrelUrl: 'https://r.example:1/x' }))).toBe(
    'north-clinic',
  );
  // The older fallback is the host as it stands, so dots and the colon survive.
  expect(legacyEnvKeyFor(env({ ostrelUrl: 'https://r.example:1/x' }))).toBe('r.example:1');
});

test('an e-mail of punctuation alone gives no identity', () => {
  expect(emailSlug(' A.B__C ')).toBe('a-b-c');
  expect(accountKeyFor(env({ name: 'North' }), 'Jane.Doe@x.org')).toBe('north~jane-doe-x-org');
  expect(accountKeyFor(env({ name: 'North' }), '@.@')).toBe('north');
});

// The space in 'bad host' makes URL parsing throw, so that row covers the fallback that cuts
// scheme, path and port by hand.
test.each([
  ['https://Records.Example:8443/api', 'records.example'],
  [' records.example/api ', 'records.example'],
  ['https://bad host:80/api', 'bad host'],
  ['', ''],
])('the record API host of "%s" is "%s"', (ostrelUrl, host) => {
  expect(ostrelHostOf(env({ ostrelUrl }))).toBe(host);
});

test('an environment without both servers is unusable', () => {
  expect(isUsableEnvironment({ ostrelUrl: 'a', initialSyncUrl: 'b' })).toBe(true);
  expect(isUsableEnvironment({ ostrelUrl: 'a', initialSyncUrl: ' ' })).toBe(false);
  expect(isUsableEnvironment({ ostrelUrl: 'a' })).toBe(false);
});
