/*
 * Runs sign-outs on a simulated device that two people share, and checks what the next start finds
 * there. The device is installed once and used by all the tests, which drive it through the auth
 * state. The first two sign one person out, reopen the app and initialize it again, since a
 * leftover PIN would show only at that start. The last one checks that submitted notes are cleared
 * while the database is still open.
 */
import { expect, it, vi } from 'vitest';
import { installAccountDevice } from '../../../../tests/support/accountDevice';
import { openAuthWindow } from '../../../../tests/support/authWindow';
import { noSessionState } from '../../../../tests/support/noSessionState';
import { accountKeyOfEntry } from '../records/accountLists';

const CLINICIAN = 'clinician@practice.example';

const { signIn, server, window, reopen } = await installAccountDevice(
  openAuthWindow,
  'traveler@practice.example',
);

const state = () => window.auth.getState();

it('leaves the others on the device no PIN of the person who has signed out', async () => {
  await window.signInFirst('pin', '2468');
  // The next sign-in is the clinician's, so the device then lists accounts of two people.
  signIn.as = CLINICIAN;
  await state().discoverMoreEnvs();
  const [account] = window.envPicker.getState().discoveredEnvs;
  if (!account) throw new Error('The device lists nobody');
  expect(await state().signOutAccount(account)).toBe(true);

  await reopen();
  await state().initialize();
  expect(state()).toMatchObject({ isAuthenticated: false, needsPinEntry: false });
  expect(await state().loginWithAuth0()).toBe(true);
  // The clinician has to set up security anew: the PIN 2468 went with the person who chose it.
  expect(state().needsSecuritySetup).toBe(true);
  expect(window.pickerOwners()).toEqual([CLINICIAN]);
});

it('leaves the others on the device no PIN of whoever signs out on the lock', async () => {
  await window.signInFirst('pin', '2468');
  signIn.as = CLINICIAN;
  await state().discoverMoreEnvs();
  const own = window.envPicker.getState().discoveredEnvs.find(({ authEmail }) => authEmail === CLINICIAN);
  if (!own) throw new Error('The device does not list the clinician');
  // Work that the server doesn't take stays on the device, announced.
  server.control.addRule({
    match: { path: '/record/north/tables/*', method: 'DELETE' },
    do: { status: 503 },
  });
  await window.databaseService.enqueueChange('msemr_goal', crypto.randomUUID(), 'delete');
  await state().switchDiscoveredEnv(accountKeyOfEntry(own));
  state().lock();
  // Queued before `logout`, which asks its question while it runs.
  window.answers.push('Sign Out Anyway');
  expect(await state().logout()).toBe(true);

  await reopen();
  await state().initialize();
  expect(state()).toMatchObject({ isAuthenticated: false, needsPinEntry: false });
});

it.each(['Settings', 'the lock'])(
  'forgets submitted notes at a sign-out from %s, while they can be told',
  async (place) => {
    const wasOpen: boolean[] = [];
    const clear = vi.spyOn(noSessionState.sessionNotePersister, 'clearSubmittedDrafts');
    // Notes whether the database is open at the moment of the call.
    clear.mockImplementation(async () => wasOpen.push(window.databaseService.isReady()));
    await window.signInFirst('pin', '2468');
    const { loadStoredAccounts } = await import('../signIn/storedAccounts');
    const [account] = await loadStoredAccounts();
    if (place === 'the lock') await state().logout();
    else if (account) await state().signOutAccount(account);
    // One entry means one call; a call after the close would give [false].
    expect(wasOpen).toEqual([true]);
  },
);
