// Opens the encrypted database files: keyed, tuned, and proved writable. SQLite silently falls back to
// reading only when it may not write a file, so every open is probed, and the file's permissions are
// restored before the next attempt.

import type * as fs from 'node:fs';
import type Database from 'better-sqlite3-multiple-ciphers';

export const READONLY_OPEN_ATTEMPTS = 3;
const READONLY_RETRY_PAUSE_MS = 250;
const OWNER_WRITE_BIT = 0o200;

const TUNING_PRAGMAS = [
  'journal_mode = WAL',
  'synchronous = NORMAL',
  'cache_size = -64000',
  'temp_store = MEMORY',
  'mmap_size = 268435456',
];

/** A database is its base file together with these; "-wal" and "-journal" can hold pages of it. */
export const SIDECAR_SUFFIXES = ['-wal', '-shm', '-journal'] as const;

export type SqliteDriver = new (file: string) => Database.Database;

export interface OpenDependencies {
  driver: SqliteDriver;
  fs: Pick<typeof fs, 'statSync' | 'chmodSync'>;
  /** Blocks the thread. */
  sleep(ms: number): void;
}

export class DbWorkerReadOnlyError extends Error {
  override readonly name = 'DbWorkerReadOnlyError';
  readonly code = 'SQLITE_READONLY';
}

/** A connection that can write, or a DbWorkerReadOnlyError after the last attempt. */
export function openWritable(deps: OpenDependencies, file: string, key: string): Database.Database {
  for (let attempt = 1; ; attempt += 1) {
    const connection = openKeyed(deps.driver, file, key);
    if (!isReadOnlyConnection(connection)) {
      tune(connection);
      return connection;
    }
    connection.close();
    if (attempt === READONLY_OPEN_ATTEMPTS) {
      throw new DbWorkerReadOnlyError(
        'DB_WORKER_READONLY: the database opened read-only and could not be made writable',
      );
    }
    restoreWritePermission(deps.fs, file);
    deps.sleep(READONLY_RETRY_PAUSE_MS);
  }
}

export function isReadOnlyFailure(error: unknown): boolean {
  const code = (error as { code?: unknown } | null)?.code;
  return typeof code === 'string' && code.startsWith('SQLITE_READONLY');
}

function openKeyed(driver: SqliteDriver, file: string, key: string): Database.Database {
  const connection = new driver(file);
  try {
    connection.pragma("cipher='sqlcipher'");
    connection.pragma('legacy=4');
    connection.pragma(`key='${key.replaceAll("'", "''")}'`);
    connection.pragma('busy_timeout=5000');
    return connection;
  } catch (error) {
    connection.close();
    throw error;
  }
}

function tune(connection: Database.Database): void {
  try {
    for (const pragma of TUNING_PRAGMAS) connection.pragma(pragma);
  } catch {
    // With a wrong key nothing can be tuned; the first real statement reports that.
  }
}

/** Attempts a write that changes nothing: the driver's own flag only repeats the mode asked for. */
function isReadOnlyConnection(connection: Database.Database): boolean {
  try {
    connection.exec('BEGIN');
    const version = connection.pragma('user_version', { simple: true });
    connection.pragma(`user_version = ${version}`);
    return false;
  } catch (error) {
    return isReadOnlyFailure(error);
  } finally {
    if (connection.inTransaction) connection.exec('ROLLBACK');
  }
}

/**
 * SQLite creates a missing sidecar with the permissions of the base, so one read-only open can leave
 * a sidecar behind that makes every later open read-only too.
 */
function restoreWritePermission(files: OpenDependencies['fs'], base: string): void {
  for (const suffix of ['', ...SIDECAR_SUFFIXES]) {
    try {
      const { mode } = files.statSync(base + suffix);
      if ((mode & OWNER_WRITE_BIT) === 0) files.chmodSync(base + suffix, mode | OWNER_WRITE_BIT);
    } catch {
      // Missing, or not ours to change: the next attempt reports what still fails.
    }
  }
}
