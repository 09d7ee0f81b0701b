/*
 * Pins the derived ids to fixed values and to digests that Node.js computes independently, since a
 * changed result would no longer match ids derived elsewhere. The remaining cases cover what has
 * no derivable id: a blank value throws, while an unusable half of a pair yields a random id.
 */
import { createHash } from 'node:crypto';
import { expect, test, vi } from 'vitest';
import { combineGuids, combineGuidsStrict, generateId, generateIdFromValue } from './ids';
import { md5 } from './md5';

const ABC = '98500190-d23c-b04f-d696-3f7d28e17f72';
const XYZ = '6fb36fd1-1109-78f8-998c-136191af705e';
/**
 * The bytes of the two ids above, combined by XOR: the first is 0x98 ^ 0x6f = 0xf7.
 */
const BOTH = 'f7e36e41-c335-c8b7-4f1a-2c1cb94e0f2c';
const RANDOM_GUID = /^[0-9a-f]{8}-[0-9a-f]{4}-4[0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}$/;

/** The .NET byte order, applied to the digest that Node.js computes of the same bytes. */
function expectedId(bytes: Uint8Array): string {
  const hex = createHash('md5').update(bytes).digest('hex');
  // The first three groups are byte-reversed and the rest stays: a digest that starts 90 01 50 98
  // gives an id that starts 98500190.
  return hex.replace(
    /^(..)(..)(..)(..)(..)(..)(..)(..)(.{4})(.{12})$/,
    (_, a, b, c, d, e, f, g, h, i, j) => `${d}${c}${b}${a}-${f}${e}-${h}${g}-${i}-${j}`,
  );
}

test('ids of values are the ones that other devices derive', () => {
  expect(generateIdFromValue('abc')).toBe(ABC);
  expect(generateIdFromValue('xyz')).toBe(XYZ);
  // Covers UTF-8 characters of one to four bytes, a leading space that must not be trimmed, and a
  // text longer than one block.
  for (const value of [' abc', 'é', '€', '👩‍⚕️ Full physical', 'x'.repeat(200)]) {
    expect(generateIdFromValue(value)).toBe(expectedId(new TextEncoder().encode(value)));
  }
});

test('half an emoji is hashed with the character that follows it', () => {
  // U+D83D and "a" (0x61) make U+1F461.
  expect(generateIdFromValue('\ud83da')).toBe(expectedId(new TextEncoder().encode('\u{1f461}')));
});

// Padding takes at least nine bytes: 55 + 9 fills one block of 64 exactly, 56 needs a second, and
// 120 a third.
test.each([0, 55, 56, 63, 64, 119, 120])('the digest of %i bytes is right at the block border', (length) => {
  const message = new Uint8Array(length).fill(7);
  expect(Buffer.from(md5(message)).toString('hex')).toBe(createHash('md5').update(message).digest('hex'));
});

test.each([undefined, null, '', ' \t\u3000'])('%o has no id', (value) => {
  expect(() => generateIdFromValue(value)).toThrow(
    new Error('generateIdFromValue: value must not be null, empty, or whitespace'),
  );
});

test.each([combineGuids, combineGuidsStrict])(
  '%o joins two ids in either order and letter case',
  (combine) => {
    expect(combine(ABC, XYZ)).toBe(BOTH);
    expect(combine(XYZ.toUpperCase(), ABC)).toBe(BOTH);
    // Equal ids cancel out under XOR, so each such pair gets the all-zero id.
    expect(combine(ABC, ABC)).toBe('00000000-0000-0000-0000-000000000000');
    expect(combine(ABC, '')).toMatch(RANDOM_GUID);
    // With one id missing, each call makes a new random id, so the result can't be used to find a
    // record again.
    expect(combine(null, ABC)).not.toBe(combine(null, ABC));
  },
);

test('only the strict form insists on well-formed ids', () => {
  const [abc, xyz] = [ABC.replaceAll('-', ''), XYZ.replaceAll('-', '')];
  expect(combineGuids(abc, xyz)).toBe(BOTH);
  expect(combineGuidsStrict(abc, xyz)).toMatch(RANDOM_GUID);
  // Missing or unreadable digit pairs count as zero, and `parseInt` accepts a sign: "1" is 1, "+2"
  // is 2, and 1 ^ 2 = 3.
  expect(combineGuids('1', '+2zz')).toBe('03000000-0000-0000-0000-000000000000');
});

test('an input that is no text gives a random id and one warning', () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  expect(combineGuids(7 as never, ABC)).toMatch(RANDOM_GUID);
  expect(warn).toHaveBeenCalledTimes(1);
});

test('a random id has no prefix', () => {
  expect(generateId('obs')).toMatch(RANDOM_GUID);
});
