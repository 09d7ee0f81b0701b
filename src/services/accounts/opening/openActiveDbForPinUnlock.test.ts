import { afterAll, afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest';
import type { PracticeServer } from '../../../../practice-server/startPracticeServer';
import {
  type AccountWindow,
  databaseFiles,
  openAccountWindow,
} from '../../../../tests/support/accountWindow';
import { type InstalledHost, installHostBridges } from '../../../../tests/support/hostBridges';
import { page } from '../../../../tests/support/installedBrowserGlobals';
import { installSignInPage, startIdentityServer } from '../../../../tests/support/signInPage';

const CLINICIAN = 'clinician@practice.example';
const SUPERVISOR = 'supervisor@practice.example';
const KEY_PATH = '/api/user/databaseKey';
const WRONG_KEY = btoa('x'.repeat(36));

const signIn = installSignInPage();
let server: PracticeServer;
let host: InstalledHost;
let window: AccountWindow;
let accountSlot: string;

beforeAll(async () => {
  server = await startIdentityServer();
});
afterAll(() => server.stop());
/** A built and closed database, whose key the device no longer opens with. */
beforeEach(async () => {
  page.reset();
  server.control.reset();
  host = installHostBridges();
  window = await openAccountWindow();
  signIn.as = CLINICIAN;
  const [own] = await window.addAccountsOf(CLINICIAN);
  await window.open(own);
  accountSlot = `database_key_${own}`;
  await window.close();
  const { databaseKeyService } = await import('../../auth/databaseKeyService');
  databaseKeyService.clearMemory();
  await window.secureStorage.set('database_key', WRONG_KEY);
  server.control.clearRequests();
});
afterEach(async () => {
  vi.restoreAllMocks();
  server.control.removeRule();
  await window.close();
  host.uninstall();
});

const unlock = async () =>
  (await import('./openActiveDbForPinUnlock')).openActiveDbForPinUnlock('loginWithPin');
const loseAccountKey = () => window.secureStorage.set(accountSlot, WRONG_KEY);

it("opens with the account's own key, and asks nobody", async () => {
  expect(await unlock()).toBe('opened');
  expect(await window.count('contact')).toBeGreaterThan(0);
  expect(server.control.requests(0, KEY_PATH)).toEqual([]);
});

it("opens with the server's key when the device has lost it", async () => {
  await loseAccountKey();
  expect(await unlock()).toBe('opened');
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
    signIn.as = SUPERVISOR;
    await window.auth0Service.login();
  }
  expect(await unlock()).toBe(outcome);
  expect(databaseFiles(host)).toEqual(files);
  expect(await window.secureStorage.get(accountSlot)).toBe(WRONG_KEY);
  expect(server.control.requests(0, KEY_PATH)).toEqual([]);
});
