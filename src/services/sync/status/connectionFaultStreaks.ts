// In how many pulls in a row the server failed a table because it lost its own database: one such failure passes by
// itself, a streak of them is worth a report.

import { STORAGE_KEYS } from '../../../config/storageKeys';
import { envKey } from '../../../ground/environment/accountStorageNames';
import { preferencesStorage } from '../../../ground/storage/preferencesStorage';

type Streaks = Record<string, number>;

const CONNECTION_FAULT_PHRASES: readonly string[] = [
  'but then an error occurred during the pre-login handshake',
  'but then an error occurred during the login process',
  'a transport-level error has occurred',
  'connection timeout expired',
  'a network-related or instance-specific error occurred while establishing a connection',
  'requires an open and available connection',
  'database is currently unavailable',
];

/** From this streak on a connection fault is reported. */
export const REPORTED_FAULT_STREAK = 3;

export function isConnectionFault(failureText: string): boolean {
  const text = failureText.toLowerCase();
  return CONNECTION_FAULT_PHRASES.some((phrase) => text.includes(phrase));
}

/** Gives the longest streak among the faulted tables. What can't be counted counts as a streak to report. */
export function countConnectionFaults(
  faultedTables: readonly string[],
  /** Completed, or failed for another reason. */
  otherTables: Iterable<string>,
): number {
  try {
    const key = envKey(STORAGE_KEYS.PULL_CONNECTION_FAULT_STREAKS);
    const before = preferencesStorage.getObject<Streaks>(key) ?? {};
    const streaks = { ...before };
    for (const table of otherTables) delete streaks[table];
    for (const table of faultedTables) streaks[table] = (streaks[table] ?? 0) + 1;
    if (Object.keys(streaks).length > 0) {
      if (JSON.stringify(streaks) !== JSON.stringify(before)) preferencesStorage.setObject(key, streaks);
    } else if (Object.keys(before).length > 0) {
      preferencesStorage.remove(key);
    }
    return Math.max(0, ...faultedTables.map((table) => streaks[table] ?? 0));
  } catch {
    return REPORTED_FAULT_STREAK;
  }
}
