// Identifiers of records: random ones, and ones derived from a value or from two other ids. Other
// devices look records up by deriving the same id again, so a derived id must never change.

import { logger } from '../logger/logger';
import { md5 } from './md5';

export const GUID_PATTERN = /^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/i;
/** The order in which the .NET `Guid` type writes its bytes. */
const GUID_BYTE_ORDER = [3, 2, 1, 0, 5, 4, 7, 6, 8, 9, 10, 11, 12, 13, 14, 15] as const;

const log = logger.child('index');

/** A new random id. The prefix tells the reader of a call what the id is for and is not part of it. */
export function generateId(_prefix?: string): string {
  return crypto.randomUUID();
}

/** The id that always belongs to this text, taken exactly as it is. */
export function generateIdFromValue(value: string | null | undefined): string {
  if (!value?.trim()) {
    throw new Error('generateIdFromValue: value must not be null, empty, or whitespace');
  }
  const digest = md5(utf8Bytes(value));
  return guidText(GUID_BYTE_ORDER.map((position) => digest[position] ?? 0));
}

/** The id of the record that exists once per pair of records; a random one when either id is missing. */
export function combineGuids(first: string | null | undefined, second: string | null | undefined): string {
  if (!first || !second) return generateId();
  if (typeof first !== 'string' || typeof second !== 'string') {
    log.warn('toBytes');
    return generateId();
  }
  const secondBytes = digitPairs(second);
  return guidText(digitPairs(first).map((byte, index) => byte ^ (secondBytes[index] ?? 0)));
}

/** As `combineGuids`, but an id that is no well-formed GUID counts as missing. */
export function combineGuidsStrict(
  first: string | null | undefined,
  second: string | null | undefined,
): string {
  return isGuid(first) && isGuid(second) ? combineGuids(first, second) : generateId();
}

export const isGuid = (id: string | null | undefined): id is string =>
  typeof id === 'string' && GUID_PATTERN.test(id);

function digitPairs(id: string): number[] {
  const digits = id.replaceAll('-', '');
  return Array.from(
    { length: 16 },
    (_, index) => Number.parseInt(digits.slice(index * 2, index * 2 + 2), 16) || 0,
  );
}

function guidText(bytes: readonly number[]): string {
  const digits = bytes.map((byte) => byte.toString(16).padStart(2, '0')).join('');
  return [
    digits.slice(0, 8),
    digits.slice(8, 12),
    digits.slice(12, 16),
    digits.slice(16, 20),
    digits.slice(20),
  ].join('-');
}

/**
 * UTF-8, except that a lone surrogate is paired with whatever follows it. TextEncoder would write a
 * replacement character instead and give existing records another id.
 */
function utf8Bytes(text: string): Uint8Array {
  const bytes: number[] = [];
  for (let index = 0; index < text.length; index += 1) {
    const unit = text.charCodeAt(index);
    if (unit < 0x80) bytes.push(unit);
    else if (unit < 0x800) bytes.push(0xc0 | (unit >> 6), 0x80 | (unit & 0x3f));
    else if (unit < 0xd800 || unit > 0xdfff) {
      bytes.push(0xe0 | (unit >> 12), 0x80 | ((unit >> 6) & 0x3f), 0x80 | (unit & 0x3f));
    } else {
      index += 1;
      const point = 0x10000 + ((unit & 0x3ff) << 10) + (text.charCodeAt(index) & 0x3ff);
      bytes.push(
        0xf0 | (point >> 18),
        0x80 | ((point >> 12) & 0x3f),
        0x80 | ((point >> 6) & 0x3f),
        0x80 | (point & 0x3f),
      );
    }
  }
  return Uint8Array.from(bytes);
}
