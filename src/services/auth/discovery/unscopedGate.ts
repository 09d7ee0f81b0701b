// The stored entries that describe the account which is open or being opened: its key, the form of the key, and its
// person. There is one set per installation.
import { STORAGE_KEYS } from '../../../config/storageKeys';
import { logger } from '../../../ground/logger/logger';
import { secureStorage } from '../../../ground/storage/secureStorage';

const { DATABASE_KEY, DATABASE_KEY_SPLIT, DATABASE_KEY_WHOLE, USER_ID } = STORAGE_KEYS;

export interface UnscopedGate {
  key: string | null;
  split: string | null;
  whole: string | null;
  userId: string | null;
}

type KeyLayout = Pick<UnscopedGate, 'key' | 'split' | 'whole'>;

const log = logger.child('databaseKeyService');

export async function readUnscopedGate(): Promise<UnscopedGate> {
  const [key, split, whole, userId] = await Promise.all([
    secureStorage.get(DATABASE_KEY),
    secureStorage.get(DATABASE_KEY_SPLIT),
    secureStorage.get(DATABASE_KEY_WHOLE),
    secureStorage.get(USER_ID),
  ]);
  return { key, split, whole, userId };
}

export async function writeUnscopedGate({ key, split, whole, userId }: UnscopedGate): Promise<void> {
  await putBack(DATABASE_KEY, key);
  await putBack(DATABASE_KEY_SPLIT, split);
  await putBack(DATABASE_KEY_WHOLE, whole);
  await putBack(USER_ID, userId);
}

export const isKeyWhole = async (): Promise<boolean> =>
  (await secureStorage.get(DATABASE_KEY_WHOLE)) === 'true';

export const isKeySplit = async (): Promise<boolean> =>
  (await secureStorage.get(DATABASE_KEY_SPLIT)) === 'true';

export async function writeWholeKey(key: string): Promise<void> {
  await secureStorage.set(DATABASE_KEY, key);
  await secureStorage.set(DATABASE_KEY_WHOLE, 'true');
  await secureStorage.remove(DATABASE_KEY_SPLIT);
}

/** Rejects when the keychain can't be read: what can't be put back must not be changed. */
export async function readKeyLayout(): Promise<KeyLayout> {
  try {
    const [key, split, whole] = await Promise.all([
      secureStorage.getStrict(DATABASE_KEY),
      secureStorage.getStrict(DATABASE_KEY_SPLIT),
      secureStorage.getStrict(DATABASE_KEY_WHOLE),
    ]);
    return { key, split, whole };
  } catch (error) {
    log.warn('storeWhole: keychain unavailable — refusing to mutate persisted key layout', error);
    throw error;
  }
}

/** Never rejects: the failure that led here is what the caller gets to know. */
export async function restoreKeyLayout({ key, split, whole }: KeyLayout): Promise<void> {
  await putBack(DATABASE_KEY, key).catch(() => undefined);
  await putBack(DATABASE_KEY_SPLIT, split === 'true' ? split : null).catch(() => undefined);
  await putBack(DATABASE_KEY_WHOLE, whole === 'true' ? whole : null).catch(() => undefined);
}

function putBack(name: string, value: string | null): Promise<void> {
  return value === null ? secureStorage.remove(name) : secureStorage.set(name, value);
}
