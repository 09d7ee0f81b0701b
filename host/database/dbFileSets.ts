// Deletes, probes and sets aside whole database file sets: the base file with its sidecars. Reports
// exactly what is still on disk, never takes a fault for absence, and names no file in any result.

import type * as fs from 'node:fs';
import type { DbWorkerOperations } from '../contract';
import { SIDECAR_SUFFIXES } from './dbWritableOpen';

const PARKED_SUFFIX = '.pre-redownload.bak';

/** The base goes last: a stop half-way never leaves a sidecar without its base. */
const REMOVAL_ORDER = [...SIDECAR_SUFFIXES, ''] as const;

export type FileSetFs = Pick<typeof fs, 'statSync' | 'unlinkSync' | 'renameSync'>;

type Result<Op extends keyof DbWorkerOperations> = DbWorkerOperations[Op]['result'];

/** A failure whose message names the fault and never the file. */
export class DbFileError extends Error {
  override readonly name = 'DbFileError';

  constructor(
    message: string,
    readonly code: string,
  ) {
    super(message);
  }
}

export function fileErrorCode(error: unknown): string {
  const code = (error as { code?: unknown } | null)?.code;
  return typeof code === 'string' && code !== '' ? code : 'unknown';
}

export function deleteFileSet(files: FileSetFs, base: string, includeParked: boolean): Result<'delete'> {
  const sets = includeParked ? (['live', 'parked'] as const) : (['live'] as const);
  for (const set of sets) {
    for (const suffix of REMOVAL_ORDER) {
      try {
        files.unlinkSync(base + suffix + (set === 'parked' ? PARKED_SUFFIX : ''));
      } catch (error) {
        const code = fileErrorCode(error);
        if (code !== 'ENOENT') return { stopped: set, code };
      }
    }
  }
  return {};
}

export function probeFileSet(files: FileSetFs, base: string): Result<'exists'> {
  let stats: fs.Stats | undefined;
  try {
    stats = statOrAbsent(files, base);
  } catch (error) {
    const code = fileErrorCode(error);
    throw new DbFileError(`exists probe failed: ${code}`, code);
  }
  const sidecars = {
    walBytes: sidecarBytes(files, `${base}-wal`),
    journalBytes: sidecarBytes(files, `${base}-journal`),
  };
  if (!stats) return { exists: false, sizeBytes: 0, ...sidecars };
  return { exists: true, sizeBytes: stats.size, mtimeMs: stats.mtimeMs, ...sidecars };
}

/** Renames the live set; nothing is ever deleted or replaced, since either set may hold unsynced work. */
export function parkFileSet(files: FileSetFs, base: string): Result<'park'> {
  const stats = statForPark(files, base);
  if (!stats) {
    // Such a sidecar can hold pages that a new base created beside it would absorb.
    const orphaned = statForPark(files, `${base}-wal`) ?? statForPark(files, `${base}-journal`);
    return orphaned ? { action: 'stopped', at: 'base', code: 'ENOENT', stranded: [] } : { action: 'absent' };
  }
  if (REMOVAL_ORDER.some((suffix) => statForPark(files, base + suffix + PARKED_SUFFIX))) {
    throw new DbFileError(
      'park refused: an earlier .pre-redownload.bak exists — keeping both',
      'PARK_EXISTS',
    );
  }

  const moved: string[] = [];
  for (const suffix of REMOVAL_ORDER) {
    try {
      files.renameSync(base + suffix, base + suffix + PARKED_SUFFIX);
      moved.push(suffix);
    } catch (error) {
      const code = fileErrorCode(error);
      if (code === 'ENOENT' && suffix !== '') continue;
      return { action: 'stopped', at: suffix || 'base', code, stranded: moveBack(files, base, moved) };
    }
  }
  return { action: 'parked', sizeBytes: stats.size };
}

/** Gives the suffixes that could not be moved back. */
function moveBack(files: FileSetFs, base: string, moved: string[]): string[] {
  return moved.reverse().filter((suffix) => {
    try {
      files.renameSync(base + suffix + PARKED_SUFFIX, base + suffix);
      return false;
    } catch {
      return true;
    }
  });
}

function statOrAbsent(files: FileSetFs, file: string): fs.Stats | undefined {
  return files.statSync(file, { throwIfNoEntry: false });
}

function statForPark(files: FileSetFs, file: string): fs.Stats | undefined {
  try {
    return statOrAbsent(files, file);
  } catch (error) {
    const code = fileErrorCode(error);
    throw new DbFileError(`park failed: a database file cannot be read (${code})`, code);
  }
}

/** 0 when absent, null when it cannot be told. */
function sidecarBytes(files: FileSetFs, file: string): number | null {
  try {
    return statOrAbsent(files, file)?.size ?? 0;
  } catch {
    return null;
  }
}
