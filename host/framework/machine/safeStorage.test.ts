import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type Keystore, SealingKey } from './SealingKey';
import { createSafeStorage } from './safeStorage';

let dir: string;
const log = vi.fn();

beforeEach(() => {
  dir = fs.mkdtempSync(path.join(os.tmpdir(), 'seal-'));
  log.mockClear();
});
afterEach(() => fs.rmSync(dir, { recursive: true }));

const placeFile = () => path.join(dir, 'sealing-key.json');
const storage = (keystore: Keystore | null) => createSafeStorage(new SealingKey(dir, keystore, log));

/** A keystore service that can be out of reach. */
function keystore(): Keystore & { locked: boolean } {
  const entries = new Map<string, string>();
  const reach = () => {
    if (service.locked) throw new Error('locked');
  };
  const service = {
    locked: false,
    read(entry: string) {
      reach();
      return entries.get(entry) ?? null;
    },
    write(entry: string, text: string) {
      reach();
      entries.set(entry, text);
    },
  };
  return service;
}

test('without a keystore service, a file that only the user can read holds the key', () => {
  const sealed = storage(null).encryptString('geheim ü');
  expect(storage(null).decryptString(sealed)).toBe('geheim ü');
  expect(fs.statSync(placeFile()).mode & 0o777).toBe(0o600);
  expect(log).toHaveBeenCalledTimes(1);
});

test('a keystore that is out of reach is no reason for a new key', () => {
  const service = keystore();
  const sealed = storage(service).encryptString('geheim');
  expect(fs.readFileSync(placeFile(), 'utf8')).toMatch(/^\{"place":"keystore","entry":"[^"]+"\}$/);
  service.locked = true;
  expect(storage(service).isEncryptionAvailable()).toBe(false);
  expect(() => storage(service).encryptString('x')).toThrow();
  service.locked = false;
  expect(storage(service).decryptString(sealed)).toBe('geheim');
});

test('another user-data directory of the same user leaves the key alone', () => {
  const service = keystore();
  const sealed = storage(service).encryptString('geheim');
  const other = new SealingKey(path.join(dir, 'practice'), service, log);
  createSafeStorage(other).encryptString('x');
  expect(storage(service).decryptString(sealed)).toBe('geheim');
});

test('a key without an entry of its own is found where it was put', () => {
  const service = keystore();
  fs.writeFileSync(placeFile(), '{"place":"keystore"}');
  service.write('vima-aba', Buffer.alloc(32, 1).toString('base64'));
  expect(storage(service).isEncryptionAvailable()).toBe(true);
});

test('a changed value does not open', () => {
  const sealed = storage(null).encryptString('geheim');
  sealed[sealed.length - 1] = (sealed.at(-1) ?? 0) ^ 1;
  expect(() => storage(null).decryptString(sealed)).toThrow();
  expect(() => storage(null).decryptString(Buffer.from('text'))).toThrow();
});
