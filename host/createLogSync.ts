// Databases leave their logs to the operating system, which may bring them to the disk half a minute later: a power cut
// would take the data points and the drafts of that time. This brings them there within a second or so, while the calling
// thread goes on.

import fs from 'node:fs';
import path from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';

const SYNC_DELAY_MS = 1000;
/** Two writes closer than this may leave the same time on a file. */
const FILE_CLOCK_MS = 50;

export type LogFiles = Pick<typeof fs.promises, 'readdir' | 'stat' | 'open'>;

/** Gives the function to call when something may have been written. It ends once that is on the disk, and never rejects. */
export function createLogSync(
  dir: string,
  suffix: string,
  files: LogFiles = fs.promises,
  delayMs = SYNC_DELAY_MS,
): () => Promise<void> {
  /** When each log was written to last, as of its last sync. */
  const syncedTimes = new Map<string, number>();
  let nextSync: Promise<void> | null = null;

  async function syncLogs(): Promise<void> {
    await sleep(delayMs);
    nextSync = null;
    const names = await files.readdir(dir);
    const logs = names.filter((name) => name.endsWith(suffix));
    await Promise.all(logs.map((name) => syncLog(path.join(dir, name))));
  }

  async function syncLog(file: string): Promise<void> {
    const { mtimeMs } = await files.stat(file);
    if (syncedTimes.get(file) === mtimeMs) return;
    const tellsLaterWrites = Date.now() - mtimeMs > FILE_CLOCK_MS;
    const log = await files.open(file, 'r+');
    try {
      await log.datasync();
      if (tellsLaterWrites) syncedTimes.set(file, mtimeMs);
    } finally {
      await log.close();
    }
  }

  return () => {
    // A log that is gone has found its way into its database.
    nextSync ??= syncLogs().catch(() => {});
    return nextSync;
  };
}
