// Seals short texts with a key that only this user's programs can get at. A value that was changed, or
// sealed with another key, doesn't open.

import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import type { SafeStorage } from '../types';
import { isPackaged } from './isPackaged';
import { systemKeystore } from './keystores';
import { SealingKey } from './SealingKey';
import { userDataDir } from './userDataDir';

const VERSION = Buffer.from('v1');
const NONCE_BYTES = 12;
const TAG_BYTES = 16;

/**
 * A sealed value is the version, nonce, tag and encrypted text in this order. GCM adds no padding,
 * so "geheim" with its 6 bytes gives 2 + 12 + 16 + 6 = 36 bytes. Both methods depend on this
 * layout, and stored values do too.
 */
export function createSafeStorage(sealingKey: Pick<SealingKey, 'get'>): SafeStorage {
  return {
    isEncryptionAvailable: () =>
      sealingKey.get().then(
        () => true,
        () => false,
      ),
    async encryptString(plaintext) {
      // Drawn anew for each text: with GCM, a nonce used twice under one key breaks the protection
      // of both texts.
      const nonce = randomBytes(NONCE_BYTES);
      const cipher = createCipheriv('aes-256-gcm', await sealingKey.get(), nonce);
      const sealed = Buffer.concat([cipher.update(plaintext, 'utf8'), cipher.final()]);
      return Buffer.concat([VERSION, nonce, cipher.getAuthTag(), sealed]);
    },
    async decryptString(ciphertext) {
      if (!ciphertext.subarray(0, VERSION.length).equals(VERSION)) throw new Error('Not a sealed value');
      // The nonce ends at 14 and the tag at 30; the rest is encrypted text.
      const [nonceEnd, tagEnd] = [VERSION.length + NONCE_BYTES, VERSION.length + NONCE_BYTES + TAG_BYTES];
      const nonce = ciphertext.subarray(VERSION.length, nonceEnd);
      const decipher = createDecipheriv('aes-256-gcm', await sealingKey.get(), nonce);
      decipher.setAuthTag(ciphertext.subarray(nonceEnd, tagEnd));
      // final throws when the tag doesn't fit, so text that failed the check is not returned.
      return Buffer.concat([decipher.update(ciphertext.subarray(tagEnd)), decipher.final()]).toString('utf8');
    },
  };
}

export const safeStorage = createSafeStorage(
  new SealingKey({ dataDir: userDataDir(), keystore: systemKeystore(), mayUseFile: !isPackaged }),
);
