// The device's own gate: the PIN as a salted hash, which way of unlocking was chosen, and whether the gate was wiped. A
// PIN that can't be checked counts as wrong.
import { STORAGE_KEYS } from '../../../config/storageKeys';
import { generateId } from '../../../ground/ids/ids';
import { logger } from '../../../ground/logger/logger';
import { preferencesStorage } from '../../../ground/storage/preferencesStorage';
import { secureStorage } from '../../../ground/storage/secureStorage';

const { DEVICE_PIN_HASH, DEVICE_SECURITY_METHOD, DEVICE_GATE_WIPED } = STORAGE_KEYS;

/** Four digits are quickly tried out, so that each try has to cost time; the record itself lies behind the keystore. */
const ITERATIONS = 210_000;
const HASH_BITS = 256;

const SECURITY_METHODS = ['pin', 'biometric', 'password'] as const;
export type SecurityMethod = (typeof SECURITY_METHODS)[number];

interface PinRecord {
  v: 1;
  salt: string;
  hash: string;
}

const log = logger.child('devicePinService');

class DevicePinService {
  async setDevicePin(pin: string): Promise<void> {
    const salt = newSalt();
    const hash = await hashPin(pin, salt);
    const record: PinRecord = { v: 1, salt: bytesToText(salt), hash: bytesToText(hash) };
    await secureStorage.set(DEVICE_PIN_HASH, JSON.stringify(record));
  }

  /** Never rejects. */
  async verifyDevicePin(pin: string): Promise<boolean> {
    const stored = await secureStorage.get(DEVICE_PIN_HASH);
    if (!stored) return false;
    try {
      const { salt, hash }: Partial<PinRecord> = JSON.parse(stored);
      if (!salt || !hash) return false;
      return areEqual(await hashPin(pin, textToBytes(salt)), textToBytes(hash));
    } catch (error) {
      log.warn('verifyDevicePin: stored hash unreadable', error);
      return false;
    }
  }

  async hasDevicePin(): Promise<boolean> {
    return Boolean(await secureStorage.get(DEVICE_PIN_HASH));
  }

  clearDevicePin(): Promise<void> {
    return secureStorage.remove(DEVICE_PIN_HASH);
  }

  async setSecurityMethod(method: SecurityMethod): Promise<void> {
    await secureStorage.set(DEVICE_SECURITY_METHOD, method);
    try {
      await preferencesStorage.removeAsync(DEVICE_GATE_WIPED);
    } catch (error) {
      log.note('setSecurityMethod: could not clear the gate-wiped marker', error);
    }
  }

  async getSecurityMethod(): Promise<SecurityMethod | null> {
    return parseMethod(await secureStorage.get(DEVICE_SECURITY_METHOD));
  }

  /** Rejects when the keychain can't be read. */
  async getSecurityMethodStrict(): Promise<SecurityMethod | null> {
    return parseMethod(await secureStorage.getStrict(DEVICE_SECURITY_METHOD));
  }

  clearSecurityMethod(): Promise<void> {
    return secureStorage.remove(DEVICE_SECURITY_METHOD);
  }

  /** The next sign-in then asks for a new way of unlocking. */
  markDeviceGateWiped(): Promise<void> {
    return preferencesStorage.setStringAsync(DEVICE_GATE_WIPED, 'true');
  }

  async wasDeviceGateWiped(): Promise<boolean> {
    return preferencesStorage.getBoolean(DEVICE_GATE_WIPED);
  }
}

async function hashPin(pin: string, salt: Uint8Array<ArrayBuffer>): Promise<Uint8Array<ArrayBuffer>> {
  const password = new TextEncoder().encode(pin);
  const key = await crypto.subtle.importKey('raw', password, 'PBKDF2', false, ['deriveBits']);
  const parameters = { name: 'PBKDF2', hash: 'SHA-512', salt, iterations: ITERATIONS };
  return new Uint8Array(await crypto.subtle.deriveBits(parameters, key, HASH_BITS));
}

function bytesToText(bytes: Uint8Array): string {
  return btoa(String.fromCharCode(...bytes));
}

function textToBytes(text: string): Uint8Array<ArrayBuffer> {
  return Uint8Array.from(atob(text), (character) => character.charCodeAt(0));
}

function newSalt(): Uint8Array<ArrayBuffer> {
  const pairs = generateId('salt').replaceAll('-', '').match(/../g) ?? [];
  return Uint8Array.from(pairs, (pair) => Number.parseInt(pair, 16));
}

/** Takes the same time wherever the difference lies. */
function areEqual(a: Uint8Array, b: Uint8Array): boolean {
  if (a.length !== b.length) return false;
  let difference = 0;
  for (const [index, byte] of a.entries()) difference |= byte ^ (b[index] ?? 0);
  return difference === 0;
}

function parseMethod(text: string | null): SecurityMethod | null {
  return SECURITY_METHODS.find((method) => method === text) ?? null;
}

export const devicePinService = new DevicePinService();
