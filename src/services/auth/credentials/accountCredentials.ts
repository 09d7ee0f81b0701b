// Keeps, for each account on the device, the last credential that was proven to belong to its owner. A credential is
// never filed under somebody else's account, and never for an account that a remote wipe removed.
import { ACCOUNT_KEY_SEP, type AccountKey, emailSlug } from '../../../config/environmentKeys';
import { STORAGE_KEYS } from '../../../config/storageKeys';
import { logger } from '../../../ground/logger/logger';
import { secureStorage } from '../../../ground/storage/secureStorage';
import {
  currentWipeGeneration,
  isAccountRemoved,
  trackCredentialWrite,
  wipedSince,
  withCrossWindowLock,
} from '../../accounts/records/accountMarks';
import { forgetSessionProven, recordSessionProven } from '../identity/sessionProven';
import { credentialSubject, type SessionCredentials } from './SessionCredentials';

const log = logger.child('AccountCredentials');

/** The stash of an identity that belongs to no environment. */
export function envLessAccountKey(email: string): AccountKey {
  return `support${ACCOUNT_KEY_SEP}${emailSlug(email)}`;
}

export async function stashAccountCredentials(
  accountKey: AccountKey,
  credentials: SessionCredentials,
  wipeGeneration = currentWipeGeneration(),
): Promise<void> {
  const slug = emailSlug(credentials.email ?? '');
  if (slug && !accountKey.endsWith(ACCOUNT_KEY_SEP + slug)) {
    log.error('refusing to stash a credential under an account key belonging to a different identity');
    return;
  }
  await changeStash(accountKey, async () => {
    if (isGone(accountKey, wipeGeneration)) {
      log.note('not stashing a credential for an account a remote wipe removed');
    } else if (await writeUnlessWiped(accountKey, credentials, wipeGeneration)) {
      recordSessionProven(accountKey, credentials);
    }
  });
}

/** Replaces the stash of a person whose e-mail address changed since; true when it did. */
export async function aliasSupersededCredentials(
  accountKey: AccountKey,
  credentials: SessionCredentials,
  wipeGeneration = currentWipeGeneration(),
): Promise<boolean> {
  return changeStash(accountKey, async () => {
    const stash = await loadAccountCredentials(accountKey, { strict: true });
    const subject = credentialSubject(credentials);
    if (!stash || !subject || credentialSubject(stash) !== subject) return false;
    if (isGone(accountKey, wipeGeneration)) return false;
    return writeUnlessWiped(accountKey, { ...credentials, email: stash.email }, wipeGeneration);
  });
}

/** Strict: rejects when the keychain can't be read, instead of giving null. */
export async function loadAccountCredentials(
  accountKey: AccountKey,
  { strict = false }: { strict?: boolean } = {},
): Promise<SessionCredentials | null> {
  const key = stashKey(accountKey);
  const text = await (strict ? secureStorage.getStrict(key) : secureStorage.get(key));
  if (!text) return null;
  try {
    return JSON.parse(text);
  } catch (error) {
    log.warn('loadAccountCredentials: parse failed', error);
    return null;
  }
}

export async function removeAccountCredentials(accountKey: AccountKey): Promise<void> {
  await withCrossWindowLock(stashLock(accountKey), () => secureStorage.remove(stashKey(accountKey)));
  forgetSessionProven(accountKey);
}

/** A remote wipe waits for the change; changes of one account run one after another in all windows. */
function changeStash<T>(accountKey: AccountKey, change: () => Promise<T>): Promise<T> {
  return trackCredentialWrite(() => withCrossWindowLock(stashLock(accountKey), change));
}

/** A wipe may end in another window while the write waits for the keychain: then the entry goes again. */
async function writeUnlessWiped(
  accountKey: AccountKey,
  credentials: SessionCredentials,
  wipeGeneration: number,
): Promise<boolean> {
  await secureStorage.set(stashKey(accountKey), JSON.stringify(credentials));
  if (!isGone(accountKey, wipeGeneration)) return true;
  await secureStorage.remove(stashKey(accountKey));
  return false;
}

function isGone(accountKey: AccountKey, wipeGeneration: number): boolean {
  return isAccountRemoved(accountKey) || wipedSince(accountKey, wipeGeneration);
}

const stashKey = (accountKey: AccountKey) => `${STORAGE_KEYS.AUTH0_CREDENTIALS}_${accountKey}`;
const stashLock = (accountKey: AccountKey) => `brevan-vima.account-creds.${accountKey}`;
