// The parts of a database key: 32 bytes that the server makes, and the four digits of a PIN as text. Keys travel and
// are stored as base64 text.

export const FULL_KEY_BYTE_LENGTH = 36;
export const PARTIAL_KEY_BYTE_LENGTH = 32;
export const PIN_BYTE_LENGTH = 4;

export interface SplitKey {
  partialKeyBase64: string;
  pinBytesBase64: string;
}

export function splitFullKey(key: string): SplitKey {
  const bytes = decodeKey(key);
  if (bytes.length <= PIN_BYTE_LENGTH) throw new Error('Database key is too short to split');
  return {
    partialKeyBase64: encodeKey(bytes.subarray(0, -PIN_BYTE_LENGTH)),
    pinBytesBase64: encodeKey(bytes.subarray(-PIN_BYTE_LENGTH)),
  };
}

export function reconstructFullKey(partialKey: string, pin: string): string {
  const digits = Array.from(pin, (character) => character.charCodeAt(0) & 0xff);
  return encodeKey(Uint8Array.from([...decodeKey(partialKey), ...digits]));
}

/** Decoding forgives damage; a key only counts when its text is exactly what its bytes encode to. */
export function isFullLengthKey(text: string | null | undefined): text is string {
  if (!text) return false;
  const bytes = decodeKey(text);
  return bytes.length === FULL_KEY_BYTE_LENGTH && encodeKey(bytes) === text;
}

export function derivePinFromFullKey(key: string): string {
  const bytes = decodeKey(key);
  if (bytes.length <= PIN_BYTE_LENGTH) throw new Error('Database key is too short to derive a PIN');
  return String.fromCharCode(...bytes.subarray(-PIN_BYTE_LENGTH).map((byte) => byte & 0x7f));
}

/** The partial key of a whole key that ends in this PIN, else null. */
export function partialIfPinMatches(stored: string | null, pin: string | null | undefined): string | null {
  const isMatch = Boolean(pin) && isFullLengthKey(stored) && derivePinFromFullKey(stored) === pin;
  return isMatch ? splitFullKey(stored).partialKeyBase64 : null;
}

export function keyByteLength(key: string): number {
  return decodeKey(key).length;
}

/** Skips characters outside the alphabet and tolerates missing padding. */
function decodeKey(text: string): Uint8Array {
  const characters = text.replace(/[^A-Za-z0-9+/]/g, '');
  const isDangling = characters.length % 4 === 1;
  const binary = atob(isDangling ? characters.slice(0, -1) : characters);
  return Uint8Array.from(binary, (character) => character.charCodeAt(0));
}

function encodeKey(bytes: Uint8Array): string {
  return btoa(String.fromCharCode(...bytes));
}
