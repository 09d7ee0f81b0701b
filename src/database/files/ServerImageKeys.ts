// The server's database keys for downloaded images, by account or environment, for this run of the window.

import { STORAGE_KEYS } from '../../config/storageKeys';
import { getAccountKey, getEnvironmentName } from '../../ground/environment/environments';
import { secureStorage } from '../../ground/storage/secureStorage';
import type { SealKeys } from './SealKeys';

export class ServerImageKeys {
  /**
   * Account keys and environment names share this one map, which lives in memory only; setting a
   * name again replaces its key.
   */
  private readonly serverBlobKeys = new Map<string, string>();

  constructor(private readonly sealKeys: SealKeys) {}

  setEnvServerDatabaseKey(accountOrEnvironment: string, key: string): void {
    // With an empty name or key nothing is stored, and an earlier entry stays.
    if (accountOrEnvironment && key) this.serverBlobKeys.set(accountOrEnvironment, key);
  }

  clearEnvServerDatabaseKey(accountOrEnvironment: string): void {
    this.serverBlobKeys.delete(accountOrEnvironment);
  }

  clear(): void {
    this.serverBlobKeys.clear();
  }

  async keyForDownloadedImage(): Promise<string> {
    // The account's own entry wins over its environment's, then comes the session key. Storage is
    // read only when all three are null or undefined.
    const key =
      this.serverBlobKeys.get(getAccountKey()) ??
      this.serverBlobKeys.get(getEnvironmentName()) ??
      this.sealKeys.sessionDbKey ??
      (await secureStorage.get(STORAGE_KEYS.DATABASE_KEY));
    if (key) return key;
    throw new Error(
      'SQLCipher decryption failed: no session database key. login() provides it after fetching /api/user/databaseKey.',
    );
  }
}
