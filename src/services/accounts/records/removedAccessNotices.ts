// Tells a person once why an account went away from this device. A notice stays until that person dismisses it, and
// every window shows it; the bookkeeping never fails the operation that asks for it.
import { STORAGE_KEYS } from '../../../config/storageKeys';
import { hashedIdentity } from '../../../ground/ids/hashedIdentity';
import { errorMessage } from '../../../ground/logger/errorMessage';
import { logger } from '../../../ground/logger/logger';
import { preferencesStorage } from '../../../ground/storage/preferencesStorage';
import { createStoredList } from './createStoredList';
import { ACCOUNT_REMOVED_MESSAGE, REMOVED_ACCESS_MESSAGE } from './removedAccess';

const CHANNEL_AND_LOCK = 'brevan-vima.removed-access-notices';

interface RemovedAccessNotice {
  /** Hashed account key. */
  id: string;
  /** Hashed e-mail of the person it concerns; null concerns everybody. */
  who: string | null;
  /** The person lost the access, or only this account was removed. */
  kind: 'revoked' | 'removed';
}

export interface ShownRemovedAccessNotice {
  message: string | null;
  /** Whom it was read for. */
  who: string | null;
}

const log = logger.child('RemovedAccessNotice');
const listeners = new Set<() => void>();
const channel = typeof BroadcastChannel === 'undefined' ? null : new BroadcastChannel(CHANNEL_AND_LOCK);
channel?.addEventListener('message', callListeners);

const notices = createStoredList<RemovedAccessNotice>({
  key: STORAGE_KEYS.REMOVED_ACCESS_NOTICES,
  lock: CHANNEL_AND_LOCK,
  parseItem: parseNotice,
  afterWrite: announceChange,
});

export async function recordRemovedAccessNotice(
  accountKey: string,
  { identity, revoked }: { identity: string; revoked: boolean },
): Promise<void> {
  const notice: RemovedAccessNotice = {
    id: hashedIdentity(accountKey),
    who: identity ? hashedIdentity(identity) : null,
    kind: revoked ? 'revoked' : 'removed',
  };
  try {
    await notices.change((list) => [...list.filter(({ id }) => id !== notice.id), notice]);
  } catch (error) {
    log.note('could not record the removed-access notice', errorMessage(error));
  }
}

export async function clearRemovedAccessNotices(accountKeys: readonly string[]): Promise<void> {
  const ids = accountKeys.map(hashedIdentity);
  await notices.change((list) => list.filter(({ id }) => !ids.includes(id))).catch(() => undefined);
}

/** Without an e-mail, the notice of the person who signed in last. */
export async function getRemovedAccessNotice(email?: string | null): Promise<ShownRemovedAccessNotice> {
  const who = await readPerson(email);
  const concerning = (await notices.read()).filter((notice) => concerns(notice, who));
  if (concerning.length === 0) return { message: null, who };
  const isRevoked = concerning.some(({ kind }) => kind === 'revoked');
  return { message: isRevoked ? REMOVED_ACCESS_MESSAGE : ACCOUNT_REMOVED_MESSAGE, who };
}

/** Removes nothing when the notice was shown to somebody else; the banner then reads again. */
export async function dismissRemovedAccessNotices(who: string | null, email?: string | null): Promise<void> {
  if ((await readPerson(email)) !== who) {
    callListeners();
    return;
  }
  await notices.change((list) => list.filter((notice) => !concerns(notice, who))).catch(() => undefined);
}

export async function rememberSignedInIdentity(email: string): Promise<void> {
  if (!email.trim()) return;
  try {
    await preferencesStorage.setStringAsync(STORAGE_KEYS.LAST_SIGNED_IN_IDENTITY, hashedIdentity(email));
    announceChange();
  } catch {
    // The next sign-in records it again.
  }
}

/** Calls the listener after every change in any window; the result ends that. */
export function onRemovedAccessNoticesChanged(listener: () => void): () => void {
  listeners.add(listener);
  return () => {
    listeners.delete(listener);
  };
}

async function readPerson(email: string | null | undefined): Promise<string | null> {
  if (email?.trim()) return hashedIdentity(email);
  try {
    return (await preferencesStorage.earlyGetString(STORAGE_KEYS.LAST_SIGNED_IN_IDENTITY)) || null;
  } catch {
    return null;
  }
}

const concerns = (notice: RemovedAccessNotice, who: string | null) =>
  notice.who === null || notice.who === who;

/** Older versions stored the bare id. */
function parseNotice(item: unknown): RemovedAccessNotice | null {
  if (typeof item === 'string') return { id: item, who: null, kind: 'revoked' };
  const { id, who, kind } = (item ?? {}) as Partial<Record<keyof RemovedAccessNotice, unknown>>;
  if (typeof id !== 'string') return null;
  return { id, who: typeof who === 'string' ? who : null, kind: kind === 'removed' ? 'removed' : 'revoked' };
}

function announceChange(): void {
  callListeners();
  channel?.postMessage('changed');
}

function callListeners(): void {
  for (const listener of [...listeners]) listener();
}
