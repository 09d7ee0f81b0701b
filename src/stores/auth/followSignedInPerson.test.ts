/*
 * Signs people in and out on a simulated device with several accounts and checks that the
 * appearance follows. One test switches between two organizations, of which one has the dark-mode
 * flag; the other signs two people out in turn and watches the chosen appearance. Both read the
 * store anew after each step, since a state object taken earlier would not show later changes.
 */
import { expect, it, vi } from 'vitest';
import { installAccountDevice } from '../../../tests/support/accountDevice';
import { openAuthWindow } from '../../../tests/support/authWindow';

const { signIn, server, window } = await installAccountDevice(openAuthWindow, 'traveler@practice.example');

const state = () => window.auth.getState();

it('draws each account of a person in the dark only where its organization has dark mode', async () => {
  // Only "north" gets the flag, so the switch to the other account has to turn dark mode off
  // again, not merely leave it alone.
  server.control.setFlags('north', { 'feature:dark-mode': true });
  const { startAppearanceSync } = await import('../AppearanceSync');
  const { useAppearanceStore } = await import('../useAppearanceStore');
  const isDark = () => useAppearanceStore.getState().darkModeEnabled;
  const { loadStoredAccounts } = await import('../../services/accounts/signIn/storedAccounts');
  const { accountKeyOfEntry } = await import('../../services/accounts/records/accountLists');
  startAppearanceSync();
  await window.signInFirst('password');
  await vi.waitFor(() => expect(isDark()).toBe(true));

  // Relies on the order of the stored accounts: the first has to be the one in "north". The empty
  // defaults only satisfy the type checker.
  const [north = '', south = ''] = (await loadStoredAccounts()).map(accountKeyOfEntry);
  await state().switchDiscoveredEnv(south);
  // Checked together with the sign-in, so that a light appearance doesn't pass merely because the
  // switch ended signed out.
  expect([state().isAuthenticated, isDark()]).toEqual([true, false]);
  await state().switchDiscoveredEnv(north);
  expect([state().isAuthenticated, isDark()]).toEqual([true, true]);
});

it('leaves the appearance that somebody chose to nobody once the last person has signed out', async () => {
  const { setAppearance } = await import('../AppearanceSync');
  const { useAppearanceStore } = await import('../useAppearanceStore');
  const signOut = async (person: string) => {
    const { loadStoredAccounts } = await import('../../services/accounts/signIn/storedAccounts');
    const account = (await loadStoredAccounts()).find(({ authEmail }) => authEmail === person);
    if (account) await state().signOutAccount(account);
    return useAppearanceStore.getState().chosen;
  };
  await window.signInFirst('password');
  // From here on the sign-ins are the clinician's, which brings a second person onto the device
  // beside the traveler.
  signIn.as = 'clinician@practice.example';
  await state().discoverMoreEnvs();
  setAppearance('dark');
  // The clinician is still on the device, so the choice has to outlive the traveler's sign-out.
  expect(await signOut('traveler@practice.example')).toBe('dark');
  await state().loginWithAuth0();
  await window.openFirstAccount();
  // Nobody is left now; null means that no choice is held and the next person doesn't inherit
  // "dark".
  expect(await signOut('clinician@practice.example')).toBeNull();
});
