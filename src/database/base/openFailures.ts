// The vocabulary of a database that did not open: failure codes, the markers on the errors, and the tests by
// which callers tell the cases apart.

import { DB_CLOSED_PATTERN } from '../../ground/logger/failureShapes';
import { SyncCancelledError } from '../../shared/calls/SyncCancelledError';

export const DATABASE_TIMEOUT = 'DATABASE_TIMEOUT';
export const DATABASE_LOCKED = 'DATABASE_LOCKED';
/** Device storage refused the database. */
export const DATABASE_STORAGE = 'DATABASE_STORAGE';
/** The stored copies could not be read or moved, or belong to another account: no verdict on the key. */
export const DATABASE_UNREADABLE = 'DATABASE_UNREADABLE';

const FAILURE_CODES: ReadonlySet<unknown> = new Set([
  DATABASE_LOCKED,
  DATABASE_TIMEOUT,
  DATABASE_STORAGE,
  DATABASE_UNREADABLE,
]);

const DB_OPEN_SLOW_GRACE_MS = 15_000;
/**
 * Budget of a second open after a time-out, when a write-ahead log lies beside the file.
 * For callers outside this program.
 */
export const DB_OPEN_RETRY_BUDGET_WAL_MS = 90_000;
export const DB_OPEN_RETRY_BUDGET_MS = 30_000;
/** After this long, whoever waits for the local database shows that it is slow. */
export const DB_OPEN_SLOW_NOTICE_MS = DB_OPEN_RETRY_BUDGET_MS + DB_OPEN_SLOW_GRACE_MS;

export const NOT_INITIALIZED_MESSAGE = 'Database not initialized';

export interface OpenFailureMarkers {
  brevanOpenFailure?: string;
  /** Nothing was deleted. */
  brevanDataPreserved?: boolean;
  brevanAnotherAccountKept?: boolean;
  brevanLegacyDeclined?: boolean;
}

export function openFailure(message: string, markers: OpenFailureMarkers = {}): Error & OpenFailureMarkers {
  return Object.assign(new Error(message), markers);
}

export function isDatabaseFailureCode(code: unknown): boolean {
  return FAILURE_CODES.has(code);
}

export function isStorageFullError(error: unknown): boolean {
  return /disk is full|disk I\/O error/i.test(messageOf(error));
}

/** Whether an error says that no database is open; readers then fall back to a default instead of failing. */
export function isDatabaseClosedError(error: unknown): boolean {
  return DB_CLOSED_PATTERN.test(messageOf(error));
}

/** Whether the database went away under the work: its worker ended, or its connection was closed. */
export function isDatabaseGoneError(error: unknown): boolean {
  return (
    isDatabaseClosedError(error) ||
    error instanceof SyncCancelledError ||
    messageOf(error) === 'DESKTOP_DB_WORKER_GONE'
  );
}

function messageOf(error: unknown): string {
  if (typeof error === 'string') return error;
  const message = (error as { message?: unknown } | null | undefined)?.message;
  return typeof message === 'string' ? message : '';
}
