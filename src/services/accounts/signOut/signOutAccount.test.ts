/*
 * Checks that signing out one of two people on a device takes the PIN away too. After a restart
 * nobody is asked for it, and the person who signs in next has to set up security and finds only
 * their own account.
 */
import { expect, it } from 'vitest';
import { installAccountDevice } from '../../../../tests/support/accountDevice';
import { openAuthWindow } from '../../../../tests/support/authWindow';

const CLINICIAN = 'clinician@practice.example';

const { signIn, window, reopen } = await installAccountDevice(openAuthWindow, 'traveler@practice.example');

const state = () => window.auth.getState();

it('leaves the others on the device no PIN of the person who has signed out', async () => {
  await window.signInFirst('pin', '2468');
  signIn.as = CLINICIAN;
  await state().discoverMoreEnvs();
  const [account] = window.envPicker.getState().discoveredEnvs;
  if (!account) throw new Error('The device lists nobody');
  expect(await state().signOutAccount(account)).toBe(true);

  // Only what was stored survives this, so a PIN left behind would show here.
  await reopen();
  await state().initialize();
  expect(state()).toMatchObject({ isAuthenticated: false, needsPinEntry: false });
  expect(await state().loginWithAuth0({ freshLogin: true })).toBe(true);
  expect(state().needsSecuritySetup).toBe(true);
  expect(window.pickerOwners()).toEqual([CLINICIAN]);
});
