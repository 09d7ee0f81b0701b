// Keeps running stopwatches on the device, so that they go on counting while the app is closed. The writes of all
// windows run one after another, and every session's entries carry the mark of the account that wrote them.
import type { AccountKey } from '../../config/environmentKeys';
import { getAccountKey } from '../../ground/environment/environments';
import { hashedIdentity } from '../../ground/ids/hashedIdentity';
import { errorText } from '../../ground/logger/errorMessage';
import { isStorageFull } from '../../ground/logger/failureShapes';
import { type Logger, logger } from '../../ground/logger/logger';
import { isCommandAdmissionClosed, notifyCommandRefused } from '../../ground/platform/commandGate';
import { deviceStorage } from '../../ground/storage/deviceStorage';
import { createSerialQueue } from '../../shared/calls/createSerialQueue';
import {
  type PersistedStopwatch,
  parseStopwatch,
  serializeStopwatch,
  stopwatchCountKey,
  stopwatchKeyPrefix,
} from '../../shared/time/stopwatchFormat';
import type { SessionLookup } from '../accounts/accountParts';
import {
  currentWipeGeneration,
  isAccountRemoved,
  wipedSince,
  withCrossWindowLock,
} from '../accounts/records/accountMarks';
import { freezeState } from '../accounts/records/frozenAccounts';
import { FROZEN_WRITE_REFUSED_MESSAGE } from '../accounts/records/removedAccess';

const STOPWATCHES_LOCK = 'brevan-vima.stopwatches';

/** A stopwatch ("sw_") or the count of a rate ("sw_count_"), then the session's id. */
const ENTRY_KEY = /^sw_(?:count_)?([^_]+)_/;

const log = logger.child('Stopwatches');

const inOrder = createSerialQueue();
const queued = <T>(work: () => Promise<T>): Promise<T> =>
  inOrder(() => withCrossWindowLock(STOPWATCHES_LOCK, work));

const listeners = new Set<() => void>();

/** Called whenever a screen has stored or removed an entry. Gives the function that removes the listener. */
export function onStopwatchesStored(listener: () => void): () => void {
  listeners.add(listener);
  return () => {
    listeners.delete(listener);
  };
}

function notifyStored(): void {
  for (const listener of [...listeners]) listener();
}

const ownerKey = (sessionId: string) => `swowner_${sessionId}`;
const checkedKey = (accountKey: AccountKey) => `swchecked_${hashedIdentity(accountKey)}`;

/** False when the open account takes no more writes; rejects when the storage refuses. */
export function saveStopwatchState(key: string, value: string): Promise<boolean> {
  const accountKey = getAccountKey();
  const askedAt = currentWipeGeneration();
  return queued(async () => {
    if (freezeState(accountKey)) {
      notifyCommandRefused(FROZEN_WRITE_REFUSED_MESSAGE);
      return false;
    }
    if (isCommandAdmissionClosed() || isAccountRemoved(accountKey) || wipedSince(accountKey, askedAt))
      return false;
    const sessionId = sessionIdOf(key);
    if (sessionId) await deviceStorage.setItem(ownerKey(sessionId), hashedIdentity(accountKey));
    await deviceStorage.setItem(key, value);
    notifyStored();
    return true;
  });
}

export function removeStopwatchState(key: string): Promise<void> {
  return queued(async () => {
    await deviceStorage.removeItem(key);
    notifyStored();
  });
}

/**
 * Holds the running stopwatches of a session that doesn't take place now: should it be brought back, they show no more than
 * was timed. Never rejects.
 */
export function pauseStopwatches(sessionId: string): Promise<void> {
  const paused = queued(async () => {
    const prefix = stopwatchKeyPrefix(sessionId);
    const keys = (await deviceStorage.getAllKeys()).filter((key) => key.startsWith(prefix));
    for (const [key, value] of await deviceStorage.multiGet(keys)) {
      if (!isActive(value)) continue;
      const { elapsedMs, targetName } = parseStopwatch(value);
      await deviceStorage.setItem(key, serializeStopwatch('paused', elapsedMs, targetName));
    }
  });
  return paused.catch((error) => log.warn('stopwatches of a session that is not held go on', error));
}

export interface UnsavedTiming extends PersistedStopwatch {
  /** Events of an observation period. */
  readonly count: number;
}

