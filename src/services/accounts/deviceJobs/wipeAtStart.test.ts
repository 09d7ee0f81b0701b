/*
 * Checks that a device whose open account is due for a wipe still leads its user to the account
 * that is left. The test signs in with a PIN, records an owed wipe for the open account, and then
 * restarts the app twice. At each start the PIN is asked for and accepted, but it ends at the list
 * of remaining environments instead of in an account. Finally the remaining account is opened and
 * must show its data.
 */
import { expect, it } from 'vitest';
import { installAccountDevice } from '../../../../tests/support/accountDevice';
import { openAuthWindow } from '../../../../tests/support/authWindow';

const PIN = '2468';

const { window, reopen } = await installAccountDevice(openAuthWindow, 'traveler@practice.example');

const state = () => window.auth.getState();

it('leads with the PIN to the accounts that are left, at the start that wipes the open one and at the next', async () => {
  await window.signInFirst('pin', PIN);
  await window.settle();
  const { getAccountKey } = await import('../../../ground/environment/environments');
  const { recordOwedWipe } = await import('./owedWipes');
  // Written straight into the list of owed wipes, so that the next start finds a wipe it has to
  // finish.
  await recordOwedWipe({ accountKey: getAccountKey(), jobId: 'a-wipe', forced: true });

  // The first pass carries out the wipe and the second finds it done; both must look the same to
  // the user.
  for (let start = 0; start < 2; start += 1) {
    await reopen();
    await state().initialize();
    expect(state()).toMatchObject({ isAuthenticated: false, needsPinEntry: true });
    await state().loginWithPin(PIN);
    expect(state()).toMatchObject({ isAuthenticated: false, needsPinEntry: false, error: null });
    expect(window.envPicker.getState().discoveredEnvs.map(({ env }) => env.name)).toEqual(['South Practice']);
  }
  await window.openFirstAccount();
  expect(state()).toMatchObject({
    isAuthenticated: true,
    userEmail: 'traveler@practice.example',
    error: null,
  });
  expect(await window.count('contact')).toBeGreaterThan(0);
});
