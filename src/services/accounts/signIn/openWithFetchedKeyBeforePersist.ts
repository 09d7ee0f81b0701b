import { clearDbOpenTimeoutStreak } from '../../../database/base/dbOpenTimeoutStreak';
import { databaseService } from '../../../database/databaseService';
import { errorText } from '../../../ground/logger/errorMessage';
import { logger } from '../../../ground/logger/logger';
import { databaseKeyService } from '../../auth/keys/databaseKeyService';
import { forgetTriedKey, openWithTriedKey } from './splitKeyConversion';

const log = logger.child('AuthStore');

/**
 * Tries a key from the server on the stored database before any slot is written. "kept": it did not open, and nothing
 * has changed. Never rejects.
 */
export async function openWithFetchedKeyBeforePersist(
  key: string,
  label: string,
): Promise<'opened' | 'kept'> {
  try {
    try {
      await openWithTriedKey(() => databaseKeyService.setCandidateFullKey(key));
    } catch (error) {
      if (!errorText(error).includes('DATABASE_OPEN_UNPROVEN')) throw error;
      await databaseService.initializeFromDownload({ allowDeleteOnFailure: false });
    }
    clearDbOpenTimeoutStreak();
    log.info(`${label}: the server key opened the file — persisting it`);
    return 'opened';
  } catch (error) {
    forgetTriedKey();
    log.note(`${label}: the server key did not open the file — kept, key slots unchanged, no verdict`, error);
    return 'kept';
  }
}
