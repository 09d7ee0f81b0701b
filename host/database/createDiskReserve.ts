// What the page stores goes to the disk later, and the browser engine tells nobody when that fails: on a full disk the
// drafts of notes would be lost without a word. So some space is held, and given back once there is no other.

import { randomBytes } from 'node:crypto';
import fs from 'node:fs';
import path from 'node:path';
import { DISK_RESERVE } from '../framework/engine/storageRoom';

const MEGABYTE = 1024 * 1024;
const RESERVE_BYTES = 32 * MEGABYTE;
const NO_SPACE_BYTES = 4 * MEGABYTE;
/** Held only where nobody misses it. */
const PLENTY_BYTES = 128 * MEGABYTE;

export type ReserveFiles = Pick<typeof fs.promises, 'statfs' | 'rm' | 'writeFile' | 'access'>;

/** Gives the function to call every few seconds. It never rejects. */
export function createDiskReserve(dataDir: string, files: ReserveFiles = fs.promises): () => Promise<void> {
  const reserve = path.join(dataDir, DISK_RESERVE);
  let wasRefused = false;

  async function adjust(): Promise<void> {
    const { bavail, bsize } = await files.statfs(dataDir);
    const freeBytes = bavail * bsize;
    if (freeBytes < NO_SPACE_BYTES) await files.rm(reserve, { force: true });
    else if (freeBytes > PLENTY_BYTES && !wasRefused && !(await isHeld())) await hold();
  }

  async function hold(): Promise<void> {
    try {
      // Zeros would take no space where the system compresses files.
      await files.writeFile(reserve, randomBytes(RESERVE_BYTES));
    } catch {
      // A quota may allow less than the disk has free: the part written would keep the rest of it from the drafts.
      wasRefused = true;
      await files.rm(reserve, { force: true });
    }
  }

  const isHeld = () =>
    files.access(reserve).then(
      () => true,
      () => false,
    );
  return () => adjust().catch(() => {});
}
