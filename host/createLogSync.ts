// Databases leave their logs to the operating system, which may bring them to the disk half a minute later: a power cut
// would take the data points and the drafts of that time. This brings them there within a second or so, while the calling
// thread goes on.

import fs from 'node:fs';
import path from 'node:path';

const SYNC_DELAY_MS = 1000;
/** Two writes closer than this may leave the same time on a file. */
const FILE_CLOCK_MS = 50;

export type LogFiles = Pick<typeof fs.promises, 'readdir' | 'stat' | 'open'>;

/** Gives the function to call when something may have been written. */
export function createLogSync(
  dir: string,
  suffix: string,
  files: LogFiles = fs.promises,
  delayMs = SYNC_DELAY_MS,
): () => void {
  /** When each log was written to last, as of its last sync. */
  const syncedTimes = new Map<string, number>();
  let isDue = false;

  async function syncLogs(): Promise<void> {
    isDue = false;
    const names = await files.readdir(dir);
    const logs = names.filter((name) => name.endsWith(suffix));
    await Promise.all(logs.map((name) => syncLog(path.join(dir, name))));
  }

  async function syncLog(file: string): Promise<void> {
    const { mtimeMs } = await files.stat(file);
    if (syncedTimes.get(file) === mtimeMs) return;
    if (Date.now() - mtimeMs > FILE_CLOCK_MS) syncedTimes.set(file, mtimeMs);
    const log = await files.open(file, 'r+');
    try {
      await log.datasync();
    } finally {
      await log.close();
    }
  }

  return () => {
    if (isDue) return;
    isDue = true;
    // A log that is gone has found its way into its database.
    setTimeout(() => void syncLogs().catch(() => {}), delayMs);
  };
}
