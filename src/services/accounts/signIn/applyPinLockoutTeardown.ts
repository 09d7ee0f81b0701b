import { getAccountKey } from '../../../config/environments';
import { dbKeyStorageKey, STORAGE_KEYS } from '../../../config/storageKeys';
import { databaseKeyService } from '../../auth/databaseKeyService';
import { analyticsService } from '../../logger/analyticsService';
import { secureStorage } from '../../storage/secureStorage';
import { wipeDeviceGate } from './deviceGate';
import { resetWrongPinCount } from './wrongPins';

/**
 * Takes the PIN and every key of the open account off the device. The database stays, and a sign-in with the identity
 * provider brings the server's key back. Never rejects.
 */
export async function applyPinLockoutTeardown(trigger: string): Promise<void> {
  analyticsService.logEvent('pin_lockout', { tags: { trigger } });
  databaseKeyService.clearMemory();
  await wipeDeviceGate('pin lockout').catch(() => undefined);
  const accountKey = getAccountKey();
  const keys = [
    STORAGE_KEYS.DATABASE_KEY,
    STORAGE_KEYS.DATABASE_KEY_SPLIT,
    STORAGE_KEYS.DATABASE_KEY_WHOLE,
    dbKeyStorageKey(accountKey),
  ];
  for (const key of keys) await secureStorage.remove(key).catch(() => undefined);
  await databaseKeyService.clearDisplacedKey(accountKey);
  await resetWrongPinCount();
}
