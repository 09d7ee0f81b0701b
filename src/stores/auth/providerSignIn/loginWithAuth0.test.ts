import { expect, it } from 'vitest';
import { installAccountDevice } from '../../../../tests/support/accountDevice';
import { openAuthWindow } from '../../../../tests/support/authWindow';
import { holderOfToken } from '../../../../tests/support/holderOfToken';

const OWNER = 'supervisor@practice.example';
const LEAVER = 'clinician@practice.example';

const { signIn, server, window, reopen } = await installAccountDevice(openAuthWindow, OWNER);

const state = () => window.auth.getState();

it('goes on sending a person’s changes after a colleague has signed in who left the practice', async () => {
  await window.signInFirst('pin', '2468');
  signIn.as = LEAVER;
  await state().discoverMoreEnvs();
  state().lock('background-timeout');
  state().signInWithPasswordFromLock();
  const discovery = { path: '/api/v1/auth/discoverable-envs' };
  const rule = server.control.addRule({ match: discovery, do: { status: 200, body: [] } });
  expect(await state().loginWithAuth0()).toBe(false);
  server.control.removeRule(rule);

  await reopen();
  await state().initialize();
  await state().unlockWithPin('2468');
  expect(state()).toMatchObject({ isAuthenticated: true, isLocked: false, userEmail: OWNER });
  expect(holderOfToken(await window.secureStorage.get('auth_token'))).toBe(OWNER);
  await window.databaseService.enqueueChange('msemr_goal', crypto.randomUUID(), 'delete');
  await window.syncService.sync();
  expect(await window.count('__pending_changes')).toBe(0);
});

it('lets somebody in whom only the access token names', async () => {
  server.control.setTokens({ namesInAccessToken: true });
  await window.signInFirst('pin', '2468');
  expect(state()).toMatchObject({ isAuthenticated: true, userEmail: OWNER });
});
