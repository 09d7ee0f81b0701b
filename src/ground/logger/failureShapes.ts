// Recognise the local failures that callers handle apart. Each test takes any value and never fails.
import { errorMessage } from './errorMessage';

/** Finds a closed or missing database in a message. */
export const DB_CLOSED_PATTERN =
  /database not initialized|database (?:is |has been )?closed|database not open|no such database|db is null|database handle|DB_WORKER_NO_HANDLE/i;

const OUT_OF_SPACE_PATTERN =
  /NSCocoaErrorDomain Code=640\b|NSPOSIXErrorDomain Code=28\b|ENOSPC|No space left on device|\bvolume\b[^.]{0,60}\bis out of space\b/i;

const QUOTA_ERROR_NAMES: readonly unknown[] = ['QuotaExceededError', 'NS_ERROR_DOM_QUOTA_REACHED'];
const QUOTA_ERROR_CODES: readonly unknown[] = [22, 1014];

export function isSqlTimeout(value: unknown): boolean {
  return fieldOf(value, 'name') === 'SqlTimeout' || /SQL query timed out after/i.test(messageOf(value));
}

export function isReadonlyDatabase(value: unknown): boolean {
  return /readonly database/i.test(messageOf(value));
}

export function isDiskFullError(value: unknown): boolean {
  return /disk is full|NSCocoaErrorDomain Code=640\b/i.test(messageOf(value));
}

export function isStorageFull(value: unknown): boolean {
  return isOutOfSpace(value) || QUOTA_ERROR_CODES.includes(fieldOf(value, 'code'));
}

/** Like `isStorageFull`, less the numeric codes, which other errors carry as well. */
export function isOutOfSpace(value: unknown): boolean {
  return (
    isDiskFullError(value) ||
    QUOTA_ERROR_NAMES.includes(fieldOf(value, 'name')) ||
    OUT_OF_SPACE_PATTERN.test(messageOf(value))
  );
}

/** A `fetch` that got no answer, in the words of any engine that the interface runs on. */
export function isNetworkRequestFailed(value: unknown): boolean {
  return (
    fieldOf(value, 'name') === 'TypeError' && /Network request failed|Failed to fetch/i.test(messageOf(value))
  );
}

function messageOf(value: unknown): string {
  return errorMessage(value, '');
}

function fieldOf(value: unknown, name: string): unknown {
  return typeof value === 'object' && value !== null ? (value as Record<string, unknown>)[name] : undefined;
}
