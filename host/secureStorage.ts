// Host side of the page's keystore bridge: encrypts and decrypts short texts with the operating system's
// keystore and keeps nothing. A keystore that is out of reach is never reported as a lost value, since
// the page would then drop a secret that the next attempt could have read.

import { CALLS } from './channels';
import type { SecureDecryptResult } from './contract';
import type { IpcMain, SafeStorage } from './framework/types';

export function installSecureStorageBridge(options: {
  ipcMain: Pick<IpcMain, 'handle'>;
  safeStorage: SafeStorage;
}): void {
  const { ipcMain, safeStorage } = options;
  ipcMain.handle(CALLS.secureIsAvailable, () => isEncryptionAvailable(safeStorage));
  ipcMain.handle(CALLS.secureEncrypt, (_event, plaintext: unknown) => encryptToB64(safeStorage, plaintext));
  ipcMain.handle(CALLS.secureDecrypt, (_event, b64: unknown) => decryptToResult(safeStorage, b64));
}

export async function isEncryptionAvailable(safeStorage: SafeStorage): Promise<boolean> {
  try {
    return (await safeStorage.isEncryptionAvailable()) === true;
  } catch {
    return false;
  }
}

/** Null means that the value was not protected. */
export async function encryptToB64(safeStorage: SafeStorage, plaintext: unknown): Promise<string | null> {
  if (!(await isEncryptionAvailable(safeStorage))) return null;
  try {
    return (await safeStorage.encryptString(String(plaintext))).toString('base64');
  } catch {
    return null;
  }
}

export async function decryptToResult(safeStorage: SafeStorage, b64: unknown): Promise<SecureDecryptResult> {
  if (!b64) return { ok: false, reason: 'undecryptable' };
  // Asked first: only a keystore that can be read may condemn a value.
  if (!(await isEncryptionAvailable(safeStorage))) return { ok: false, reason: 'unavailable' };
  try {
    return { ok: true, value: await safeStorage.decryptString(Buffer.from(String(b64), 'base64')) };
  } catch {
    return { ok: false, reason: 'undecryptable' };
  }
}
