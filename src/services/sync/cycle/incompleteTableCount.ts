import { STORAGE_KEYS } from '../../../config/storageKeys';
import { envKey } from '../../../ground/environment/accountStorageNames';
import { preferencesStorage } from '../../../ground/storage/preferencesStorage';

/** How many tables the open account's last pull left unfinished. */
export const incompleteTableCount = (): number =>
  preferencesStorage.getNumber(envKey(STORAGE_KEYS.LAST_PULL_INCOMPLETE_TABLES)) ?? 0;
