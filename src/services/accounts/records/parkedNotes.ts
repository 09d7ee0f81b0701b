// How many session notes that gave way to another device's an account held when it was closed. Their words are on this
// device alone, and nobody can count them in a closed database.
import { STORAGE_KEYS } from '../../../config/storageKeys';
import { envKey } from '../../../ground/environment/accountStorageNames';
import { logger } from '../../../ground/logger/logger';
import { preferencesStorage } from '../../../ground/storage/preferencesStorage';
import { countReplacedNotes } from '../../../queries/notes/replacedNotes';

const log = logger.child('AuthStore');

const parkedNotesKey = (accountKey: string) => envKey(STORAGE_KEYS.PARKED_NOTES, accountKey);

/** For the open account. */
export async function parkReplacedNotes(accountKey: string): Promise<void> {
  await preferencesStorage.setStringAsync(parkedNotesKey(accountKey), String(await countReplacedNotes()));
}

/** Never rejects: a storage that can't tell must keep nobody from leaving. */
export async function readParkedNotes(accountKey: string): Promise<number> {
  try {
    // Another window may have closed the account.
    return Number(await preferencesStorage.earlyGetString(parkedNotesKey(accountKey))) || 0;
  } catch (error) {
    log.warn('the notes that gave way to others could not be read', error);
    return 0;
  }
}
