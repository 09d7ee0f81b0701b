// Remembers support engineers who have no environment of their own: their address, and their credential under a key that
// belongs to no environment. Two addresses may lead to the same key; a credential is never taken for the other's.
import type { AccountKey } from '../../../config/environmentKeys';
import { STORAGE_KEYS } from '../../../config/storageKeys';
import { logger } from '../../../ground/logger/logger';
import { secureStorage } from '../../../ground/storage/secureStorage';
import {
  envLessAccountKey,
  loadAccountCredentials,
  removeAccountCredentials,
  stashAccountCredentials,
} from '../../auth/credentials/accountCredentials';
import type { SessionCredentials } from '../../auth/credentials/SessionCredentials';
import { normalizeEmail } from '../../auth/identity/normalizeEmail';
import { readmitAccounts } from '../readmitAccounts';
import { withCrossWindowLock } from '../records/accountMarks';

const { SUPPORT_IDENTITIES } = STORAGE_KEYS;
/**
 * Has to be the same text in each window, or they would not wait for each other.
 */
const IDENTITIES_LOCK = 'brevan-vima.support-identities';

interface Strictness {
  /** Failures of storage reject, instead of reading as nothing. */
  strict?: boolean;
}

const log = logger.child('supportIdentity');

export const supportOnlyAccountKey = envLessAccountKey;

/** "collision": another address has the same key. */
export async function rememberSupportOnlyIdentity(
  email: string,
  credentials: SessionCredentials,
): Promise<'remembered' | 'collision' | 'failed'> {
  const identity = normalizeEmail(email);
  if (!identity) return 'failed';
  const key = supportOnlyAccountKey(identity);
  try {
    return await withSupportIdentitiesLock(async () => {
      // Strict, because a failed read taken for an empty list would let the write below drop
      // everybody remembered so far.
      const identities = await readSupportIdentities({ strict: true });
      const earlierStash = await loadAccountCredentials(key, { strict: true });
      const earlierOwner = normalizeEmail(earlierStash?.email);
      // The stash names its owner when it carries an address. The list catches the other case,
      // where another remembered person's key is the same but the stash names nobody.
      const isTaken = (earlierOwner && earlierOwner !== identity) || hasNamesake(identities, identity);
      if (isTaken) return 'collision';

      readmitAccounts([key]);
      await stashAccountCredentials(key, credentials);
      // The credential has been replaced by now; the list needs no second entry.
      if (identities.includes(identity)) return 'remembered';
      try {
        await writeSupportIdentities([...identities, identity]);
      } catch (error) {
        // Without its list entry a new credential would be left where clearing, which goes by the
        // list, can't find it. An earlier stash means that the key was this person's before, so
        // the credential stays.
        if (!earlierStash) await removeAccountCredentials(key);
        throw error;
      }
      return 'remembered';
    });
  } catch (error) {
    log.warn('could not record an env-less support identity (continuing)', error);
    return 'failed';
  }
}

/** When the person is signed out of the device. Never rejects. */
export async function forgetSupportOnlyIdentity(email: string): Promise<void> {
  try {
    await forget(email, { strict: false });
  } catch (error) {
    log.warn('could not forget an env-less support identity (continuing)', error);
  }
}

export function forgetSupportOnlyIdentityStrict(email: string): Promise<void> {
  // For callers that must know whether it worked: failed reads and writes reject here instead of
  // being logged.
  return forget(email, { strict: true });
}

async function forget(email: string, strictness: Strictness): Promise<void> {
  const identity = normalizeEmail(email);
  await withSupportIdentitiesLock(async () => {
    // A credential that belongs to a namesake stays; only the list entry goes then. The credential
    // is removed first, so that a rejected removal leaves the entry in place for another try.
    if (await supportSlotOwnedBy(identity, strictness)) {
      await removeAccountCredentials(supportOnlyAccountKey(identity));
    }
    const identities = await readSupportIdentities(strictness);
    // Nothing of this person is listed, so the list needn't be written.
    if (strictness.strict && !identities.includes(identity)) return;
    await writeSupportIdentities(identities.filter((other) => other !== identity));
  });
}

