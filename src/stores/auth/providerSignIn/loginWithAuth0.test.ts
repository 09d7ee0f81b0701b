/*
 * Runs whole sign-ins against a simulated device, keystore and server, and judges them by the auth
 * store and by what is left for the next person. Each case first signs in with a PIN; two then
 * reopen the device and initialize again before going on. The identity comes from signIn.as, while
 * rules and host switches make single steps fail.
 */
import { expect, it, vi } from 'vitest';
import { installAccountDevice } from '../../../../tests/support/accountDevice';
import { openAuthWindow } from '../../../../tests/support/authWindow';

const OWNER = 'supervisor@practice.example';
const LEAVER = 'clinician@practice.example';

const { signIn, server, host, window, reopen } = await installAccountDevice(openAuthWindow, OWNER);

/**
 * A function, so that each use reads the store as it is then.
 */
const state = () => window.auth.getState();

it('asks for the sign-in of whoever works here after a colleague has signed in who left the practice', async () => {
  await window.signInFirst('pin', '2468');
  signIn.as = LEAVER;
  await state().discoverMoreEnvs();
  state().lock('background-timeout');
  state().signInWithPasswordFromLock();
  const discovery = { path: '/api/v1/auth/discoverable-envs' };
  // A successful answer with an empty list: the sign-in ends in a refusal, not in a failed
  // request.
  const rule = server.control.addRule({ match: discovery, do: { status: 200, body: [] } });
  expect(await state().loginWithAuth0()).toBe(false);
  server.control.removeRule(rule);

  await reopen();
  await state().initialize();
  await state().loginWithPin('2468');
  expect(state()).toMatchObject({ isAuthenticated: true, userEmail: OWNER });
  const { apiEvents } = await import('../../../services/http/apiEvents');
  const askForSignIn = vi.fn();
  // Listens only after the PIN login, so the call that counts comes from the sync.
  apiEvents.on('reauthRequired', askForSignIn);
  await window.syncService.sync();
  expect(askForSignIn).toHaveBeenCalled();
});

it('lets somebody in whom only the access token names', async () => {
  server.control.setTokens({ namesInAccessToken: true });
  await window.signInFirst('pin', '2468');
  expect(state()).toMatchObject({ isAuthenticated: true, userEmail: OWNER });
});

it('names the keystore while it is locked, and keeps nothing of the sign-in for whoever unlocks it', async () => {
  await window.signInFirst('pin', '2468');
  await reopen();
  await state().initialize();
  signIn.as = LEAVER;
  host.keystore.state = 'locked';
  expect(await state().loginWithAuth0()).toBe(false);
  expect(state().error).toMatch(/^The keystore of this computer is locked or missing/);
  host.keystore.state = 'available';
  expect(await window.auth0Service.getSessionCredentials()).toBeNull();
});
