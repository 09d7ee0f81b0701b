// What the device holds of a session's stopwatches, whichever screen has stored it.

import { deviceStorage } from '../../../../ground/storage/deviceStorage';
import { afterStopwatchWrites } from '../../../../services/sessions/stopwatchStorage';
import {
  parseStopwatch,
  stopwatchCountKey,
  stopwatchKeyPrefix,
} from '../../../../shared/time/stopwatchFormat';

/** The stored texts, by target. */
export interface StoredStopwatches {
  readonly stopwatches: ReadonlyMap<string, string>;
  readonly counts: ReadonlyMap<string, string>;
}

export interface ActiveStopwatch {
  readonly targetId: string;
  readonly targetName?: string;
}

/**
 * Doesn't wait for pending writes itself. Both callers in these files wrap it in
 * afterStopwatchWrites, and a new caller has to do the same.
 */
export async function readStoredStopwatches(sessionId: string): Promise<StoredStopwatches> {
  // One list of keys serves both prefixes below.
  const keys = await deviceStorage.getAllKeys();
  const readAll = async (prefix: string) => {
    // A key can vanish between the listing and this reading. It then comes back with null and is
    // left out, so the maps hold only real texts. Cutting off the prefix leaves the target's id.
    const entries = await deviceStorage.multiGet(keys.filter((key) => key.startsWith(prefix)));
    return new Map(
      entries.flatMap(([key, text]) => (text === null ? [] : [[key.slice(prefix.length), text] as const])),
    );
  };
  return {
    stopwatches: await readAll(stopwatchKeyPrefix(sessionId)),
    counts: await readAll(stopwatchCountKey(sessionId, '')),
  };
}

/** Running or paused ones. An entry that can't be read times nothing. */
export function readActiveStopwatches(sessionId: string): Promise<ActiveStopwatch[]> {
  return afterStopwatchWrites(async () => {
    const { stopwatches } = await readStoredStopwatches(sessionId);
    return [...stopwatches].flatMap(([targetId, text]) => {
      try {
        const { status, targetName } = parseStopwatch(text);
        // An empty array drops the entry from the flattened list, here and for text that fails to
        // parse.
        return status === 'notStarted' ? [] : [{ targetId, targetName }];
      } catch {
        return [];
      }
    });
  });
}