/** Forgets everybody. Never rejects. */
export async function clearEnvLessIdentities(): Promise<void> {
  try {
    await withSupportIdentitiesLock(async () => {
      const identities = await readSupportIdentities();
      // The list leads to the credentials, so it is deleted last: if a removal rejects, the list
      // is still there for the next attempt.
      for (const identity of identities) await removeAccountCredentials(supportOnlyAccountKey(identity));
      await secureStorage.remove(SUPPORT_IDENTITIES);
      if (identities.length > 0)
        log.info(`cleared ${identities.length} env-less support identity credential(s)`);
    });
  } catch (error) {
    log.warn('could not clear the env-less support identities', error);
  }
}

/** Whether the credential under the person's key is that person's. */
export async function supportSlotOwnedBy(email: string, strictness: Strictness = {}): Promise<boolean> {
  const identity = normalizeEmail(email);
  const stash = await loadAccountCredentials(supportOnlyAccountKey(identity), strictness);
  const owner = normalizeEmail(stash?.email);
  // An address in the stash settles it. With no stash, or one without an address, the key counts
  // as the person's unless another remembered address leads to it, so true doesn't prove that a
  // credential exists.
  if (owner) return owner === identity;
  return !hasNamesake(await readSupportIdentities(strictness), identity);
}

/** Runs the action on the person's key while nobody can change what lies there; false when it is not that person's. */
export function fenceSupportSlotFor(
  email: string,
  action: (accountKey: AccountKey) => Promise<void>,
): Promise<boolean> {
  return withSupportIdentitiesLock(async () => {
    // Strict, because a list that reads as empty after a failure would show no namesake and let
    // the action run on somebody else's key. The lock is held until the action has ended.
    if (!(await supportSlotOwnedBy(email, { strict: true }))) return false;
    await action(supportOnlyAccountKey(normalizeEmail(email)));
    return true;
  });
}

export async function readSupportIdentities({ strict = false }: Strictness = {}): Promise<string[]> {
  // Both unreadable storage and broken JSON reject here; the lenient way below turns either into
  // an empty list.
  if (strict) return parseIdentities(await secureStorage.getStrict(SUPPORT_IDENTITIES));
  try {
    return parseIdentities(await secureStorage.get(SUPPORT_IDENTITIES));
  } catch {
    return [];
  }
}

/**
 * Expects a JSON array. Nothing stored, or JSON of another shape, gives an empty list, and items
 * that aren't non-empty texts are dropped. Broken JSON throws, and the caller decides what that
 * means.
 */
function parseIdentities(stored: string | null): string[] {
  const list: unknown = stored ? JSON.parse(stored) : [];
  if (!Array.isArray(list)) return [];
  return list.filter((item) => typeof item === 'string' && item !== '').map(normalizeEmail);
}

async function writeSupportIdentities(identities: readonly string[]): Promise<void> {
  // An empty list is stored as no entry at all, which reads back the same.
  if (identities.length > 0) await secureStorage.set(SUPPORT_IDENTITIES, JSON.stringify(identities));
  else await secureStorage.remove(SUPPORT_IDENTITIES);
}

/**
 * The address itself is no namesake, so remembering somebody again doesn't collide with their own
 * entry.
 */
function hasNamesake(identities: readonly string[], identity: string): boolean {
  const key = supportOnlyAccountKey(identity);
  return identities.some((other) => other !== identity && supportOnlyAccountKey(other) === key);
}

/**
 * Writers read the list, change it and write it back whole, so two windows at once could lose each
 * other's entry. The plain readers don't take the lock; a decision that must hold until a write
 * belongs inside it.
 */
function withSupportIdentitiesLock<T>(work: () => Promise<T>): Promise<T> {
  return withCrossWindowLock(IDENTITIES_LOCK, work);
}
