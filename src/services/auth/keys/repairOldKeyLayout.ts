// Older versions stored the database key in two parts, of which the PIN was one, and didn't always note it. The PIN that was
// just typed tells what the stored key is.
import { STORAGE_KEYS } from '../../../config/storageKeys';
import { logger } from '../../../ground/logger/logger';
import { secureStorage } from '../../../ground/storage/secureStorage';
import { isKeySplit, isKeyWhole } from '../discovery/unscopedGate';
import {
  derivePinFromFullKey,
  FULL_KEY_BYTE_LENGTH,
  keyByteLength,
  partialIfPinMatches,
  splitFullKey,
} from './databaseKeyParts';

const { DATABASE_KEY, DATABASE_KEY_SPLIT, PIN_VALUE } = STORAGE_KEYS;

const log = logger.child('databaseKeyService');

/** Whether a whole key is now stored in parts: one in memory is out of date. */
export async function repairOldKeyLayout(pin?: string | null): Promise<boolean> {
  if (await isKeyWhole()) {
    await secureStorage.remove(PIN_VALUE).catch(() => undefined);
    return false;
  }
  const stored = await secureStorage.get(DATABASE_KEY);
  if (!stored) return false;
  if (await isKeySplit()) {
    const partialKey = partialIfPinMatches(stored, pin);
    if (!partialKey) return false;
    await secureStorage.set(DATABASE_KEY, partialKey);
    log.info('migrateLegacyIfNeeded: repaired split-flag-with-full-key state');
    return false;
  }
  if (pin) return splitUnflaggedKey(stored, pin);
  log.warn('migrateLegacyIfNeeded: no PIN provided — skipping migration');
  return false;
}

async function splitUnflaggedKey(stored: string, pin: string): Promise<boolean> {
  if (keyByteLength(stored) < FULL_KEY_BYTE_LENGTH) {
    log.info('migrateLegacyIfNeeded: key is already partial (length check) — repairing split flag');
    await secureStorage.set(DATABASE_KEY_SPLIT, 'true');
    await secureStorage.remove(PIN_VALUE);
    return false;
  }
  if (derivePinFromFullKey(stored) !== pin) {
    log.warn('migrateLegacyIfNeeded: PIN mismatch on legacy key — skipping');
    return false;
  }
  await secureStorage.set(DATABASE_KEY, splitFullKey(stored).partialKeyBase64);
  await secureStorage.set(DATABASE_KEY_SPLIT, 'true');
  await secureStorage.remove(PIN_VALUE);
  return true;
}
