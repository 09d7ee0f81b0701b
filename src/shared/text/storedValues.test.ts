/*
 * Checks how stored and received values are read and named: account storage names, entity tags,
 * lenient booleans, person names and logged server answers. Tables pair an input with its exact
 * result, so a row documents one spelling that must keep its meaning. The active account and the
 * console spy outlive a single test, so they are reset after each one.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { DEFAULT_ETAG_VERSION } from '../../config/constants';
import { dbFilenameForEnv, envKey } from '../../ground/environment/accountStorageNames';
import { clearActiveAccount, setActiveAccount } from '../../ground/environment/environments';
import { describeResponseBody, safeStringify } from '../../ground/logger/logText';
import { isGatewayError } from '../calls/gatewayError';
import { isUsableEtag, normalizeEtag } from '../ids/entityTags';
import { parseLenientBoolean } from './lenientBoolean';
import { givenNameFromDisplayName, nameMatches, splitDisplayName } from './personNames';

afterEach(() => {
  vi.restoreAllMocks();
  clearActiveAccount();
});

test('what belongs to an account is named after it', () => {
  // The file name turns hyphens into underscores but keeps "~"; the keys below keep their hyphens.
  expect(dbFilenameForEnv('production~jane-doe-x-org')).toBe('vimalocalstore_production~jane_doe_x_org.db');
  setActiveAccount('qa', 'qa~a-b');
  expect(envKey('last_sync_timestamp')).toBe('last_sync_timestamp_qa~a-b');
  expect(envKey('last_sync_timestamp', 'x~y')).toBe('last_sync_timestamp_x~y');
  // An explicit empty account is kept as given and does not fall back to the active one, which is
  // still set here.
  expect(envKey('last_sync_timestamp', '')).toBe('last_sync_timestamp_');
});

// A bare version becomes a weak tag around its Base64 form, while text already in tag form passes
// through. Being sent and being usable are separate questions: "*" is left unchanged, yet is not
// usable.
test.each([
  ['12345', `W/"${btoa("'12345'")}"`, true],
  ['00000000', DEFAULT_ETAG_VERSION, false],
  ['W/"abc"', 'W/"abc"', true],
  ['*', '*', false],
  ['abc', 'abc', false],
  ['W/"a"b"', 'W/"a"b"', false],
  ['', null, false],
])('the version %s is sent as %s', (stored, tag, isUsable) => {
  expect(normalizeEtag(stored)).toBe(tag);
  expect(isUsableEtag(tag)).toBe(isUsable);
});

test.each([
  [true, [true, 1, ' TRUE ', '1', '+01', '1.00']],
  [false, [false, 0, 'false', '-0.00', '00', '+0']],
  [null, [2, 'yes', '-1', '1.', '1.5', '', null, undefined, {}]],
])('%s is read from %j', (expected, values) => {
  // `map` also passes an index and the array, so a second parameter on the parser would change
  // what is tested.
  expect(values.map(parseLenientBoolean)).toEqual(values.map(() => expected));
});

test.each([
  ['Doe, Jane Marie', 'Jane'],
  ['Jane Doe', 'Jane'],
  ['Doe,', ''],
  [' ', ''],
])('the given name of "%s" is "%s"', (name, given) => {
  expect(givenNameFromDisplayName(name)).toBe(given);
});

// A comma normally puts the last name first, but not when only a credential follows it: "Ada Moss,
// BCBA" keeps its order, whereas the capitals in "Moss, TJ" are still a given name. Middle names
// are dropped.
test.each([
  ['', '', null],
  ['Ada', 'Ada', null],
  ['Ada Marie Moss', 'Ada', 'Moss'],
  ['Moss, Ada', 'Ada', 'Moss'],
  ['Moss, TJ', 'TJ', 'Moss'],
  ['MOSS, ADA, BCBA', 'ADA', 'MOSS'],
  ['Moss, Ada, Ph.D.', 'Ada', 'Moss'],
  ['Ada Moss, BCBA', 'Ada', 'Moss'],
])('splits the name "%s"', (name, first, last) => {
  expect(splitDisplayName(name)).toEqual({ first, last });
});

// Whole words count, so "Janet" is not "Jane". An extra word may stand between given name and
// surname, or after both when the surname leads, but not between surname and given name.
test.each([
  ['Doe, Jane', true],
  ['jane q DOE', true],
  ['Doe Jane Q', true],
  ['Jane', false],
  ['Janet Doe', false],
  ['Doe Q Jane', false],
])('"%s" is Jane Doe: %s', (fullName, expected) => {
  expect(nameMatches(fullName, 'Jane', 'Doe')).toBe(expected);
});

test('a server answer is logged in bounds, a page by its title', () => {
  const page = '  <html><head><TITLE lang="en">502\n  Bad Gateway</TITLE></head>';
  expect(describeResponseBody(page)).toBe('HTML page "502 Bad Gateway"');
  expect(describeResponseBody('<p>down</p>')).toBe('HTML page with no title');
  expect(describeResponseBody({ code: 'busy' })).toBe('{"code":"busy"}');
  expect(describeResponseBody(0)).toBe('N/A');
  expect(safeStringify('x'.repeat(600))).toHaveLength(500);
});

test('a value that cannot be serialised is still logged', () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  // Without a prototype the object has no `toString`, so a plain `String(value)` fallback would
  // throw as well, after `JSON.stringify` has failed on the cycle.
  const circular: Record<string, unknown> = Object.create(null);
  circular.self = circular;
  expect(safeStringify(circular)).toBe('[object Object]');
  expect(warn).toHaveBeenCalledTimes(1);
});

test('a gateway is told by its status or by its page', () => {
  expect(isGatewayError(503, null)).toBe(true);
  expect(isGatewayError(500, ' \n<html>')).toBe(true);
  // Markup inside a JSON text does not make it a page; the body above begins with its tag after
  // blanks.
  expect(isGatewayError(500, '{"message":"<b>"}')).toBe(false);
});
