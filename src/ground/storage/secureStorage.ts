// The interface's only store for secrets and identity values. A failed read is told apart from a missing secret
// with `getStrict`; a secret that cannot be sealed is not written.
import { STORAGE_KEYS } from '../../config/storageKeys';
import { logger } from '../logger/logger';
import { BREADCRUMB_ONLY } from '../logger/logRecord';
import { getRuntimePlatform } from '../platform/getRuntimePlatform';
import { createBearerMemo } from './bearerMemo';
import { getKeychainEntry, resetKeychainEntry, setKeychainEntry } from './KeychainShim';
import { KEYCHAIN_ACCESSIBLE } from './keychainVocabulary';
import { isKeystoreUnreachableError, KeychainUnavailableError } from './keystoreErrors';
import { recordSecureStorageCall } from './secureStorageUsage';

const SERVICE_PREFIX = 'com.brevanvima.app.';

/** Secrets that exist once per account, under the base, "_" and the account key. */
const ACCOUNT_SECRET_BASES = [
  STORAGE_KEYS.DATABASE_KEY,
  STORAGE_KEYS.USER_ID,
  STORAGE_KEYS.DISPLACED_DATABASE_KEY,
];

const CLEARED_KEYS = [
  STORAGE_KEYS.AUTH_TOKEN,
  STORAGE_KEYS.REFRESH_TOKEN,
  STORAGE_KEYS.USER_ID,
  STORAGE_KEYS.USER_EMAIL,
  STORAGE_KEYS.PRACTITIONER_ROLE_ID,
  STORAGE_KEYS.ORGANIZATION_ID,
  STORAGE_KEYS.DATABASE_KEY,
  STORAGE_KEYS.DATABASE_KEY_SPLIT,
  STORAGE_KEYS.DATABASE_KEY_WHOLE,
  STORAGE_KEYS.PIN_VALUE,
  STORAGE_KEYS.DISCOVERED_ENVS_FULL,
  STORAGE_KEYS.HIDDEN_ACCOUNTS,
];

const log = logger.child('SecureStorage');

export class SecureStorage {
  private readonly bearerMemo = createBearerMemo();

  /** Null when there is no value, and also when it could not be read. */
  async get(key: string): Promise<string | null> {
    try {
      return await this.read(key);
    } catch (error) {
      log.warn(`get() failed for key ${key}`, error, expectedWhenUnreachable(error));
      return null;
    }
  }

  /** Null only when there is no value; a failed read rejects with `KeychainUnavailableError`. */
  async getStrict(key: string): Promise<string | null> {
    try {
      return await this.read(key);
    } catch (error) {
      log.warn(`getStrict() keychain unavailable for key ${key}`, error, expectedWhenUnreachable(error));
      throw new KeychainUnavailableError(key, error);
    }
  }

  async set(key: string, value: string): Promise<void> {
    const write = () =>
      timed(async () => {
        const isStored = await setKeychainEntry(key, value, {
          service: serviceName(key),
          accessible: KEYCHAIN_ACCESSIBLE.AFTER_FIRST_UNLOCK_THIS_DEVICE_ONLY,
        });
        if (!isStored) throw new Error('The page has no local storage; the value was not stored.');
      });
    await (isMemoised(key) ? this.bearerMemo.write(write, value) : write());
  }

  async remove(key: string): Promise<void> {
    const write = () => timed(() => resetKeychainEntry({ service: serviceName(key) }));
    await (isMemoised(key) ? this.bearerMemo.write(write, null) : write());
  }

  async removeEnvScoped(accountKey: string): Promise<void> {
    await Promise.all(ACCOUNT_SECRET_BASES.map((base) => this.remove(`${base}_${accountKey}`)));
  }

  /**
   * Moves an account's secrets to another suffix. A value at the target stays, and so does its source.
   * For callers outside this program.
   */
  async moveEnvScoped(fromSuffix: string, toSuffix: string): Promise<void> {
    for (const base of ACCOUNT_SECRET_BASES) {
      try {
        const value = await this.getStrict(`${base}_${fromSuffix}`);
        if (!value || (await this.getStrict(`${base}_${toSuffix}`))) continue;
        await this.set(`${base}_${toSuffix}`, value);
        await this.remove(`${base}_${fromSuffix}`);
      } catch {
        // The source is still in place: the next move finds it.
      }
    }
  }

  async clearAll(): Promise<void> {
    await Promise.all(CLEARED_KEYS.map((key) => this.remove(key)));
  }

  private read(key: string): Promise<string | null> {
    const load = async () => {
      const entry = await timed(() => getKeychainEntry({ service: serviceName(key) }));
      return entry ? entry.password : null;
    };
    return isMemoised(key) ? this.bearerMemo.read(load) : load();
  }
}

/** In a plain browser other tabs write the same local storage, so nothing may be remembered there. */
function isMemoised(key: string): boolean {
  return key === STORAGE_KEYS.AUTH_TOKEN && getRuntimePlatform() !== 'browser';
}

async function timed<T>(call: () => Promise<T>): Promise<T> {
  const startMs = Date.now();
  try {
    return await call();
  } finally {
    recordSecureStorageCall(startMs);
  }
}

function expectedWhenUnreachable(error: unknown): object {
  return isKeystoreUnreachableError(error) ? BREADCRUMB_ONLY : {};
}

function serviceName(key: string): string {
  return SERVICE_PREFIX + key;
}

export const secureStorage = new SecureStorage();
