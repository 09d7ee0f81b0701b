// How many unsynced changes an account held when its database was last closed for another account. Its queue cannot be
// read while it is closed, so every doubt becomes "unknown", which counts as holding work.

import { STORAGE_KEYS } from '../../../config/storageKeys';
import { databaseService } from '../../../database/databaseService';
import { envKey } from '../../../ground/environment/accountStorageNames';
import { getAccountKey } from '../../../ground/environment/environments';
import { logger } from '../../../ground/logger/logger';
import { preferencesStorage } from '../../../ground/storage/preferencesStorage';

export const PARKED_COUNT_UNKNOWN = 'unknown';

/** Null: nothing is parked. */
export type ParkedCount = number | typeof PARKED_COUNT_UNKNOWN | null;

export type ParkedCountVerdict =
  | { kind: 'clear' }
  /** The user decides, knowing the count. */
  | { kind: 'ask'; count: number }
  | { kind: 'refuse' };

const log = logger.child('AuthStore');

export const parkedPendingKey = (accountKey: string): string =>
  envKey(STORAGE_KEYS.PARKED_PENDING, accountKey);

/** Never rejects. */
export async function parkPendingChangeCount(
  accountKey: string,
  readCount: () => Promise<number | null>,
): Promise<void> {
  let parked: string = PARKED_COUNT_UNKNOWN;
  try {
    const count = await readCount();
    if (isCount(count)) parked = String(Math.trunc(count));
    else log.warn(`parkPendingChangeCount: unreadable queue for "${accountKey}" — parking as unknown`);
  } catch (error) {
    log.warn(`parkPendingChangeCount: queue read threw for "${accountKey}" — parking as unknown`, error);
  }
  try {
    await preferencesStorage.setStringAsync(parkedPendingKey(accountKey), parked);
  } catch (error) {
    log.warn(`parkPendingChangeCount: could not persist the parked count for "${accountKey}"`, error);
  }
}

/** Reads memory and storage: another window may have parked the account. Never rejects. */
export async function readParkedPendingCount(accountKey: string): Promise<ParkedCount> {
  const key = parkedPendingKey(accountKey);
  let storedText: string | null = null;
  let isReadable = true;
  try {
    storedText = await preferencesStorage.earlyGetString(key);
  } catch (error) {
    isReadable = false;
    log.warn(`readParkedPendingCount: direct read failed for "${accountKey}"`, error);
  }
  const readings = [parseCount(preferencesStorage.getString(key)), parseCount(storedText)];
  if (readings.includes(PARKED_COUNT_UNKNOWN)) return PARKED_COUNT_UNKNOWN;
  const counts = readings.filter((reading) => typeof reading === 'number');
  if (counts.length > 0) return Math.max(...counts);
  return isReadable ? null : PARKED_COUNT_UNKNOWN;
}

export function parkedCountHoldsWork(count: ParkedCount): boolean {
  return count === PARKED_COUNT_UNKNOWN || (count ?? 0) > 0;
}

export function parkedCountVerdict(count: ParkedCount): ParkedCountVerdict {
  if (typeof count !== 'number') return { kind: 'refuse' };
  return count > 0 ? { kind: 'ask', count } : { kind: 'clear' };
}

/** Never rejects. */
export async function clearParkedPendingCount(accountKey: string): Promise<void> {
  try {
    await preferencesStorage.removeAsync(parkedPendingKey(accountKey));
  } catch (error) {
    log.warn(`clearParkedPendingCount: could not clear the parked count for "${accountKey}"`, error);
  }
}

/** The next change makes "nothing waits" wrong, and the app may end before the account is counted again. */
async function forgetCleanCount(accountKey: string): Promise<void> {
  if ((await readParkedPendingCount(accountKey)) === 0) await clearParkedPendingCount(accountKey);
}

function parseCount(text: string | null | undefined): ParkedCount {
  if (!text) return null;
  const count = Number(text);
  return isCount(count) ? Math.trunc(count) : PARKED_COUNT_UNKNOWN;
}

function isCount(count: number | null): count is number {
  return typeof count === 'number' && Number.isFinite(count) && count >= 0;
}

databaseService.subscribeReady(() => {
  if (databaseService.isReady()) void forgetCleanCount(getAccountKey());
});
