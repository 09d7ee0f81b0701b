import type { AccountKey } from '../../../config/environmentKeys';
import { dbKeyStorageKey } from '../../../config/storageKeys';
import { logger } from '../../../ground/logger/logger';
import { secureStorage } from '../../../ground/storage/secureStorage';
import { isFullLengthKey } from '../../auth/keys/databaseKeyParts';
import { databaseKeyService } from '../../auth/keys/databaseKeyService';

const log = logger.child('AuthStore');

/**
 * Files the server's key under the account, once it is known whether the database opened. The key that opened it stays,
 * and one that opened nothing is put aside, never lost: a kept file may still need it. True when the account now opens
 * with the server's key in place of another.
 */
export async function storeServerKey(
  accountKey: AccountKey,
  serverKey: string,
  isDatabaseOpen: boolean,
): Promise<boolean> {
  const slot = dbKeyStorageKey(accountKey);
  const heldKey = await secureStorage.get(slot);
  if (heldKey === serverKey) return false;
  if (!isFullLengthKey(heldKey) || !isFullLengthKey(serverKey)) {
    await secureStorage.set(slot, serverKey);
  } else if (isDatabaseOpen) {
    log.note('the server has another key for the account — keeping the key the database opens with');
  } else {
    await databaseKeyService.storeWhole(serverKey);
    return true;
  }
  return false;
}
