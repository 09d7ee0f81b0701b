// The files of an account's database as they are on disk now: size and modification time of each. Equal stamps
// before and after a copy was sent prove that the copy is what is on disk, at the price of one probe per file.

import { dbFilenameForEnv } from '../../ground/environment/accountStorageNames';
import { getAccountKey } from '../../ground/environment/environments';
import { probeDesktopDbFile } from './desktopDb';
import { isDesktopDbAvailable } from './isDesktopDbAvailable';

/** The database file and its sidecars. */
export const DATABASE_FILE_SUFFIXES = ['', '-wal', '-shm', '-journal'] as const;

/** Stamp by file suffix, for the files that exist. */
export type FileStamps = ReadonlyMap<string, string>;

export async function readDatabaseFileStamps(): Promise<FileStamps> {
  assertDesktopWindow();
  const name = dbFilenameForEnv(getAccountKey());
  const stamps = new Map<string, string>();
  for (const suffix of DATABASE_FILE_SUFFIXES) {
    const { exists, sizeBytes, mtimeMs } = await probeDesktopDbFile(`${name}${suffix}`);
    if (!exists) continue;
    if (!Number.isFinite(sizeBytes) || !Number.isFinite(mtimeMs)) throw new Error('file stamp unavailable');
    stamps.set(suffix, `${sizeBytes}:${mtimeMs}`);
  }
  return stamps;
}

export function assertDesktopWindow(): void {
  if (!isDesktopDbAvailable()) throw new Error('SUPPORT_DB_UPLOAD_UNSUPPORTED');
}

export const sameFileStamps = (a: FileStamps, b: FileStamps): boolean =>
  a.size === b.size && areUnchangedSince(a, b);

/** Whether every file has the stamp that it had before; files may have gone since. */
export const areUnchangedSince = (now: FileStamps, before: FileStamps): boolean =>
  [...now].every(([suffix, stamp]) => before.get(suffix) === stamp);
