import '../../../tests/support/installedBrowserGlobals';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { installHostBridges } from '../../../tests/support/hostBridges';
import { page } from '../../../tests/support/installedBrowserGlobals';
import { serveTests } from '../../../tests/support/serveTests';
import { installSignInPage, startIdentityServer } from '../../../tests/support/window/signInPage';
import { setE2eDisableSync } from '../../config/e2eMode';
import { accountKeyFor } from '../../config/environmentKeys';
import {
  getAccountKey,
  registerDiscoveredEnvironment,
  setActiveAccount,
} from '../../ground/environment/environments';
import { preferencesStorage } from '../../ground/storage/preferencesStorage';
import { secureStorage } from '../../ground/storage/secureStorage';
import { pinService } from '../accounts/signIn/pinService';
import * as reachability from '../http/probeReachable';
import { authService } from './authService';
import { envDiscoveryService } from './discovery/envDiscoveryService';
import { databaseKeyService } from './keys/databaseKeyService';
import { fetchServerDatabaseKey } from './keys/fetchServerDatabaseKey';
import { auth0Service } from './provider/auth0Service';
import { biometricService } from './unlock/biometricService';
import { devicePinService } from './unlock/devicePinService';

const CLINICIAN = 'clinician@practice.example';
const DEVICE_PIN = '80514263';

/**
 * Shared by all tests: `as` decides which person the next login signs in.
 */
const signIn = installSignInPage();
installHostBridges({ database: false });
/**
 * One server serves the whole file, so rules and recorded requests would carry over if the setup
 * didn't reset them.
 */
const server = await serveTests(startIdentityServer);
let ostrelUrl = '';
let serverKey = '';

/** Everything that a first sign-in with a PIN and biometrics stores. */
beforeEach(async () => {
  server.control.reset();
  page.reset();
  preferencesStorage.clearAll();
  // The key held in memory belongs to a module, which outlives the stores emptied above.
  databaseKeyService.clearMemory();
  vi.spyOn(reachability, 'probeReachable').mockResolvedValue(true);
  signIn.as = CLINICIAN;

  // The order matters from here on: discovery needs the access token, and the account key needs
  // the discovered environment.
  const { accessToken } = await auth0Service.login();
  const [environment] = await envDiscoveryService.discover(accessToken);
  if (!environment) throw new Error('The person has no environment');
  ({ ostrelUrl } = environment);
  setActiveAccount(registerDiscoveredEnvironment(environment), accountKeyFor(environment, CLINICIAN));
  // Writes `auth_token`, which several tests read back or compare with later.
  await authService.refreshToken();
  const answer = await fetchServerDatabaseKey(ostrelUrl, accessToken);
  serverKey = answer.databaseKey;
  await secureStorage.set('user_id', answer.userId);
  await secureStorage.set('user_email', CLINICIAN);
  await databaseKeyService.storeWhole(serverKey);
  await devicePinService.setDevicePin(DEVICE_PIN);
  // Has to follow `storeWhole`: the credential takes whatever key is open at this moment.
  await authService.enableBiometric(CLINICIAN);
});

it('leaves no token, PIN or key in clear on the device', async () => {
  const token = (await secureStorage.get('auth_token')) ?? '';
  // The last token request is the refresh made in the setup; its recorded answer is where the
  // refresh token can be read.
  const answer = server.control.requests(0, '/oauth/token').at(-1)?.answer ?? '{}';
  const { refresh_token: refreshToken = '' } = JSON.parse(answer);
  const secrets = [token, refreshToken, serverKey, DEVICE_PIN];
  // A value that wasn't found falls back to an empty string and fails here. The PIN, with exactly
  // 8 digits, just meets the bound.
  expect(secrets.every((secret) => secret.length >= 8)).toBe(true);

  const stored = await everythingStored();
  // Shows that the dump really holds encrypted entries, so the absences checked next don't come
  // from an empty dump.
  expect(stored).toContain('enc:v1:');
  // Compares the last 24 characters of a long secret; a shorter one, such as the 8-digit PIN, is
  // compared whole.
  for (const secret of secrets) expect(stored).not.toContain(secret.slice(-24));
});

describe('signing in with biometrics', () => {
  it('ends with the person, the key and a fresh bearer, and enrols nothing again', async () => {
    const store = vi.spyOn(biometricService, 'storeCredentials');
    // With the old token gone, the one found after the login must have been written by it.
    await secureStorage.remove('auth_token');
    expect(await authService.loginWithBiometric()).toMatchObject({
      userEmail: CLINICIAN,
      userId: expect.any(String),
      databaseKey: serverKey,
      refreshToken: '',
    });
    expect(await secureStorage.get('auth_token')).toEqual(expect.any(String));
    // The credential already holds the same e-mail address, no PIN and the same key, so the
    // service skips the write.
    expect(store).not.toHaveBeenCalled();

    // Another device changed the key on the server; this one's database still opens with the old one.
    const newKey = await pinService.mintKeyWithoutPin();
    // The caller gets the server's new key, while the store keeps the old one, because the
    // credential's key was restored first.
    expect(await authService.loginWithBiometric()).toMatchObject({ databaseKey: newKey });
    expect(store).not.toHaveBeenCalled();
    expect(await secureStorage.get('database_key')).toBe(serverKey);
    store.mockRestore();
  });

  it('enrols the server’s key when the credential holds none', async () => {
    // The fourth argument is the whole key. Null means nothing can be restored, so the server's
    // key goes to the device and into the rewritten credential.
    await biometricService.storeCredentials(CLINICIAN, 'old', null, null, getAccountKey());
    await authService.loginWithBiometric();
    expect(await biometricService.authenticate()).toMatchObject({ refreshToken: '', wholeKey: serverKey });
  });

  it('gives the device its key back before it looks for the server', async () => {
    await secureStorage.remove('database_key');
    // Overrides the setup's reachable answer. The key is restored before the probe, so it is back
    // although the login rejects.
    vi.spyOn(reachability, 'probeReachable').mockResolvedValue(false);
    await expect(authService.loginWithBiometric()).rejects.toThrow('BIOMETRIC_OFFLINE_FAST');
    expect(await secureStorage.get('database_key')).toBe(serverKey);
  });

  it('says that a refused session needs a sign-in', async () => {
    // The prompt and the probe still succeed; only the token refresh is refused.
    server.control.setTokens({ refuseRefresh: 'invalid_grant' });
    await expect(authService.loginWithBiometric()).rejects.toThrow('BIOMETRIC_NO_SESSION');
  });

  it('refuses the session of another person', async () => {
    const before = await secureStorage.get('auth_token');
    // Signs another person in at the provider while the clinician's account stays the open one.
    signIn.as = 'supervisor@practice.example';
    await auth0Service.login();
    await expect(authService.loginWithBiometric()).rejects.toMatchObject({
      name: 'SlotIdentityMismatchError',
      accountKey: getAccountKey(),
      targetIdentity: CLINICIAN,
    });
    // The slot check comes before the token is stored, so the refused login leaves the earlier
    // token in place.
    expect(await secureStorage.get('auth_token')).toBe(before);
  });
});

