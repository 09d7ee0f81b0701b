/*
 * Runs secure storage and the keychain beneath it against a simulated host, and looks at the raw
 * local storage entries to see what was really written. The tests switch the state of the keystore
 * and of Touch ID between calls, and start calls together to fix the outcome of races. They hold
 * to one distinction throughout: a secret that is out of reach for now differs from one that is
 * absent or cannot be opened.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { installBrowserGlobals } from '../../../tests/support/browserGlobals';
import { type InstalledHost, installHostBridges } from '../../../tests/support/hostBridges';
import { getKeychainEntry, setKeychainEntry } from './KeychainShim';
import {
  isKeychainInteractionError,
  KeychainUnavailableError,
  KeystoreUnreachableError,
} from './keystoreErrors';
import { SecureStorage } from './secureStorage';
import { measureSecureStorageUsage } from './secureStorageUsage';

const page = installBrowserGlobals();
/**
 * Reads the raw entry without unsealing it. Each secret has a service of its own that ends in its
 * key.
 */
const storedAs = (key: string) => page.localStorage.getItem(`brevan_vima.keychain.com.brevanvima.app.${key}`);
let host: InstalledHost;
let secrets: SecureStorage;

beforeEach(() => {
  page.reset();
  host = installHostBridges({ database: false });
  // A new instance has no remembered token from the test before. The change numbers in the
  // keychain module do live on between tests, which does no harm because they only grow.
  secrets = new SecureStorage();
  for (const channel of ['log', 'warn', 'error'] as const) vi.spyOn(console, channel).mockReturnValue();
});
afterEach(() => {
  host.uninstall();
  vi.restoreAllMocks();
});

test('secrets are sealed in storage, also those that an earlier version left in clear', async () => {
  const clear = JSON.stringify({ username: 'pin_value', password: '1234' });
  page.localStorage.setItem('brevan_vima.keychain.com.brevanvima.app.pin_value', clear);
  expect(await secrets.get('pin_value')).toBe('1234');
  // Reading an entry in clear does not rewrite it; the next set is what seals it.
  expect(storedAs('pin_value')).toBe(clear);
  await secrets.set('pin_value', '9876');
  // The lookahead fails if the new value appears anywhere after the marker.
  expect(storedAs('pin_value')).toMatch(/^enc:v1:(?!.*9876)/);
  expect(await secrets.getStrict('pin_value')).toBe('9876');
  expect(await secrets.getStrict('never_stored')).toBeNull();
});

test('a keystore out of reach neither loses a secret nor reads as its absence', async () => {
  await secrets.set('database_key', 'k1');
  const sealed = storedAs('database_key');
  host.keystore.state = 'locked';
  // The lenient read hides the outage as null, while getStrict reports it. Code that would create
  // a new secret when none is found needs the strict one.
  expect(await secrets.get('database_key')).toBeNull();
  await expect(secrets.getStrict('database_key')).rejects.toThrow(KeychainUnavailableError);
  await expect(secrets.set('database_key', 'k2')).rejects.toThrow(KeystoreUnreachableError);
  // Sealing fails before anything is stored, so 'k1' survives the refused write.
  expect(storedAs('database_key')).toBe(sealed);
  host.keystore.state = 'available';
  expect(await secrets.getStrict('database_key')).toBe('k1');
});

// The first two carry the seal marker and go to the keystore. The last two are taken as clear
// text: one fails JSON.parse, the other the check that both fields are strings.
test.each(['enc:v1:', 'enc:v1:bm90IG91cnM=', '{broken', '{"username":1}'])(
  'an entry that cannot be opened (%s) reads as absent and stays',
  async (entry) => {
    page.localStorage.setItem('brevan_vima.keychain.default', entry);
    expect(await getKeychainEntry()).toBe(false);
    expect(page.localStorage.getItem('brevan_vima.keychain.default')).toBe(entry);
  },
);

test('a write that is still being sealed does not outlive the removal after it', async () => {
  // If the write is change 5 and the removal change 6, the write finds the newer number after
  // sealing and stores nothing. The reverse order below must keep the value.
  await Promise.all([secrets.set('user_id', 'u1'), secrets.remove('user_id')]);
  expect(storedAs('user_id')).toBeNull();
  await Promise.all([secrets.remove('user_id'), secrets.set('user_id', 'u2')]);
  expect(await secrets.get('user_id')).toBe('u2');
});

test('without the bridge nothing is written', async () => {
  host.uninstall();
  await expect(secrets.set('pin_value', '1')).rejects.toThrow(KeystoreUnreachableError);
  // Shows that a missing bridge does not lead to a fallback in clear.
  expect(page.localStorage.length).toBe(0);
});

