/*
 * Starts the app again from storage that an earlier run left half changed, and checks which
 * account opens and which key lies in which slot. Each test begins with a PIN sign-in, alters the
 * stored entries, calls reopen and then initialize, and reads the store and the secure storage
 * afterwards. The first two share endInSwitch, which leaves the second account active while the
 * unscoped entries still belong to the first. The last damages the stored environment instead.
 */
import { beforeEach, expect, it } from 'vitest';
import { installAccountDevice } from '../../../../tests/support/accountDevice';
import { openAuthWindow } from '../../../../tests/support/authWindow';

const TRAVELER = 'traveler@practice.example';
const PIN = '2468';

const { window, reopen } = await installAccountDevice(openAuthWindow, TRAVELER);
beforeEach(() => window.signInFirst('pin', PIN));

const state = () => window.auth.getState();
/**
 * Without an account this reads the unscoped entry "database_key"; with account "a" it reads
 * "database_key_a".
 */
const storedKey = (account = '') => window.secureStorage.get(`database_key${account && `_${account}`}`);

/** Switches to the person's second account; the app ends when that account is active and nothing else is its own yet. */
async function endInSwitch(): Promise<{ first: string; second: string }> {
  const { getAccountKey } = await import('../../../ground/environment/environments');
  const first = getAccountKey();
  // Kept from before the switch, because it is put back into the unscoped entry below.
  const firstKey = (await storedKey(first)) ?? '';
  const { loadStoredAccounts } = await import('../../../services/accounts/signIn/storedAccounts');
  const { accountKeyOfEntry } = await import('../../../services/accounts/records/accountLists');
  const second = (await loadStoredAccounts()).map(accountKeyOfEntry).find((key) => key !== first) ?? '';
  const firstEnvironment = (await window.preferencesStorage.earlyGetString('discovered_env')) ?? '';
  await state().switchDiscoveredEnv(second);
  // The switch has to come to rest first, or work still running could overwrite the entries that
  // are set back next.
  await window.settle();
  await window.preferencesStorage.setStringAsync('discovered_env', firstEnvironment);
  await window.secureStorage.set('database_key', firstKey);
  return { first, second };
}

it('opens the account that a switch had chosen when the app ended, with its own key', async () => {
  const { second } = await endInSwitch();
  await reopen();
  await state().initialize();
  await state().unlockWithPin(PIN);
  expect(state()).toMatchObject({ isAuthenticated: true, isLocked: false, needsInitialSync: false });
  // Rows in the contact table show that the database really opened, which the store's flags alone
  // would not.
  expect(await window.count('contact')).toBeGreaterThan(0);
  // The unscoped entry began with the first account's key, so equality here means that the start
  // or the unlock has replaced it.
  expect(await storedKey()).toBe(await storedKey(second));
  const { getConfig } = await import('../../../ground/environment/environments');
  expect(getConfig().apiBaseUrl).toContain('/record/south');
});

it("never files one account's key under another that has none yet", async () => {
  const { first, second } = await endInSwitch();
  // Now the only key in reach of the second account is the first one's, in the unscoped entry.
  // Were normaliseKeyLayout to take it as a candidate, it would write it into the empty slot.
  await window.secureStorage.remove(`database_key_${second}`);
  await window.auth0Service.clearCredentials();
  await reopen();
  await state().initialize();
  expect(await storedKey()).toBe(await storedKey(first));
  expect(await storedKey(second)).toBeNull();
});

it.each([
  ['cut off', (stored: string) => stored.slice(0, 40)],
  ['without the address of a server', (stored: string) => stored.replaceAll('https://', '/')],
])('opens the account although its environment was stored %s', async (_how, damage) => {
  const { getAccountKey } = await import('../../../ground/environment/environments');
  const account = getAccountKey();
  const stored = (await window.preferencesStorage.earlyGetString('discovered_env')) ?? '';
  await window.preferencesStorage.setStringAsync('discovered_env', damage(stored));
  await reopen();
  await state().initialize();
  await state().unlockWithPin(PIN);
  expect(state()).toMatchObject({ isAuthenticated: true, isLocked: false, error: null });
  const { getAccountKey: openKey, getConfig } = await import('../../../ground/environment/environments');
  // Both the account key and the server address must be those from before the damage, so falling
  // back to some other account would fail here.
  expect([openKey(), getConfig().apiBaseUrl]).toEqual([account, expect.stringContaining('/record/north')]);
});
