// Takes bodies, headers and addresses out of a failed request's error, so that it can be printed and reported.
// Status, status text, response headers and error code stay: a reader still sees what failed and how.

type Fields = Record<string, unknown>;

const REQUEST_FIELDS = ['data', 'headers', 'url', 'params'];

/** Errors wrap the error of a request; a chain longer than this is not a wrapped failure any more. */
const MAX_CAUSE_DEPTH = 8;

export function slimRequestError<T>(value: T): T {
  return slim(value, 0) as T;
}

function slim(value: unknown, depth: number): unknown {
  if (!isFields(value)) return value;
  const replaced: Fields = {};
  if (isFields(value.config)) replaced.config = omit(value.config, REQUEST_FIELDS);
  if (isFields(value.response)) replaced.response = slimResponse(value.response);
  // The client's native request object holds the address and the answer's body as well.
  const dropped = Object.keys(replaced).length > 0 ? ['request'] : [];
  if (value instanceof Error && value.cause !== undefined) {
    const cause = depth < MAX_CAUSE_DEPTH ? slim(value.cause, depth + 1) : value.cause;
    if (cause !== value.cause || dropped.length > 0) replaced.cause = cause;
  }
  if (Object.keys(replaced).length === 0) return value;

  const fields = { ...omit(value, dropped), ...replaced };
  return value instanceof Error ? copyError(value, fields) : fields;
}

function slimResponse(response: Fields): Fields {
  const slimmed = omit(response, ['data', 'request']);
  if (isFields(response.config)) slimmed.config = omit(response.config, REQUEST_FIELDS);
  return slimmed;
}

function copyError(error: Error, fields: Fields): Error {
  const copy = new Error(error.message);
  Object.assign(copy, fields);
  for (const key of ['name', 'message', 'stack'] as const) {
    Object.defineProperty(copy, key, {
      value: error[key],
      configurable: true,
      writable: true,
      enumerable: false,
    });
  }
  return copy;
}

function omit(fields: Fields, names: readonly string[]): Fields {
  return Object.fromEntries(Object.entries(fields).filter(([name]) => !names.includes(name)));
}

function isFields(value: unknown): value is Fields {
  return typeof value === 'object' && value !== null;
}
