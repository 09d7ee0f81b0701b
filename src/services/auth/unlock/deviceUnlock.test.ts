/*
 * Runs the PIN gate, the biometric credential and the clear owed by a sign-out over a simulated
 * page and host, so that the services' real storage steps are exercised together. Each test starts
 * from emptied storage, an available keystore, an accepted finger and ACCOUNT as the open account.
 * The last group also enrols a credential first, then varies which accounts seem to have data on
 * the device and checks both the stored record and whether the credential still opens.
 */
import { markAccountRemoved } from '../../accounts/markAccountRemoved';
import '../../../../tests/support/installedBrowserGlobals';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { installHostBridges } from '../../../../tests/support/hostBridges';
import { page } from '../../../../tests/support/installedBrowserGlobals';
import * as presence from '../../../database/custody/accountDatabasePresence';
import { setActiveAccount } from '../../../ground/environment/environments';
import * as keychain from '../../../ground/storage/KeychainShim';
import { preferencesStorage } from '../../../ground/storage/preferencesStorage';
import { secureStorage } from '../../../ground/storage/secureStorage';
import {
  credentialOpensKeptFile,
  finishOwedBiometricClear,
  markBiometricClearOwed,
  settleBiometricClearOwed,
} from './biometricClearOwed';
import { biometricService, clearBiometricCredential } from './biometricService';
import { devicePinService } from './devicePinService';

const ACCOUNT = 'production~jane-practice-example';

const host = installHostBridges({ database: false });
beforeEach(() => {
  page.reset();
  preferencesStorage.clearAll();
  host.keystore.state = 'available';
  host.touchId.answer = { ok: true };
  // storeCredentials refuses a key that isn't the open account's, so enrol depends on this line.
  setActiveAccount('production', ACCOUNT);
  vi.restoreAllMocks();
});

describe('the device PIN', () => {
  it('opens with its own digits only, and is stored as neither text nor digits', async () => {
    expect(await devicePinService.verifyDevicePin('4711')).toBe(false);
    await devicePinService.setDevicePin('4711');
    expect(await devicePinService.verifyDevicePin('4711')).toBe(true);
    expect(await devicePinService.verifyDevicePin('4712')).toBe(false);
    expect(await secureStorage.get('device_pin_hash')).not.toContain('4711');
  });

  it('opens with a record of an earlier version', async () => {
    // A fixed record ties hashPin to its present form: another iteration count, digest or hash
    // length would fail here, and would lock out PINs already stored.
    const record =
      '{"v":1,"salt":"ABEiM0RVZneImaq7zN3u/w==","hash":"lJe+jouPQvXfqNNPUfr3orzVctFCPNBZNJlSdyqt18I="}';
    await secureStorage.set('device_pin_hash', record);
    expect(await devicePinService.verifyDevicePin('4711')).toBe(true);
  });

  // Three ways to be wrong: missing members return early, text that doesn't parse is caught, and a
  // hash of 3 bytes fails the length check against the derived 32.
  it.each(['{"v":1}', 'not JSON', '{"salt":"AAAA","hash":"AAAA"}'])(
    'is wrong when its record is %s',
    async (record) => {
      await secureStorage.set('device_pin_hash', record);
      expect(await devicePinService.verifyDevicePin('4711')).toBe(false);
    },
  );

  it('ends a wiped gate when a way of unlocking is chosen', async () => {
    await devicePinService.markDeviceGateWiped();
    await devicePinService.setSecurityMethod('pin');
    expect(await devicePinService.wasDeviceGateWiped()).toBe(false);
    // Text outside SECURITY_METHODS reads as no choice at all.
    await secureStorage.set('device_security_method', 'nothing');
    expect(await devicePinService.getSecurityMethod()).toBeNull();
  });
});

const enrol = () =>
  biometricService.storeCredentials('Jane@practice.example', '', null, 'whole key', ACCOUNT);

