/*
 * Compares the digest with Node's own for texts around the padding limit, beyond ASCII and of
 * several blocks.
 */
import { createHash } from 'node:crypto';
import { expect, it } from 'vitest';
import { sha256Hex } from './sha256';

it.each(['', 'abc', 'production~jane', 'ä'.repeat(27), 'x'.repeat(55), 'x'.repeat(56), 'x'.repeat(200)])(
  'gives the digest of "%s"',
  (text) => {
    expect(sha256Hex(text)).toBe(createHash('sha256').update(text).digest('hex'));
  },
);
