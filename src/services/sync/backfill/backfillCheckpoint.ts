// What is still to be downloaded of an account's earlier history. It is owed for as long as its checkpoint is stored.

import { STORAGE_KEYS } from '../../../config/storageKeys';
import { envKey } from '../../../ground/environment/accountStorageNames';
import { logger } from '../../../ground/logger/logger';
import { preferencesStorage } from '../../../ground/storage/preferencesStorage';
import { PULL_WATERMARK_FLOOR } from '../pull/requests/globalWatermark';

/** How far back every account's history goes by itself. */
export const HISTORY_BACKFILL_MONTHS = 6;
/** What the first build has pulled already. */
export const INITIAL_SYNC_WINDOW_MONTHS = 1;

export interface BackdatedCheckpoint {
  /** Rows changed since then. */
  fromDateIso: string;
  /** Expected number of rows by table, for the progress. */
  tableCounts: Record<string, number>;
  completedTables?: string[];
  /** The older edge of the window, in months back from now. */
  monthsOfData?: number;
  /** The nearer edge. */
  monthsUpTo?: number;
  /** By table: in how many runs in a row a line of its rows could not be read. */
  heldRuns?: Record<string, number>;
  /** What was owed when a run by hand began. */
  owedBefore?: BackdatedCheckpoint;
}

export interface ScheduleOptions {
  /** Tables whose content depends on the window. Without any, every table is pulled again. */
  windowedTables?: readonly string[];
  allTables?: readonly string[];
}

const log = logger.child('historyBackfill');

export const backdatedSyncCheckpointKey = (accountKey?: string): string =>
  envKey(STORAGE_KEYS.BACKDATED_SYNC_CHECKPOINT, accountKey);

/** Null when none is owed. A value that is no checkpoint is removed. */
export async function readBackfillCheckpoint(
  key: string = backdatedSyncCheckpointKey(),
): Promise<BackdatedCheckpoint | null> {
  const stored = preferencesStorage.getString(key);
  if (!stored) return null;
  const checkpoint = preferencesStorage.getObject<Partial<BackdatedCheckpoint> | null>(key);
  if (typeof checkpoint?.fromDateIso === 'string' && checkpoint.tableCounts) {
    return checkpoint as BackdatedCheckpoint;
  }
  await preferencesStorage.removeAsync(key).catch(() => undefined);
  return null;
}

/**
 * How many months of history, counted from now, no run has yet to bring. One that broke off keeps what was owed before it:
 * months that neither has brought are missing.
 */
export function monthsBrought(checkpoint?: Partial<BackdatedCheckpoint> | null): number {
  let months = checkpoint?.monthsUpTo ?? HISTORY_BACKFILL_MONTHS;
  for (let owed = checkpoint?.owedBefore; owed; owed = owed.owedBefore) {
    months = Math.min(months, owed.monthsUpTo ?? HISTORY_BACKFILL_MONTHS);
  }
  return months;
}

/** Never rejects: the app is usable without the earlier history. */
export async function scheduleHistoryBackfill(
  monthsOfData: number = HISTORY_BACKFILL_MONTHS,
  { windowedTables = [], allTables = [] }: ScheduleOptions = {},
): Promise<void> {
  try {
    await preferencesStorage.init();
    const key = backdatedSyncCheckpointKey();
    if (await readBackfillCheckpoint(key)) {
      log.info('history backfill already scheduled/in progress — leaving the existing checkpoint');
      return;
    }
    const monthsUpTo = INITIAL_SYNC_WINDOW_MONTHS < monthsOfData ? INITIAL_SYNC_WINDOW_MONTHS : undefined;
    const windowed = new Set(windowedTables);
    const completedTables =
      windowed.size > 0 ? [...new Set(allTables)].filter((table) => !windowed.has(table)) : undefined;
    const checkpoint: BackdatedCheckpoint = {
      fromDateIso: PULL_WATERMARK_FLOOR,
      tableCounts: {},
      completedTables,
      monthsOfData,
      monthsUpTo,
    };
    await preferencesStorage.setObjectAsync(key, checkpoint);
    const scope = completedTables
      ? `re-pulling only ${windowed.size} window-sensitive table(s), skipping ${completedTables.length}`
      : 'across all tables';
    log.info(`history backfill scheduled: months ${monthsOfData}→${monthsUpTo ?? 0}; ${scope}`);
  } catch (error) {
    log.warn('could not schedule the history backfill (the app is usable without it):', error);
  }
}
