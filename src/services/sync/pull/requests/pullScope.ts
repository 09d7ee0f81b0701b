// What single reads of server rows ask for besides the rows: how many months of data, and whose. The streamed pulls
// that run meanwhile share this scope.

import { STORAGE_KEYS } from '../../../../config/storageKeys';
import { envKey } from '../../../../ground/environment/accountStorageNames';
import { preferencesStorage } from '../../../../ground/storage/preferencesStorage';

/** The server's own window when a request names none. */
const DEFAULT_MONTHS = 6;
const LEAST_WIDER_MONTHS = 10;

/**
 * A later full pull asks as far back as the user has fetched history, or it would take that for rows that are gone. The start of
 * the history that came by itself only tells what is here.
 */
type HistoryMark = typeof STORAGE_KEYS.HISTORICAL_SYNC_FLOOR | typeof STORAGE_KEYS.HISTORY_START;

let episodeId: string | null = null;
let isRosterScopeOn = false;

/** The oldest month that the user has fetched history back to, counted in months; null when none is stored. */
export function historicalSyncFloorMonth(): number | null {
  const stored = preferencesStorage.getString(envKey(STORAGE_KEYS.HISTORICAL_SYNC_FLOOR));
  const [, year, month] = /^(\d{4})-(0[1-9]|1[0-2])$/.exec(stored ?? '') ?? [];
  return year && month ? 12 * Number(year) + Number(month) - 1 : null;
}

/** All of the account's rows since the ISO date are on this device now. */
export async function noteHistorySince(
  since: string,
  accountKey: string,
  mark: HistoryMark = STORAGE_KEYS.HISTORICAL_SYNC_FLOOR,
): Promise<void> {
  const key = envKey(mark, accountKey);
  const month = since.slice(0, 'YYYY-MM'.length);
  const stored = preferencesStorage.getString(key);
  if (!stored || month < stored) await preferencesStorage.setStringAsync(key, month);
}

/** How many calendar months ago the ISO date was; 0 for this month. */
export const monthsSince = (date: string): number =>
  (monthIndexOf(new Date()) ?? 0) - (monthIndexOf(new Date(date)) ?? 0);

/** The months window that reaches back to the date and to the fetched history; null when the default does. */
export function syncMonthsFor(since: string | null, now: Date = new Date()): number | null {
  const months = [since === null ? null : monthIndexOf(new Date(since)), historicalSyncFloorMonth()];
  const known = months.filter((month) => month !== null);
  if (known.length === 0) return null;
  const monthsBack = (monthIndexOf(now) ?? 0) - Math.min(...known) + 1;
  return monthsBack <= DEFAULT_MONTHS ? null : Math.max(monthsBack, LEAST_WIDER_MONTHS);
}

/** The episode's rows are served in full while the work runs. For callers outside this program. */
export async function withEpisodeScope<T>(episode: string, work: () => Promise<T>): Promise<T> {
  episodeId = episode;
  try {
    return await work();
  } finally {
    episodeId = null;
  }
}

export function setRosterScope(isOn: boolean): void {
  isRosterScopeOn = isOn;
}

export function pullScopeHeaders(since: string | null = null): Record<string, string> | undefined {
  const months = syncMonthsFor(since);
  const headers: Record<string, string> = {
    ...(months !== null && { SyncMonths: String(months) }),
    ...(episodeId !== null && { SyncEpisode: episodeId }),
    ...(isRosterScopeOn && { SyncRoster: '1' }),
  };
  return Object.keys(headers).length > 0 ? headers : undefined;
}

function monthIndexOf(date: Date): number | null {
  return Number.isNaN(date.getTime()) ? null : 12 * date.getUTCFullYear() + date.getUTCMonth();
}
