// The one-way form in which the device PIN is stored. Four digits are quickly tried out, so that each try has to cost
// time; the record itself lies behind the operating system's keystore.

const ITERATIONS = 210_000;
const HASH_BITS = 256;

export async function hashPin(pin: string, salt: Uint8Array<ArrayBuffer>): Promise<Uint8Array<ArrayBuffer>> {
  const password = new TextEncoder().encode(pin);
  const key = await crypto.subtle.importKey('raw', password, 'PBKDF2', false, ['deriveBits']);
  const parameters = { name: 'PBKDF2', hash: 'SHA-512', salt, iterations: ITERATIONS };
  return new Uint8Array(await crypto.subtle.deriveBits(parameters, key, HASH_BITS));
}

export function bytesToText(bytes: Uint8Array): string {
  return btoa(String.fromCharCode(...bytes));
}

export function textToBytes(text: string): Uint8Array<ArrayBuffer> {
  return Uint8Array.from(atob(text), (character) => character.charCodeAt(0));
}