describe('the biometric credential', () => {
  it('comes back through a finger, and not without one', async () => {
    await enrol();
    // The address returns as it was typed; only the owner marker beside the credential is
    // normalized.
    const credential = { email: 'Jane@practice.example', refreshToken: '', pin: null, wholeKey: 'whole key' };
    expect(await biometricService.authenticate()).toEqual(credential);
    host.touchId.answer = { ok: false, code: 'canceled', message: '' };
    expect(await biometricService.authenticate()).toBeNull();
    host.touchId.answer = { ok: false, code: 'unavailable', message: '' };
    await expect(biometricService.authenticate()).rejects.toThrow('BIOMETRIC_NOT_PERMITTED');
  });

  it('of an older version is read as what it was', async () => {
    vi.spyOn(keychain, 'getKeychainEntry');
    const options = { service: 'com.brevanvima.biometric', accessControl: 'BiometryAny' } as const;
    // Written past storeCredentials as bare text, which JSON.parse rejects, so the whole password
    // is taken as the refresh token.
    await keychain.setKeychainEntry('jane', 'a refresh token', options);
    const read = { refreshToken: 'a refresh token', pin: null, wholeKey: null };
    expect(await biometricService.authenticate()).toMatchObject(read);
  });

  it('is not stored for an account that is gone or no longer open', async () => {
    // ACCOUNT is still open here, so the refusal comes before the keychain entry is reset.
    await expect(biometricService.storeCredentials('sam', '', null, 'key', 'production~sam')).rejects.toThrow(
      'The active account changed before the biometric credential was stored.',
    );
    setActiveAccount('production', 'production~gone');
    await markAccountRemoved('production~gone');
    // Removal is checked before the open account, which decides the message.
    await expect(
      biometricService.storeCredentials('gone', '', null, 'key', 'production~gone'),
    ).rejects.toThrow('This account was removed from the device.');
    expect(await biometricService.authenticate()).toBeNull();
  });

  it('goes with the choice to use it, but an explicit "no" stays', async () => {
    // The pair with one member leaves expected undefined, meaning that the choice was removed.
    for (const [choice, expected] of [['true'], ['false', 'false']] as const) {
      await preferencesStorage.setStringAsync('biometric_enabled', choice);
      await clearBiometricCredential();
      expect(preferencesStorage.getString('biometric_enabled')).toBe(expected);
    }
  });
});

describe('a clear that a sign-out owes', () => {
  // Reads the page's storage directly, under the prefixed key; no record gives null.
  const owed = () => JSON.parse(page.localStorage.getItem('@brevanvima:biometric_clear_owed') ?? 'null');
  // Really authenticates, so it tells the truth only while the simulated finger is accepted.
  const hasCredential = async () => (await biometricService.authenticate()) !== null;
  // Accounts that aren't listed count as having no data.
  const presenceOf = (found: Record<string, presence.DatabasePresence>) =>
    vi
      .spyOn(presence, 'probeAccountDatabasePresence')
      .mockImplementation(async (key) => found[key] ?? 'none');

  // Runs after the outer beforeEach, which has opened ACCOUNT by then.
  beforeEach(enrol);

  it('waits for the last account with data on the device', async () => {
    await markBiometricClearOwed(['a']);
    // The enrolment is unchanged, so the keys merge: a, then b and a, give a and b without a
    // duplicate.
    await markBiometricClearOwed(['b', 'a']);
    // One unknown answer ends the attempt before anything is narrowed or cleared.
    presenceOf({ a: 'parked', b: 'unknown' });
    await finishOwedBiometricClear();
    expect(owed()).toMatchObject({ keys: ['a', 'b'] });

    // Now b has no data, so the record shrinks from two keys to one and the credential waits for
    // a.
    presenceOf({ a: 'parked' });
    await finishOwedBiometricClear();
    expect(owed()).toMatchObject({ keys: ['a'] });
    expect(await credentialOpensKeptFile()).toBe(true);
    expect(await hasCredential()).toBe(true);

    presenceOf({});
    await finishOwedBiometricClear();
    expect(owed()).toBeNull();
    expect(await hasCredential()).toBe(false);
  });

  it('never takes a credential that was enrolled later', async () => {
    await markBiometricClearOwed(['a']);
    // Enrolling again writes a new enrolment id, so the record no longer matches: it is dropped
    // and the credential left alone.
    await enrol();
    presenceOf({});
    await finishOwedBiometricClear();
    expect(owed()).toBeNull();
    expect(await hasCredential()).toBe(true);
  });

  it('is done at once when nothing was kept', async () => {
    await markBiometricClearOwed(['a', 'b']);
    // Settles a but keeps b, and a kept key also holds back the closing attempt to finish.
    await settleBiometricClearOwed(['a', 'b'], ['b']);
    expect(owed()).toMatchObject({ keys: ['b'] });
    // No key is left owing, so the credential is cleared without asking which databases are
    // present.
    await settleBiometricClearOwed(['b'], []);
    expect(await hasCredential()).toBe(false);
  });

  it('stops the sign-out when it can’t be recorded, but only with a credential', async () => {
    page.localStorage.failWith(new Error('disk full'));
    await expect(markBiometricClearOwed(['a'])).rejects.toThrow('so nothing has been deleted');
    // Storage has to work again here, since clearing removes the enrolment markers from it.
    page.localStorage.failWith(null);
    await clearBiometricCredential();
    page.localStorage.failWith(new Error('disk full'));
    // With no marker left the failed write is only logged; a rejection would fail the test.
    await markBiometricClearOwed(['a']);
  });
});
