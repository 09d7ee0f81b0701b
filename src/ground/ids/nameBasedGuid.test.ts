/*
 * Checks the derived GUIDs against a fixed known id and against SHA-1 digests from Node.js, over
 * names of different lengths.
 */
import { createHash } from 'node:crypto';
import { expect, test } from 'vitest';
import { nameBasedGuid } from './nameBasedGuid';

const DNS_NAMESPACE = '6ba7b810-9dad-11d1-80b4-00c04fd430c8';

test('derives the ids that other generators derive', () => {
  expect(nameBasedGuid('www.example.com', DNS_NAMESPACE)).toBe('2ed6657d-e927-568b-95e1-2665a8aea6a2');
});

test.each([0, 39, 40, 47, 48, 110, 300])('a name of %i characters fills its blocks right', (length) => {
  const name = 'é'.repeat(length);
  const hash = createHash('sha1')
    .update(Buffer.from(DNS_NAMESPACE.replaceAll('-', ''), 'hex'))
    .update(name);
  const digits = hash.digest('hex');
  const guid = nameBasedGuid(name, DNS_NAMESPACE);
  // Only these parts equal the plain digest; the groups between them carry the version and variant
  // bits, which overwrite digest bits.
  expect(guid.slice(0, 13)).toBe(`${digits.slice(0, 8)}-${digits.slice(8, 12)}`);
  expect(guid.slice(24)).toBe(digits.slice(20, 32));
  expect(guid[14]).toBe('5');
});
