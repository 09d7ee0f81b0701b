// Hands the database key to whoever seals the database. In a page that is the database service, for this run only; a
// phone keeps the key in its keychain.
import { Platform } from 'react-native';
import { dbKeyStorageKey } from '../../../config/storageKeys';
import { databaseService } from '../../../database/databaseService';
import { getEnvironmentName } from '../../../ground/environment/environments';
import { secureStorage } from '../../../ground/storage/secureStorage';
import { authService } from '../authService';
import { databaseKeyService } from './databaseKeyService';

const isWeb = () => Platform.OS === 'web';

export async function applyServerDatabaseKey(key: string, userId: string): Promise<void> {
  if (isWeb()) {
    databaseService.setSessionDatabaseKey(key);
    return;
  }
  await authService.persistServerDatabaseKey(key, userId);
  await secureStorage.set(dbKeyStorageKey(getEnvironmentName()), key);
}

/** Before a database is opened with a key that is only tried. */
export async function primeWebSessionDatabaseKey(): Promise<void> {
  if (!isWeb()) return;
  const key = await databaseKeyService.getOpenKey();
  if (key) databaseService.setSessionDatabaseKey(key);
}

export function setWebSessionDatabaseKey(key: string): void {
  if (isWeb()) databaseService.setSessionDatabaseKey(key);
}

/** After a key that didn't open the database, and when the device changes hands. */
export function clearWebSessionDatabaseKey(): void {
  setWebSessionDatabaseKey('');
}
