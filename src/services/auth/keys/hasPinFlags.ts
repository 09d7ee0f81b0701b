// Whether an account's database key ends in a PIN that its owner chose. The flag is kept by the server's user id and by
// e-mail address; a missing one means that a PIN may be needed.
import { STORAGE_KEYS } from '../../../config/storageKeys';
import { logger } from '../../../ground/logger/logger';
import { secureStorage } from '../../../ground/storage/secureStorage';
import { normalizeEmail } from '../identity/normalizeEmail';

const log = logger.child('databaseKeyService');

export const hasPinKey = (userId: string): string => `${STORAGE_KEYS.HAS_PIN}_${userId}`;

export const hasPinIdentityKey = (email: string): string =>
  `${STORAGE_KEYS.HAS_PIN}_id_${normalizeEmail(email)}`;

export async function setHasPin(hasPin: boolean, userId?: string | null, context?: string): Promise<void> {
  const email = await secureStorage.get(STORAGE_KEYS.USER_EMAIL);
  if (email) await secureStorage.set(hasPinIdentityKey(email), String(hasPin)).catch(() => undefined);
  const id = userId || (await secureStorage.get(STORAGE_KEYS.USER_ID));
  if (id) {
    await secureStorage.set(hasPinKey(id), String(hasPin));
    return;
  }
  const hasToken = Boolean(await secureStorage.get(STORAGE_KEYS.AUTH_TOKEN));
  const message = `setHasPin: no userId available — skipping (reads fail safe to split) [ctx=${context ?? 'unknown'} hasPin=${hasPin} authToken=${hasToken} userEmail=${Boolean(email)}]`;
  if (hasPin || !email) log.warn(message);
  else log.note(message);
}

/** Null when it isn't known. Never rejects. */
export async function getHasPinFlag(userId?: string | null): Promise<boolean | null> {
  const id = userId || (await secureStorage.get(STORAGE_KEYS.USER_ID));
  return id ? parseFlag(await secureStorage.get(hasPinKey(id))) : null;
}

/** Rejects when the keychain can't be read. */
export async function getHasPinFlagStrict(userId?: string | null): Promise<boolean | null> {
  const id = userId || (await secureStorage.getStrict(STORAGE_KEYS.USER_ID));
  return id ? parseFlag(await secureStorage.getStrict(hasPinKey(id))) : null;
}

/** The flag of the person whose e-mail is stored. Rejects when the keychain can't be read. */
export async function getHasPinIdentityFlagStrict(): Promise<boolean | null> {
  const email = await secureStorage.getStrict(STORAGE_KEYS.USER_EMAIL);
  return email ? parseFlag(await secureStorage.getStrict(hasPinIdentityKey(email))) : null;
}

export function removeHasPinIdentityFlag(email: string): Promise<void> {
  return secureStorage.remove(hasPinIdentityKey(email));
}

function parseFlag(text: string | null): boolean | null {
  return text === 'true' ? true : text === 'false' ? false : null;
}
