// What every window must know at once about the accounts of this device: which were removed by a remote wipe, and when.
// The marks lie in local storage, are written synchronously and read back, so that a window that looks after the write
// sees them. Account operations ask here before they write anything of an account.
import { hashedIdentity } from '../../../ground/ids/hashedIdentity';
import { randomBase36 } from './randomBase36';

const REMOVED_MARK_PREFIX = 'brevan_vima.removed.';
const WIPED_AT_PREFIX = 'brevan_vima.wiped_at.';
const GENERATION_LOCK = 'brevan-vima.wipe-generation';

const windowId = randomBase36();

/** Hashed keys of the accounts that this window removed. */
const removedHere = new Set<string>();
/** The generation at which this window last wiped each account, by hashed key. */
const wipedHereAt = new Map<string, number>();
let wipeGeneration = 0;

const credentialWrites = new Set<Promise<unknown>>();

/** Runs the work while no other window holds the lock. A required lock refuses where windows cannot be serialised. */
export async function withCrossWindowLock<T>(
  name: string,
  work: () => Promise<T>,
  { required = false }: { required?: boolean } = {},
): Promise<T> {
  const locks = (globalThis.navigator as Partial<Navigator> | undefined)?.locks;
  if (locks) return locks.request(name, work);
  if (required) throw new Error(`cannot serialize ${name} with other windows`);
  return work();
}

/** The lock of an account's database key entries. */
export const accountKeyLock = (accountKey: string): string => `brevan-vima.account-keys.${accountKey}`;

/** Null where the page has no local storage, or may not use it. */
export function markStorage(): Storage | null {
  try {
    return globalThis.localStorage ?? null;
  } catch {
    return null;
  }
}

/** True when the mark is there as written; also true where there is no storage to share with other windows. */
export function writeMark(key: string, value: string): boolean {
  const storage = markStorage();
  if (!storage) return true;
  try {
    storage.setItem(key, value);
    return storage.getItem(key) === value;
  } catch {
    return false;
  }
}

export function removeMark(key: string): void {
  try {
    markStorage()?.removeItem(key);
  } catch {
    // A mark that stays only refuses more than it must.
  }
}

// --- Removed accounts -------------------------------------------------------------------------

export function isAccountRemoved(accountKey: string): boolean {
  const hashedKey = hashedIdentity(accountKey);
  try {
    const storage = markStorage();
    if (storage) return storage.getItem(REMOVED_MARK_PREFIX + hashedKey) !== null;
  } catch {
    // Unreadable: this window's own knowledge has to do.
  }
  return removedHere.has(hashedKey);
}

export function writeRemovedMark(accountKey: string): void {
  const hashedKey = hashedIdentity(accountKey);
  removedHere.add(hashedKey);
  if (!writeMark(REMOVED_MARK_PREFIX + hashedKey, '1')) {
    throw new Error('the removed-account mark could not be recorded for other windows');
  }
}

export function clearRemovedMark(accountKey: string): void {
  const hashedKey = hashedIdentity(accountKey);
  removedHere.delete(hashedKey);
  removeMark(REMOVED_MARK_PREFIX + hashedKey);
}

// --- Wipe generations -------------------------------------------------------------------------

/** To be taken before an account operation is queued, and compared with `wipedSince` when it runs. */
export function currentWipeGeneration(): number {
  wipeGeneration = Math.max(wipeGeneration, highestMarkedGeneration());
  return wipeGeneration;
}

/** Stays true after the account was readmitted: what began before the wipe must not go on. */
export function wipedSince(accountKey: string, generation: number): boolean {
  const hashedKey = hashedIdentity(accountKey);
  return (
    (wipedHereAt.get(hashedKey) ?? 0) > generation || highestMarkedGeneration(`|${hashedKey}`) > generation
  );
}

/** Known to this window at once, and to the others when the promise resolves. */
export async function raiseWipeGeneration(accountKey: string): Promise<void> {
  const hashedKey = hashedIdentity(accountKey);
  const raise = () => {
    wipeGeneration = currentWipeGeneration() + 1;
    wipedHereAt.set(hashedKey, wipeGeneration);
  };
  raise();
  if (!markStorage()) return;
  await withCrossWindowLock(
    GENERATION_LOCK,
    async () => {
      raise();
      if (!writeMark(`${WIPED_AT_PREFIX}${windowId}|${hashedKey}`, String(wipeGeneration))) {
        throw new Error('the removed-account mark could not be recorded for other windows');
      }
    },
    { required: true },
  );
}

function highestMarkedGeneration(keyEnd = ''): number {
  let highest = 0;
  try {
    const storage = markStorage();
    for (let index = 0; storage && index < storage.length; index += 1) {
      const key = storage.key(index);
      if (!key?.startsWith(WIPED_AT_PREFIX) || !key.endsWith(keyEnd)) continue;
      highest = Math.max(highest, Number(storage.getItem(key)) || 0);
    }
  } catch {
    // Unreadable: this window's own counter has to do.
  }
  return highest;
}

// --- Credential writes ------------------------------------------------------------------------

/** A wipe waits for the write before it removes the account's credentials. */
export async function trackCredentialWrite<T>(write: () => Promise<T>): Promise<T> {
  const running = write();
  credentialWrites.add(running);
  try {
    return await running;
  } finally {
    credentialWrites.delete(running);
  }
}

/** Waits also for writes that start meanwhile. */
export async function waitForCredentialWrites(): Promise<void> {
  while (credentialWrites.size > 0) await Promise.allSettled(credentialWrites);
}
