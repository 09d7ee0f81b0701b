// Accounts that no window may change any more because their data is being backed up before a wipe. Local storage holds
// the marks; the stored list stands in where a page cannot use local storage.
import { STORAGE_KEYS } from '../../../config/storageKeys';
import { hashedIdentity } from '../../../ground/ids/hashedIdentity';
import { waitForOtherWindowsCommands } from '../../../ground/platform/commandGate';
import { preferencesStorage } from '../../../ground/storage/preferencesStorage';
import { markStorage, removeMark, withCrossWindowLock, writeMark } from './accountMarks';
import { createStoredList } from './createStoredList';
import { randomBase36 } from './randomBase36';

const FROZEN_MARK_PREFIX = 'brevan_vima.frozen.';
const CLOSING = 'closing';
const FREEZE_LOCK = 'brevan-vima.account-freeze';
const REREAD_AFTER_MS = 10_000;

/** While "closing", saves under way may still finish; "frozen" refuses every write. */
export type FreezeState = 'closing' | 'frozen' | null;

const frozenList = createStoredList<string>({
  key: STORAGE_KEYS.FROZEN_ACCOUNTS,
  lock: 'brevan-vima.frozen-accounts',
  changesUnreadable: true,
  parseItem: (item) => (typeof item === 'string' ? item : null),
});

/** Null until it was read. An unreadable list counts as naming every account. */
let cachedList: readonly string[] | 'unreadable' | null = null;
let lastFailedReadAt = 0;
/** How many freezes this window started. */
let freezeEpoch = 0;

export function freezeState(accountKey: string): FreezeState {
  if (!accountKey) return null;
  try {
    const storage = markStorage();
    if (storage) return stateOfMark(storage.getItem(markKey(accountKey)));
  } catch {
    // Unreadable: the stored list has to do.
  }
  return isListedAsFrozen(hashedIdentity(accountKey)) ? 'frozen' : null;
}

export const isAccountFrozen = (accountKey: string): boolean => freezeState(accountKey) === 'frozen';

/** Resolves when no window can change the account any more. */
export async function freezeAccount(accountKey: string): Promise<void> {
  freezeEpoch += 1;
  await withAccountFreezeLock(async () => {
    if (!readMark(accountKey)) recordFreeze(accountKey, CLOSING);
    if (!(await waitForOtherWindowsCommands())) throw new Error("another window's saves had not finished");
    recordFreeze(accountKey, `${Date.now()}.${randomBase36()}`);
    const hashedKey = hashedIdentity(accountKey);
    await changeFrozenList((list) => (list.includes(hashedKey) ? list : [...list, hashedKey]));
  });
}

export async function unfreezeAccounts(accountKeys: readonly string[]): Promise<void> {
  for (const accountKey of accountKeys) removeMark(markKey(accountKey));
  const hashedKeys = accountKeys.map(hashedIdentity);
  await changeFrozenList((list) => list.filter((hashedKey) => !hashedKeys.includes(hashedKey)));
}

/** Differs after this window started a freeze, and after any window changed the account's mark. */
export function freezeToken(accountKey: string): string {
  return `${freezeEpoch}|${readMark(accountKey)}`;
}

export function withAccountFreezeLock<T>(work: () => Promise<T>): Promise<T> {
  return withCrossWindowLock(FREEZE_LOCK, work);
}

export async function refreshFrozenCache(): Promise<void> {
  try {
    await frozenList.exclusively(async () => {
      cachedList = await frozenList.read();
    });
  } catch {
    cachedList = 'unreadable';
    lastFailedReadAt = Date.now();
  }
}

async function changeFrozenList(edit: (list: readonly string[]) => readonly string[]): Promise<void> {
  cachedList = await frozenList.change(edit);
}

function isListedAsFrozen(hashedKey: string): boolean {
  if (cachedList === 'unreadable') {
    if (Date.now() - lastFailedReadAt >= REREAD_AFTER_MS) {
      lastFailedReadAt = Date.now();
      void refreshFrozenCache();
    }
    return true;
  }
  const list = cachedList ?? preferencesStorage.getObject<unknown>(STORAGE_KEYS.FROZEN_ACCOUNTS);
  return Array.isArray(list) && list.includes(hashedKey);
}

function recordFreeze(accountKey: string, mark: string): void {
  if (!writeMark(markKey(accountKey), mark)) {
    throw new Error('the freeze could not be recorded for other windows');
  }
}

function readMark(accountKey: string): string {
  try {
    return markStorage()?.getItem(markKey(accountKey)) ?? '';
  } catch {
    return '';
  }
}

function stateOfMark(mark: string | null): FreezeState {
  if (mark === null) return null;
  return mark === CLOSING ? 'closing' : 'frozen';
}

const markKey = (accountKey: string) => FROZEN_MARK_PREFIX + hashedIdentity(accountKey);
