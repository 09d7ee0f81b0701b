/*
 * Exercises the PIN unlock's ladder of keys against a real built database whose current key has
 * been replaced by a wrong one. Before each test the account is opened once and closed, the key
 * memory is cleared and the request log emptied. The tests then take away further keys one at a
 * time: first the account's slot still helps, then only the server does, and last the server is
 * out of reach or another person holds the credentials. Outcomes, files, slots and key requests
 * together show how far the ladder went.
 */
import { afterEach, beforeEach, expect, it } from 'vitest';
import { installAccountDevice } from '../../../../tests/support/accountDevice';
import { databaseFiles, openAccountWindow } from '../../../../tests/support/accountWindow';

const CLINICIAN = 'clinician@practice.example';
const SUPERVISOR = 'supervisor@practice.example';
const KEY_PATH = '/api/user/databaseKey';
/**
 * Well-formed base64, 36 bytes giving 48 characters without padding, but not the key with which
 * the database was built.
 */
const WRONG_KEY = btoa('x'.repeat(36));

const { signIn, server, host, window } = await installAccountDevice(openAccountWindow, CLINICIAN);
let accountSlot: string;

/** A built and closed database, whose key the device no longer opens with. */
beforeEach(async () => {
  const [own] = await window.addAccountsOf(CLINICIAN);
  await window.open(own);
  accountSlot = `database_key_${own}`;
  await window.close();
  const { databaseKeyService } = await import('../../auth/keys/databaseKeyService');
  // Without this the service could go on using the right key from memory, and the wrong one stored
  // below would never be tried.
  databaseKeyService.clearMemory();
  await window.secureStorage.set('database_key', WRONG_KEY);
  server.control.clearRequests();
});
afterEach(() => server.control.removeRule());

const unlock = async () =>
  (await import('./openActiveDbForPinUnlock')).openActiveDbForPinUnlock('loginWithPin');
/**
 * Spoils the account's own slot as well, so that no stored key helps and only the server's can.
 */
const loseAccountKey = () => window.secureStorage.set(accountSlot, WRONG_KEY);

it("opens with the account's own key, and asks nobody", async () => {
  expect(await unlock()).toBe('opened');
  expect(await window.count('contact')).toBeGreaterThan(0);
  expect(server.control.requests(0, KEY_PATH)).toEqual([]);
});

it("opens with the server's key when the device has lost it", async () => {
  await loseAccountKey();
  expect(await unlock()).toBe('opened');
  // The server's key has replaced the wrong one in the account's slot, so it does not serve this
  // one unlock alone.
  expect(await window.secureStorage.get(accountSlot)).not.toBe(WRONG_KEY);
});

it.each([
  ['offline', 'blocked'],
  ['while another person holds the credential slot', 'blocked-identity'],
])('leaves everything as it is %s', async (obstacle, outcome) => {
  await loseAccountKey();
  const files = databaseFiles(host);
  if (obstacle === 'offline') server.control.scenario('offline');
  else {
    // The clinician's account stays the open one while the sign-in puts the supervisor's
    // credentials into the slot.
    signIn.as = SUPERVISOR;
    await window.auth0Service.login();
  }
  expect(await unlock()).toBe(outcome);
  expect(databaseFiles(host)).toEqual(files);
  expect(await window.secureStorage.get(accountSlot)).toBe(WRONG_KEY);
  // In both cases the ladder stops before it asks for a key: offline at the reachability probe,
  // otherwise at the identity check.
  expect(server.control.requests(0, KEY_PATH)).toEqual([]);
});
