/*
 * Plays two people on one device: the first opens an account with a PIN, the second signs in and
 * chooses a lock but opens nothing, and the app restarts offline. The second person's lock, a PIN
 * in one run and biometry in the other, must then not lead into the first person's account.
 */
import { expect, it, vi } from 'vitest';
import { installAccountDevice } from '../../../tests/support/accountDevice';
import { openAuthWindow } from '../../../tests/support/authWindow';

const { signIn, server, window, reopen } = await installAccountDevice(
  openAuthWindow,
  'clinician@practice.example',
);
const state = () => window.auth.getState();

it.each([
  ['pin', () => state().loginWithPin('8642')],
  ['biometric', () => state().loginWithBiometric()],
] as const)(
  'never opens the account of the person before by the lock that somebody else chose (%s)',
  async (method, unlock) => {
    await window.signInFirst('pin', '2468');
    state().lock();
    state().forgotPin();
    signIn.as = 'newcomer@practice.example';
    window.answers.push('Continue');
    expect(await state().loginWithAuth0()).toBe(true);
    await state().setupSecurityChoice(method, '8642');

    // The app ends before they open an account of their own, and starts where nobody asks the server.
    server.control.scenario('offline');
    vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false);
    await reopen();
    await state().initialize();
    await unlock();
    // Both are checked because a ready database would hold the first person's data open even while
    // the store says nobody is signed in.
    expect([state().isAuthenticated, window.databaseService.isReady()]).toEqual([false, false]);
  },
);
