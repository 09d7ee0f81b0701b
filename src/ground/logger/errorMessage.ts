// Turn whatever was thrown into a text or an error object. None of these functions throws.
import { slimRequestError } from './slimRequestError';

/** The value's message, the value itself when it is a text, else the fallback. */
export function errorMessage(value: unknown, fallback = 'Unknown error'): string {
  if (typeof value === 'object' && value !== null && 'message' in value) {
    if (typeof value.message === 'string' && value.message) return value.message;
  }
  return typeof value === 'string' ? value : fallback;
}

export function errorText(value: unknown): string {
  return value instanceof Error ? value.message : textForm(value);
}

export function toError(value: unknown): Error {
  return value instanceof Error ? value : new Error(textForm(value));
}

/** Like `toError`, but a plain object keeps its fields, less the bodies, headers and addresses of a request. */
export function toLoggableError(value: unknown): Error {
  return value instanceof Error ? value : new Error(jsonForm(slimRequestError(value)) ?? textForm(value));
}

function jsonForm(value: unknown): string | undefined {
  try {
    return JSON.stringify(value);
  } catch {
    return undefined;
  }
}

/** `String` fails on an object without a prototype or with a failing `toString`. */
function textForm(value: unknown): string {
  try {
    return String(value);
  } catch {
    return Object.prototype.toString.call(value);
  }
}
