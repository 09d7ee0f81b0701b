import type { AccountKey } from '../../../config/environmentKeys';
import { logger } from '../../../ground/logger/logger';
import { databaseKeyService } from '../../auth/keys/databaseKeyService';
import { setWebSessionDatabaseKey } from '../../auth/keys/webSessionDatabaseKey';
import { forgetTriedKey, openWithTriedKey } from './splitKeyConversion';

const log = logger.child('AuthStore');

/**
 * After the server's key opened nothing: tries the key that the account had before, which becomes the account's again when
 * it opens the database. Gives whether it did. Never rejects.
 */
export async function openWithKeyPutAside(
  accountKey: AccountKey,
  serverKey: string,
  site: string,
): Promise<boolean> {
  try {
    const key = await databaseKeyService.recallDisplacedKey(accountKey);
    if (!key || key === serverKey) return false;
    await openWithTriedKey(() => databaseKeyService.setCandidateFullKey(key));
    await databaseKeyService.storeWhole(key);
    log.note(`${site}: the database opened with the key that the account had before`);
    return true;
  } catch (error) {
    log.warn(`${site}: the database did not open with the account's earlier key either`, error);
    forgetTriedKey();
    setWebSessionDatabaseKey(serverKey);
    return false;
  }
}