/** Clears the stopwatches of a session that is over; gives those with a time that was never recorded. */
export function takeUnsavedTimings(sessionId: string): Promise<UnsavedTiming[]> {
  return queued(async () => {
    const prefix = stopwatchKeyPrefix(sessionId);
    const keys = (await deviceStorage.getAllKeys()).filter((key) => sessionIdOf(key) === sessionId);
    const entries = new Map(await deviceStorage.multiGet(keys));
    const timings = [...entries].flatMap(([key, value]) => {
      if (!key.startsWith(prefix) || !isActive(value)) return [];
      const count = entries.get(stopwatchCountKey(sessionId, key.slice(prefix.length)));
      return [{ ...parseStopwatch(value), count: Number(count) || 0 }];
    });
    await deviceStorage.multiRemove(keys);
    return timings;
  });
}

/** Runs the task once everything queued before has been written. */
export async function afterStopwatchWrites<T>(task: () => Promise<T> | T): Promise<T> {
  // Outside the queue: a task that writes, too, would wait for itself.
  await queued(async () => undefined);
  return task();
}

export function warnStopwatchSaveFailed(log: Logger, error: unknown, context: object): void {
  if (isStorageFull(error)) log.warn('stopwatch state not saved: the device is out of storage', context);
  else log.warn('Failed to save stopwatch state', { ...context, error: errorText(error) });
}

/** The targets of the session whose stopwatch is running or paused. */
export function activeStopwatchTargetIds(sessionId: string): Promise<string[]> {
  return afterStopwatchWrites(async () => {
    const prefix = stopwatchKeyPrefix(sessionId);
    const keys = (await deviceStorage.getAllKeys()).filter((key) => key.startsWith(prefix));
    const entries = await deviceStorage.multiGet(keys);
    return entries.filter(([, value]) => isActive(value)).map(([key]) => key.slice(prefix.length));
  });
}

function isActive(value: string | null): value is string {
  try {
    return value !== null && parseStopwatch(value).status !== 'notStarted';
  } catch {
    // An entry that can't be read times nothing.
    return false;
  }
}

// --- Whose stopwatches they are -------------------------------------------------------------------

/** Whether stopwatches that older versions left without a mark may be the account's. */
export function needsStopwatchOwnerCheck(accountKey: AccountKey): Promise<boolean> {
  return afterStopwatchWrites(async () => {
    if ((await deviceStorage.getItem(checkedKey(accountKey))) !== null) return false;
    return (await untaggedSessionIds()).length > 0;
  });
}

/** Marks those unmarked stopwatches as the account's whose session its database holds. */
export function claimUntaggedStopwatches(accountKey: AccountKey, lookup: SessionLookup): Promise<void> {
  return queued(async () => {
    const untagged = await untaggedSessionIds();
    const found = untagged.length > 0 ? await lookup(untagged) : [];
    const own = new Set(found.map((sessionId) => sessionId.toLowerCase()));
    const owner = hashedIdentity(accountKey);
    await deviceStorage.multiSet([
      ...untagged
        .filter((sessionId) => own.has(sessionId.toLowerCase()))
        .map((sessionId) => [ownerKey(sessionId), owner] as const),
      [checkedKey(accountKey), '1'],
    ]);
  });
}

export function removeAccountStopwatches(
  accountKey: AccountKey,
  { includeUntagged = false }: { includeUntagged?: boolean } = {},
): Promise<void> {
  return queued(async () => {
    const owner = hashedIdentity(accountKey);
    const sessions = await sessionsWithStopwatches();
    const removed = [...sessions.values()].filter(
      (session) => session.owner === owner || (includeUntagged && !session.owner),
    );
    await deviceStorage.multiRemove([...removed.flatMap(({ keys }) => keys), checkedKey(accountKey)]);
  });
}

interface SessionEntries {
  owner: string | null;
  /** The mark of the owner among them. */
  readonly keys: string[];
}

async function sessionsWithStopwatches(): Promise<Map<string, SessionEntries>> {
  const sessions = new Map<string, SessionEntries>();
  const entriesOf = (sessionId: string): SessionEntries => {
    const found = sessions.get(sessionId) ?? { owner: null, keys: [] };
    sessions.set(sessionId, found);
    return found;
  };
  for (const key of await deviceStorage.getAllKeys()) {
    const sessionId = sessionIdOf(key);
    if (sessionId) entriesOf(sessionId).keys.push(key);
    if (!key.startsWith(ownerKey(''))) continue;
    const entries = entriesOf(key.slice(ownerKey('').length));
    entries.owner = await deviceStorage.getItem(key);
    entries.keys.push(key);
  }
  return sessions;
}

async function untaggedSessionIds(): Promise<string[]> {
  const sessions = await sessionsWithStopwatches();
  return [...sessions].filter(([, { owner }]) => !owner).map(([sessionId]) => sessionId);
}

const sessionIdOf = (key: string): string | undefined => ENTRY_KEY.exec(key)?.[1];