test('a biometric entry opens only after a passed prompt', async () => {
  const service = 'com.brevanvima.biometric';
  await setKeychainEntry('jane', 'token', { service, accessControl: 'BiometryAny' });
  expect(page.localStorage.getItem(`brevan_vima.keychain.${service}`)).toMatch(/^bio:v1:enc:v1:/);
  const read = () => getKeychainEntry({ service, authenticationPrompt: { title: 'sign in' } });
  expect(await read()).toEqual({ service, username: 'jane', password: 'token' });
  expect(host.touchId.prompts).toEqual(['sign in']);

  // A cancelled prompt reads as false, but 'unavailable' rejects, here with the default detail
  // because the message is empty.
  host.touchId.answer = { ok: false, code: 'canceled', message: 'x' };
  expect(await read()).toBe(false);
  host.touchId.answer = { ok: false, code: 'unavailable', message: '' };
  await expect(read()).rejects.toThrow(
    'Biometric authentication is not available: Touch ID cannot be used right now.',
  );
  // A write asks for availability and shows no prompt, so this flag decides it and not the answer
  // set above.
  host.touchId.available = false;
  await expect(setKeychainEntry('jane', 'new', { service, accessControl: 'BiometryAny' })).rejects.toThrow(
    'Biometric authentication is not available on this device.',
  );
});

test('the access token is read from the keychain once, until it is written or removed', async () => {
  await secrets.set('auth_token', 't1');
  // Drops the remembered token, so that the next read has to go to the keychain.
  secrets = new SecureStorage();
  expect(await Promise.all([secrets.get('auth_token'), secrets.get('auth_token')])).toEqual(['t1', 't1']);
  // The two reads overlapped and shared one load.
  expect(host.keystore.decryptCalls).toBe(1);
  await secrets.set('auth_token', 't2');
  expect(await secrets.get('auth_token')).toBe('t2');
  // The count stays at 1 because the write itself left 't2' in memory.
  expect(host.keystore.decryptCalls).toBe(1);
  await secrets.remove('auth_token');
  expect(await secrets.get('auth_token')).toBeNull();
});

test('a read that overlaps a write of the token remembers nothing stale', async () => {
  await secrets.set('auth_token', 't1');
  secrets = new SecureStorage();
  const [, early] = await Promise.all([secrets.set('auth_token', 't2'), secrets.get('auth_token')]);
  // The read began while 't2' was still being sealed, so it may return the old token but must not
  // leave it in memory.
  expect(early).toBe('t1');
  expect(await secrets.get('auth_token')).toBe('t2');
  // With overlapping writes, createBearerMemo sees its generation moved in both and remembers
  // neither value. The next read then loads what was stored, which a fresh instance confirms.
  await Promise.all([secrets.set('auth_token', 'a'), secrets.set('auth_token', 'b')]);
  expect(await secrets.get('auth_token')).toBe(await new SecureStorage().get('auth_token'));
});

test('moving an account keeps what the target already holds', async () => {
  await secrets.set('database_key_old', 'k-old');
  await secrets.set('database_key_new', 'k-new');
  await secrets.set('user_id_old', 'u');
  await secrets.moveEnvScoped('old', 'new');
  const values = ['database_key_old', 'database_key_new', 'user_id_old', 'user_id_new'].map((key) =>
    secrets.get(key),
  );
  // The target's 'k-new' is not overwritten and the source 'k-old' stays as well; 'user_id' had no
  // target, so it moved and its source is gone.
  expect(await Promise.all(values)).toEqual(['k-old', 'k-new', null, 'u']);
});

test('measures the calls of a window and tells whether another one overlapped', async () => {
  const outer = measureSecureStorageUsage();
  await secrets.get('a');
  const inner = measureSecureStorageUsage();
  await secrets.get('b');
  // The inner window counts only the read of 'b', the outer one both. The last window opens after
  // both have ended and so reports no overlap.
  expect(inner.end()).toMatchObject({ 'secure_storage.calls': 1, 'secure_storage.overlapped': true });
  expect(outer.end()).toMatchObject({ 'secure_storage.calls': 2, 'secure_storage.overlapped': true });
  expect(measureSecureStorageUsage().end()).toMatchObject({ 'secure_storage.overlapped': false });
});

test('recognises refusals of the person or the system', () => {
  expect(isKeychainInteractionError(new KeystoreUnreachableError('pin'))).toBe(true);
  // The text is compared in lower case, so 'CANCELed' matches 'cancel'.
  expect(isKeychainInteractionError(new Error('User CANCELed'))).toBe(true);
  expect(isKeychainInteractionError(new Error('disk'))).toBe(false);
});
