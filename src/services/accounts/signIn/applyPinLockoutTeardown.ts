import { dbKeyStorageKey, STORAGE_KEYS } from '../../../config/storageKeys';
import { analyticsService } from '../../../ground/analytics/analyticsService';
import { getAccountKey } from '../../../ground/environment/environments';
import { secureStorage } from '../../../ground/storage/secureStorage';
import { databaseKeyService } from '../../auth/keys/databaseKeyService';
import { wipeDeviceGate } from './deviceGate';
import { resetWrongPinCount } from './wrongPins';

const { DATABASE_KEY, DATABASE_KEY_SPLIT, DATABASE_KEY_WHOLE } = STORAGE_KEYS;

/**
 * Takes the PIN away, and every key of the open account with it. The database stays, and a sign-in with the identity provider
 * brings its key back from the server. Never rejects.
 */
export async function applyPinLockoutTeardown(trigger: string): Promise<void> {
  analyticsService.logEvent('pin_lockout', { tags: { trigger } });
  databaseKeyService.clearMemory();
  await wipeDeviceGate('pin lockout').catch(() => undefined);
  const accountKey = getAccountKey();
  for (const key of [DATABASE_KEY, DATABASE_KEY_SPLIT, DATABASE_KEY_WHOLE, dbKeyStorageKey(accountKey)]) {
    await secureStorage.remove(key).catch(() => undefined);
  }
  await databaseKeyService.clearDisplacedKey(accountKey);
  await resetWrongPinCount();
}
