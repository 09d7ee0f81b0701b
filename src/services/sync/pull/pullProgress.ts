// The record of a pull that some tables did not complete, so that the next cycle asks only for the rest. It counts
// only for a pull of the same start, months window and table list.

import { STORAGE_KEYS } from '../../../config/storageKeys';
import { envKey } from '../../../ground/environment/accountStorageNames';
import { isStorageFull } from '../../../ground/logger/failureShapes';
import { logger } from '../../../ground/logger/logger';
import { preferencesStorage } from '../../../ground/storage/preferencesStorage';

export interface PullProgressScope {
  since: string | null;
  months: number | null;
  /** The synced tables joined by commas. */
  clientTables: string;
}

export interface PullProgress extends PullProgressScope {
  attempted: string[];
  unserved: string[];
  /** Completed tables with the watermark of the pull that completed each. */
  caughtUp: Record<string, string>;
  serverFailed?: string[];
}

export interface UnfinishedPull extends PullProgress {
  serverFailed: string[];
  /** Attempted tables that are neither caught up nor unserved. */
  pending: string[];
  oldestCaughtUp: string;
}

const log = logger.child('Sync');

export function pullProgressKey(accountKey?: string): string {
  return envKey(STORAGE_KEYS.PULL_PROGRESS, accountKey);
}

export function readPullProgress(key: string, scope: PullProgressScope): UnfinishedPull | null {
  let stored: Partial<PullProgress> | undefined;
  try {
    stored = preferencesStorage.getObject<Partial<PullProgress>>(key);
  } catch (error) {
    log.warn('[sync] reading the unfinished pull record failed', error);
    return null;
  }
  if (!stored || stored.since !== scope.since || stored.months !== scope.months) return null;
  if (stored.clientTables !== scope.clientTables) return null;
  const { attempted, unserved, caughtUp, serverFailed } = stored;
  if (!isTextList(attempted) || !isTextList(unserved) || !isTextMap(caughtUp)) return null;
  const pending = pendingTables({ attempted, unserved, caughtUp });
  const [oldestCaughtUp] = Object.values(caughtUp).sort();
  if (pending.length === 0 || oldestCaughtUp === undefined) return null;
  return {
    ...scope,
    attempted,
    unserved,
    caughtUp,
    serverFailed: isTextList(serverFailed) ? serverFailed : [],
    pending,
    oldestCaughtUp,
  };
}

/** What the last pull left out; while one runs, what is still to come. */
export function unfinishedPullTables(): string[] {
  const { attempted, unserved, caughtUp } =
    preferencesStorage.getObject<Partial<PullProgress>>(pullProgressKey()) ?? {};
  if (!isTextList(attempted) || !isTextList(unserved) || !isTextMap(caughtUp)) return [];
  return pendingTables({ attempted, unserved, caughtUp });
}

const pendingTables = ({
  attempted,
  unserved,
  caughtUp,
}: Pick<PullProgress, 'attempted' | 'unserved' | 'caughtUp'>): string[] =>
  attempted.filter((table) => !(table in caughtUp) && !unserved.includes(table));

export async function writePullProgress(key: string, record: PullProgress): Promise<void> {
  const failure = '[sync] storing the unfinished pull record failed';
  try {
    await preferencesStorage.setObjectAsync(key, record);
  } catch (error) {
    if (isStorageFull(error)) log.note(`${failure}: device storage is full`, error);
    else log.warn(failure, error);
  }
}

export async function clearPullProgress(key: string): Promise<void> {
  await preferencesStorage.removeAsync(key);
}

function isTextList(value: unknown): value is string[] {
  return Array.isArray(value) && value.every((item) => typeof item === 'string');
}

function isTextMap(value: unknown): value is Record<string, string> {
  return (
    typeof value === 'object' &&
    value !== null &&
    !Array.isArray(value) &&
    Object.values(value).every((item) => typeof item === 'string')
  );
}
