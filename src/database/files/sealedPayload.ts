// The sealed form of an in-memory database: a magic, a fresh vector, and the AES-GCM ciphertext of the image.
// Pure functions over the platform's cryptography; which key is used when is decided elsewhere.
import { settings } from '../../config/settings';
import { bytesEqual } from '../base/bytesEqual';

const encoder = new TextEncoder();
const MAGIC = encoder.encode('KQSEAL1\0');
const SQLITE_MAGIC = encoder.encode('SQLite format 3\0');
const IV_BYTES = 12;
const HEADER_BYTES = MAGIC.length + IV_BYTES;

/** The bytes that a slot holds for a sealed database. */
export type SealedDbPayload = Uint8Array<ArrayBuffer>;

const startsWith = (bytes: Uint8Array, magic: Uint8Array) =>
  bytesEqual(bytes.subarray(0, magic.length), magic);

export const isPlainSqlite = (bytes: Uint8Array): boolean => startsWith(bytes, SQLITE_MAGIC);
export const isSealedPayload = (bytes: Uint8Array): boolean => startsWith(bytes, MAGIC);

/** The key that seals while a session database key is set. */
export async function deriveSessionSealKey(sessionDbKey: string): Promise<CryptoKey> {
  const material = await crypto.subtle.importKey('raw', encoder.encode(sessionDbKey), 'HKDF', false, [
    'deriveKey',
  ]);
  const derivation = {
    name: 'HKDF',
    hash: 'SHA-256',
    salt: encoder.encode(settings.atRestSealSaltLabel),
    info: encoder.encode('seal'),
  };
  return crypto.subtle.deriveKey(derivation, material, { name: 'AES-GCM', length: 256 }, false, [
    'encrypt',
    'decrypt',
  ]);
}

export async function sealImage(image: Uint8Array, key: CryptoKey): Promise<SealedDbPayload> {
  const iv = crypto.getRandomValues(new Uint8Array(IV_BYTES));
  const ciphertext = await crypto.subtle.encrypt({ name: 'AES-GCM', iv }, key, image as BufferSource);
  const payload = new Uint8Array(HEADER_BYTES + ciphertext.byteLength);
  payload.set(MAGIC);
  payload.set(iv, MAGIC.length);
  payload.set(new Uint8Array(ciphertext), HEADER_BYTES);
  return payload;
}

/** Fails when the key does not open the payload or the payload is damaged. */
export async function unsealImage(payload: Uint8Array, key: CryptoKey): Promise<Uint8Array> {
  const iv = payload.slice(MAGIC.length, HEADER_BYTES);
  const ciphertext = payload.slice(HEADER_BYTES);
  return new Uint8Array(await crypto.subtle.decrypt({ name: 'AES-GCM', iv }, key, ciphertext));
}
