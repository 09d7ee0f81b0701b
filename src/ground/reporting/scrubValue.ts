// Takes e-mail addresses and account identifiers out of everything that leaves the device. Every log record and
// breadcrumb passes here, so only what changes is copied: an untouched value comes back as the same object.
import { copyError } from '../logger/copyError';

const EMAIL_PATTERN = /[A-Za-z0-9._%+-]{1,64}@[A-Za-z0-9.-]{1,255}\.[A-Za-z]{2,24}/g;
/** Two or more joined groups after a tilde: the e-mail part of an account key. */
const TILDE_ID_PATTERN = /(?<=[A-Za-z0-9])~([A-Za-z0-9]+(?:[-_][A-Za-z0-9]+)+)/g;
const MAX_DEPTH = 8;

export function scrubText(text: string): string {
  const withoutEmails = text.includes('@') ? text.replace(EMAIL_PATTERN, '<email>') : text;
  if (!withoutEmails.includes('~')) return withoutEmails;
  return withoutEmails.replace(TILDE_ID_PATTERN, (match, id: string) =>
    /[A-Za-z]/.test(id) ? '~<id>' : match,
  );
}

export function scrubValue<T>(value: T): T {
  return scrub(value, 0) as T;
}

function scrub(value: unknown, depth: number): unknown {
  if (typeof value === 'string') return scrubText(value);
  if (typeof value !== 'object' || value === null || depth >= MAX_DEPTH) return value;
  if (value instanceof Error) return scrubError(value, depth);
  if (Array.isArray(value)) {
    const scrubbed = value.map((item) => scrub(item, depth + 1));
    return scrubbed.some((item, index) => item !== value[index]) ? scrubbed : value;
  }
  return isPlainObject(value) ? scrubFields(value, depth) : value;
}

function scrubError(error: Error, depth: number): Error {
  const changes: Record<string, unknown> = {};
  const message = scrubText(error.message);
  if (message !== error.message) changes.message = message;
  const stack = error.stack && scrubText(error.stack);
  if (stack !== error.stack) changes.stack = stack;
  const cause = scrub(error.cause, depth + 1);
  if (cause !== error.cause) changes.cause = cause;
  return Object.keys(changes).length > 0 ? copyError(error, changes) : error;
}

function scrubFields(fields: Record<string, unknown>, depth: number): Record<string, unknown> {
  const keys = Object.keys(fields);
  const values = keys.map((key) => scrub(fields[key], depth + 1));
  const isKept = keys.every((key, index) => scrubText(key) === key && values[index] === fields[key]);
  return isKept ? fields : Object.fromEntries(keys.map((key, index) => [scrubText(key), values[index]]));
}

function isPlainObject(value: object): value is Record<string, unknown> {
  const prototype = Object.getPrototypeOf(value);
  return prototype === null || prototype === Object.prototype;
}
