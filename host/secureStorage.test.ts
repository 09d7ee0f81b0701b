/*
 * Calls the bridge's handlers through a fake message channel, over a keystore whose availability
 * each test chooses. The tests separate a value that can never be opened from one that merely
 * cannot be opened now.
 */
import { expect, it } from 'vitest';
import { fakeIpcMain } from '../tests/support/hostFakes';
import { CALLS } from './channels';
import type { SafeStorage } from './framework/types';
import { installSecureStorageBridge } from './secureStorage';

const reversed = (text: string) => [...text].reverse().join('');
const keystore = (isEncryptionAvailable: () => Promise<boolean>): SafeStorage => ({
  isEncryptionAvailable,
  // The prefix marks what this keystore sealed, so decryption can reject foreign bytes as a real
  // one would, and the reversal keeps the sealed text different from the plain one.
  encryptString: async (plaintext) => Buffer.from(`sealed${reversed(plaintext)}`),
  async decryptString(ciphertext) {
    if (!String(ciphertext).startsWith('sealed')) throw new Error('not a ciphertext');
    return reversed(String(ciphertext).slice('sealed'.length));
  },
});
function install(isEncryptionAvailable: () => Promise<boolean>) {
  const ipcMain = fakeIpcMain();
  installSecureStorageBridge({ ipcMain, safeStorage: keystore(isEncryptionAvailable) });
  return ipcMain;
}

it('gives back what it sealed, and condemns only what a readable keystore cannot open', async () => {
  const ipcMain = install(async () => true);
  const sealed = await ipcMain.invoke(CALLS.secureEncrypt, 'refresh token');
  expect(await ipcMain.invoke(CALLS.secureDecrypt, sealed)).toEqual({ ok: true, value: 'refresh token' });
  // The bridge turns any value into text before sealing, so the number 42 comes back as a string.
  expect(await ipcMain.invoke(CALLS.secureDecrypt, await ipcMain.invoke(CALLS.secureEncrypt, 42))).toEqual({
    ok: true,
    value: '42',
  });
  // This is valid Base64, but the decoded bytes lack the prefix, so decryption throws while the
  // keystore is available.
  expect(await ipcMain.invoke(CALLS.secureDecrypt, 'AAAA')).toEqual({ ok: false, reason: 'undecryptable' });
});

// A keystore may answer no or fail to answer; both must count as unavailable.
it.each([
  async () => false,
  async () => {
    throw new Error('keychain locked');
  },
])('never calls a value lost while the keystore is out of reach', async (available) => {
  const ipcMain = install(available);
  expect(await ipcMain.invoke(CALLS.secureIsAvailable)).toBe(false);
  expect(await ipcMain.invoke(CALLS.secureEncrypt, 'x')).toBeNull();
  expect(await ipcMain.invoke(CALLS.secureDecrypt, 'AAAA')).toEqual({ ok: false, reason: 'unavailable' });
  expect(await ipcMain.invoke(CALLS.secureDecrypt, '')).toEqual({ ok: false, reason: 'undecryptable' });
});