describe('the server’s database key', () => {
  // The first row covers capitalised field names, the second a missing key, which becomes an empty
  // string instead of an error.
  it.each([
    [
      { UserId: 'u', DatabaseKey: 'k' },
      { userId: 'u', databaseKey: 'k' },
    ],
    [{ userId: 'u' }, { userId: 'u', databaseKey: '' }],
  ])('is read from %j', async (body, expected) => {
    server.control.addRule({ match: { path: '/api/user/databaseKey' }, do: { status: 200, body } });
    expect(await fetchServerDatabaseKey(ostrelUrl, 'token')).toEqual(expected);
  });

  // Callers can tell the cases apart by name: a 404 means no key is provisioned, a 200 without a
  // user id is a plain error, and a 500 stays the HTTP client's own error.
  it.each([
    [404, {}, 'DatabaseKeyNotProvisionedError'],
    [200, {}, 'Error'],
    [500, {}, 'AxiosError'],
  ])('is missing after a %i', async (status, body, name) => {
    server.control.addRule({ match: { path: '/api/user/databaseKey' }, do: { status, body } });
    await expect(fetchServerDatabaseKey(ostrelUrl, 'token')).rejects.toMatchObject({ name });
  });

  it('is never a copy that somebody on the way has kept', async () => {
    await fetchServerDatabaseKey(ostrelUrl, (await secureStorage.get('auth_token')) ?? '');
    // The setup has fetched the key too, so the last recorded request is the one made here.
    const request = server.control.requests(0, '/api/user/databaseKey').at(-1);
    expect(request?.headers).toMatchObject({ 'cache-control': 'no-cache' });
  });
});

it('signs out of the device, but keeps the finger when asked to', async () => {
  await authService.logout({ keepBiometric: true });
  expect(await auth0Service.getSessionCredentials()).toBeNull();
  expect(await secureStorage.get('auth_token')).toBeNull();
  // Signing out doesn't touch the preference, so it still reads true; the credential itself is
  // checked separately.
  expect(await authService.isBiometricEnabled()).toBe(true);
  expect(await biometricService.authenticate()).not.toBeNull();
  await authService.logout();
  expect(await biometricService.authenticate()).toBeNull();
  await expect(authService.refreshToken()).rejects.toThrow('No refresh token available');
});

it('changes a password without a session', async () => {
  await authService.changePassword({ newPassword: 'new one', token: 'reset' });
  // The setup leaves a valid session behind, so a missing header shows that the request doesn't
  // pick the bearer up by itself.
  const request = server.control.requests(0, '/record/north/api/account/resetPassword')[0];
  expect(request?.headers).not.toHaveProperty('authorization');
  expect(JSON.parse(request?.body ?? '')).toEqual({ newPassword: 'new one', token: 'reset' });
});

it('asks no identity provider in the offline test mode', async () => {
  setE2eDisableSync(true);
  // Drops the setup's own traffic; otherwise the empty list expected below could never match.
  server.control.clearRequests();
  try {
    expect(await authService.refreshToken()).toMatchObject({ accessToken: 'g4d-qebvfba-lrefqq-lipfp' });
    expect(server.control.requests()).toEqual([]);
  } finally {
    // The mode is switched off even when an expectation fails, so that it doesn't reach the next
    // test.
    setE2eDisableSync(false);
  }
});

/** Local storage, and every database of the page. */
async function everythingStored(): Promise<string> {
  const { localStorage } = page;
  const texts = Array.from({ length: localStorage.length }, (_, index) => {
    const key = localStorage.key(index) ?? '';
    return `${key}=${localStorage.getItem(key)}`;
  });
  // A database's name is optional in the browser's type, hence the default.
  for (const { name = '' } of await indexedDB.databases()) {
    const database = await settled(indexedDB.open(name));
    for (const store of database.objectStoreNames) {
      // Reads each store in a transaction of its own, since a transaction ends once it has no
      // request left while the code awaits something else.
      const values = await settled(database.transaction(store).objectStore(store).getAll());
      texts.push(JSON.stringify(values));
    }
  }
  return texts.join('\n');
}

/**
 * The handlers are attached in the same turn in which the request was made, before its events can
 * fire.
 */
function settled<T>(request: IDBRequest<T>): Promise<T> {
  return new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error);
  });
}
