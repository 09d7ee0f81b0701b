/*
 * Checks what biometric sign-in does once the account's key has changed on the server while this
 * device still holds the old one. An existing database must go on opening with its unsynced
 * change, whereas a database whose files are gone must be built again under the server's key. Both
 * tests restart the app and sign in through the prompt against the simulated device.
 */
import fs from 'node:fs';
import path from 'node:path';
import { expect, it } from 'vitest';
import { installAccountDevice } from '../../../tests/support/accountDevice';
import { openAuthWindow } from '../../../tests/support/authWindow';

const { host, window, reopen } = await installAccountDevice(openAuthWindow, 'clinician@practice.example');

/** The app starts again, and the person signs in with a finger instead of unlocking. */
async function signInAfterRestart(): Promise<void> {
  await reopen();
  await window.auth.getState().initialize();
  // As a prompt that was cancelled before leaves it.
  window.auth.setState({ needsPinEntry: true });
  await window.auth.getState().loginWithBiometric();
}

/** As another device of the person does when it is set up anew. */
async function changeKeyOnServer(): Promise<string> {
  const { pinService } = await import('../../services/accounts/signIn/pinService');
  return pinService.mintKeyWithoutPin();
}

it('keeps opening the database after its key changed on the server', async () => {
  await window.signInFirst('biometric');
  await window.queueChange();
  await changeKeyOnServer();
  // The second round shows that the first sign-in, which met the new server key, left behind what
  // the next one needs.
  for (let time = 0; time < 2; time += 1) {
    await signInAfterRestart();
    expect(window.auth.getState()).toMatchObject({
      isAuthenticated: true,
      needsPinEntry: false,
      needsInitialSync: false,
      error: null,
    });
    // The queued change proves that the old database was opened and not replaced by an empty one.
    expect(await window.syncService.getPendingChangeCount()).toBe(1);
  }
});

it('takes over the server’s key for a database that must be built again', async () => {
  await window.signInFirst('biometric');
  const serverKey = await changeKeyOnServer();
  const dbDir = host.workerDb?.dbDir ?? '';
  await window.close();
  // Only the database files go, after the window has closed them.
  for (const file of fs.readdirSync(dbDir)) fs.rmSync(path.join(dbDir, file), { recursive: true });
  await signInAfterRestart();
  expect(window.auth.getState().needsInitialSync).toBe(true);
  const { biometricService } = await import('../../services/auth/unlock/biometricService');
  expect(await biometricService.authenticate()).toMatchObject({ wholeKey: serverKey });
  expect(await window.secureStorage.get('database_key')).toBe(serverKey);
});
