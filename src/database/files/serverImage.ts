// Decrypts a database image that the server prepared in the SQLCipher 4 format, page by page with the platform's
// cryptography, into a plain SQLite image of the same length. Every page is checked before it is decrypted: a
// download with one damaged page is refused whole, never opened in part.

const PAGE_BYTES = 4096;
const SALT_BYTES = 16;
const IV_OFFSET = 4016;
const HMAC_OFFSET = 4032;
const KEY_ITERATIONS = 256_000;
const HMAC_KEY_ITERATIONS = 2;
const HMAC_SALT_MASK = 0x3a;
const BLOCK_BYTES = 16;

const SQLITE_HEADER = new TextEncoder().encode('SQLite format 3\0');
const PADDING_BLOCK = new Uint8Array(BLOCK_BYTES).fill(BLOCK_BYTES);

/** Whether a download has a size that an image can have; a download cut short has not. */
export const isWholeImageSize = (length: number): boolean => length > 0 && length % PAGE_BYTES === 0;

export async function decryptServerImage(image: Uint8Array, keyText: string): Promise<Uint8Array> {
  if (!isWholeImageSize(image.length)) {
    throw new Error(`SQLCipher blob size (${image.length}) is not a multiple of page size`);
  }
  const { cipherKey, hmacKey } = await derivePageKeys(keyText, image.slice(0, SALT_BYTES));
  const plain = new Uint8Array(image.length);
  for (let start = 0; start < image.length; start += PAGE_BYTES) {
    const page = image.slice(start, start + PAGE_BYTES);
    const bodyStart = start === 0 ? SALT_BYTES : 0;
    if (!(await isIntact(page, bodyStart, start / PAGE_BYTES + 1, hmacKey))) {
      throw new Error(
        'DATABASE_OPEN_FAILED: SQLCipher page HMAC mismatch — the database key does not match this blob (wrong environment key, or a corrupt download)',
      );
    }
    const body = page.subarray(bodyStart, IV_OFFSET);
    plain.set(await decryptBody(body, page.slice(IV_OFFSET, HMAC_OFFSET), cipherKey), start + bodyStart);
  }
  plain.set(SQLITE_HEADER);
  return plain;
}

async function derivePageKeys(keyText: string, salt: Uint8Array<ArrayBuffer>) {
  const rawKey = (await pbkdf2(new TextEncoder().encode(keyText), salt, KEY_ITERATIONS, 64)).slice(0, 32);
  const rawHmacKey = await pbkdf2(
    rawKey,
    salt.map((byte) => byte ^ HMAC_SALT_MASK),
    HMAC_KEY_ITERATIONS,
    32,
  );
  return {
    cipherKey: await crypto.subtle.importKey('raw', rawKey, 'AES-CBC', false, ['encrypt', 'decrypt']),
    hmacKey: await crypto.subtle.importKey('raw', rawHmacKey, { name: 'HMAC', hash: 'SHA-512' }, false, [
      'verify',
    ]),
  };
}

async function pbkdf2(
  password: Uint8Array<ArrayBuffer>,
  salt: Uint8Array<ArrayBuffer>,
  iterations: number,
  bytes: number,
): Promise<Uint8Array<ArrayBuffer>> {
  const material = await crypto.subtle.importKey('raw', password, 'PBKDF2', false, ['deriveBits']);
  const derivation = { name: 'PBKDF2', hash: 'SHA-512', salt, iterations };
  return new Uint8Array(await crypto.subtle.deriveBits(derivation, material, bytes * 8));
}

/** The HMAC covers ciphertext, vector and page number, so that a page cannot stand in another's place. */
async function isIntact(
  page: Uint8Array<ArrayBuffer>,
  bodyStart: number,
  pageNumber: number,
  hmacKey: CryptoKey,
): Promise<boolean> {
  const signed = new Uint8Array(HMAC_OFFSET - bodyStart + 4);
  signed.set(page.subarray(bodyStart, HMAC_OFFSET));
  new DataView(signed.buffer).setUint32(signed.length - 4, pageNumber, true);
  return crypto.subtle.verify('HMAC', hmacKey, page.subarray(HMAC_OFFSET), signed);
}

/**
 * The platform always removes padding, and the pages have none: one more block is appended that decrypts to
 * exactly one block of padding.
 */
async function decryptBody(
  body: Uint8Array<ArrayBuffer>,
  iv: Uint8Array<ArrayBuffer>,
  key: CryptoKey,
): Promise<Uint8Array> {
  const lastBlock = body.slice(-BLOCK_BYTES);
  const padding = await crypto.subtle.encrypt({ name: 'AES-CBC', iv: lastBlock }, key, PADDING_BLOCK);
  const extended = new Uint8Array(body.length + BLOCK_BYTES);
  extended.set(body);
  extended.set(new Uint8Array(padding, 0, BLOCK_BYTES), body.length);
  return new Uint8Array(await crypto.subtle.decrypt({ name: 'AES-CBC', iv }, key, extended));
}
