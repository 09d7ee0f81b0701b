import { expect, it, vi } from 'vitest';
import { installAccountDevice } from '../../../../tests/support/accountDevice';
import { openAuthWindow } from '../../../../tests/support/authWindow';

const CLINICIAN = 'clinician@practice.example';
const SUPERVISOR = 'supervisor@practice.example';

const { signIn, server, host, window } = await installAccountDevice(openAuthWindow, CLINICIAN);

const state = () => window.auth.getState();

async function ownAccount() {
  const { loadStoredAccounts } = await import('../signIn/storedAccounts');
  const [account] = await loadStoredAccounts();
  if (!account) throw new Error('The device lists nobody');
  return account;
}

async function handOver(): Promise<void> {
  state().requireReauthentication();
  signIn.as = SUPERVISOR;
  await state().loginWithAuth0();
  signIn.as = CLINICIAN;
}

it.each([
  ['everybody signs out', () => state().logout()],
  ['the person signs out', async () => state().signOutAccount(await ownAccount())],
  ['the account is disconnected', async () => state().disconnectAccount(await ownAccount())],
  ['the device goes to somebody else', handOver],
])('keeps a change that is saved after the last push when %s', async (_case, leave) => {
  await window.signInFirst('password');
  server.control.addRule({
    match: { path: '/record/north/tables/*', method: 'DELETE' },
    do: { status: 503 },
  });
  host.uploads.answer = { ok: false, reason: 'network' };
  const { syncService, databaseService } = window;
  const stop = syncService.reset.bind(syncService);
  vi.spyOn(syncService, 'reset').mockImplementationOnce(() => {
    void databaseService.enqueueChange('msemr_goal', crypto.randomUUID(), 'delete');
    stop();
  });
  window.answers.push('Continue', 'Continue');
  await leave().catch(() => undefined);
  expect(state().isAuthenticated).toBe(false);

  await state().loginWithAuth0();
  if (state().needsSecuritySetup) await state().setupSecurityChoice('password');
  await window.openFirstAccount();
  expect(await window.count('__pending_changes')).toBe(1);
});
