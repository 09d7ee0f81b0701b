/*
 * Checks decryption against one encrypted image built at load: the right key must give a database
 * that the in-memory engine can read, and a wrong key or altered bytes must be refused.
 */
import { describe, expect, it } from 'vitest';
import { databaseImage } from '../../../tests/support/database/databaseImages';
import { openMemoryImage } from './memoryEngine';
import { decryptServerImage } from './serverImage';

const KEY = "the server's key";
/**
 * 300 rows of over 80 characters exceed 24,000 bytes, so the image has the three pages that the
 * swap needs.
 */
const image = databaseImage({
  key: KEY.replace("'", "''"),
  sql: `CREATE TABLE note (body TEXT);
    WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 300)
    INSERT INTO note SELECT 'note ' || i || hex(zeroblob(40)) FROM n;`,
});

describe('decryptServerImage', () => {
  it('gives the SQLite image that was encrypted', async () => {
    const plain = await decryptServerImage(image, KEY);
    // The decryption writes this header itself, so only the queries below prove the content.
    expect(new TextDecoder().decode(plain.subarray(0, 15))).toBe('SQLite format 3');
    const database = await openMemoryImage(plain);
    expect(database.query('SELECT count(*) AS n FROM note')).toEqual([{ n: 300 }]);
    expect(database.query('PRAGMA integrity_check')).toEqual([{ integrity_check: 'ok' }]);
  });

  // Offset length - 2000 is byte 2096 of the last page, inside its ciphertext. Swapped pages keep
  // their own HMACs and fail on the page number alone.
  it.each([
    ['another key', image, 'wrong', 'page HMAC mismatch'],
    ['one damaged byte in the last page', flipByte(image, image.length - 2000), KEY, 'page HMAC mismatch'],
    ['two pages in each other’s place', swapPages(image, 1, 2), KEY, 'page HMAC mismatch'],
    ['a download cut short', image.subarray(0, 4097), KEY, 'size (4097) is not a multiple of page size'],
  ])('refuses %s', async (_, bytes, key, message) => {
    await expect(decryptServerImage(bytes, key)).rejects.toThrow(message);
  });
});

function flipByte(bytes: Uint8Array, at: number): Uint8Array {
  return bytes.map((byte, index) => (index === at ? byte ^ 1 : byte));
}

function swapPages(bytes: Uint8Array, a: number, b: number): Uint8Array {
  const swapped = bytes.slice();
  // Both copies read from the untouched original, so the first write cannot spoil the second.
  swapped.set(bytes.subarray(a * 4096, (a + 1) * 4096), b * 4096);
  swapped.set(bytes.subarray(b * 4096, (b + 1) * 4096), a * 4096);
  return swapped;
}
