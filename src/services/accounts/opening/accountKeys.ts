// Small changes of the open account's key state that several sign-ins share.
import { databaseService } from '../../../database/databaseService';
import { logger } from '../../../ground/logger/logger';
import { databaseKeyService } from '../../auth/keys/databaseKeyService';

const log = logger.child('AuthStore');

/** Records that the account unlocks with a PIN. Never rejects. */
export async function markPinMode(site: string): Promise<void> {
  try {
    await databaseKeyService.setHasPin(true, null, `markPinMode:${site}`);
  } catch (error) {
    log.warn(`loginWithPin: could not persist HAS_PIN=true (${site}):`, error);
  }
}

/** False: the database has to be built again with the new key. */
export async function rekeyInPlace(_oldKey: string, newKey: string, site: string): Promise<boolean> {
  try {
    databaseService.setSessionDatabaseKey(newKey);
    return true;
  } catch (error) {
    log.warn(`${site}: in-place rekey failed — will force a fresh re-download`, error);
    return false;
  }
}
