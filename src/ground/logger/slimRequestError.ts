// Takes bodies, headers and addresses out of a failed request's error, so that it can be printed and reported.
// Status, status text, response headers and error code stay: a reader still sees what failed and how.
import { copyError } from './copyError';

type Fields = Record<string, unknown>;

const REQUEST_FIELDS = ['data', 'headers', 'url', 'params'];
/** The client's native request object, which holds the address and the answer's body as well. */
const NATIVE_REQUEST_FIELD = 'request';
/** Errors wrap the error of a request; a longer chain is not a wrapped failure any more. */
const MAX_CAUSE_DEPTH = 8;

export function slimRequestError<T>(value: T): T {
  return slim(value, 0) as T;
}

function slim(value: unknown, depth: number): unknown {
  if (!isFields(value)) return value;
  const changes: Fields = {};
  if (isFields(value.config)) changes.config = omit(value.config, REQUEST_FIELDS);
  if (isFields(value.response)) changes.response = slimResponse(value.response);
  const omitted = Object.keys(changes).length > 0 ? [NATIVE_REQUEST_FIELD] : [];

  if (!(value instanceof Error)) return omitted.length > 0 ? { ...omit(value, omitted), ...changes } : value;
  const cause = depth < MAX_CAUSE_DEPTH ? slim(value.cause, depth + 1) : value.cause;
  if (cause !== value.cause) changes.cause = cause;
  return Object.keys(changes).length > 0 ? copyError(value, changes, omitted) : value;
}

function slimResponse(response: Fields): Fields {
  const slimmed = omit(response, ['data', NATIVE_REQUEST_FIELD]);
  if (isFields(response.config)) slimmed.config = omit(response.config, REQUEST_FIELDS);
  return slimmed;
}

function omit(fields: Fields, names: readonly string[]): Fields {
  return Object.fromEntries(Object.entries(fields).filter(([name]) => !names.includes(name)));
}

function isFields(value: unknown): value is Fields {
  return typeof value === 'object' && value !== null;
}
