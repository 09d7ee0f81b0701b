import { STORAGE_KEYS } from '../../../config/storageKeys';
import { analyticsService } from '../../../ground/analytics/analyticsService';
import { getAccountKey } from '../../../ground/environment/environments';
import { secureStorage } from '../../../ground/storage/secureStorage';
import { databaseKeyService } from '../../auth/keys/databaseKeyService';
import { wipeDeviceGate } from './deviceGate';
import { resetWrongPinCount } from './wrongPins';

const { DATABASE_KEY, DATABASE_KEY_SPLIT, DATABASE_KEY_WHOLE } = STORAGE_KEYS;

/**
 * Takes the PIN away and empties the key slots of the open account. The database stays, and a sign-in with the identity
 * provider opens it: with the server's key, or with the one put aside here where the server has another. Never rejects.
 */
export async function applyPinLockoutTeardown(trigger: string): Promise<void> {
  analyticsService.logEvent('pin_lockout', { tags: { trigger } });
  databaseKeyService.clearMemory();
  await wipeDeviceGate('pin lockout').catch(() => undefined);
  for (const key of [DATABASE_KEY, DATABASE_KEY_SPLIT, DATABASE_KEY_WHOLE]) {
    await secureStorage.remove(key).catch(() => undefined);
  }
  // An unreadable keystore keeps the slot: without its key the database could be lost.
  await databaseKeyService.putKeyAside(getAccountKey()).catch(() => undefined);
  await resetWrongPinCount();
}
