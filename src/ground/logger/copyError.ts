// Copies an error for logging: same type, name, message, stack and own fields, with some fields changed or left out.

const HIDDEN_FIELDS: readonly string[] = ['name', 'message', 'stack', 'cause'];

export function copyError(
  error: Error,
  changes: Readonly<Record<string, unknown>>,
  omitted: readonly string[] = [],
): Error {
  const copy = new Error();
  // A platform exception reads its fields from an internal slot that a copy doesn't have.
  const isPlatformException = Object.prototype.toString.call(error) !== '[object Error]';
  if (!isPlatformException) Object.setPrototypeOf(copy, Object.getPrototypeOf(error));

  const { name, message, stack, cause } = error;
  const code = isPlatformException && 'code' in error ? { code: error.code } : {};
  const fields = {
    ...error,
    ...code,
    name,
    message,
    stack,
    ...(cause !== undefined && { cause }),
    ...changes,
  };
  for (const [key, value] of Object.entries(fields)) {
    if (omitted.includes(key)) continue;
    const enumerable = !HIDDEN_FIELDS.includes(key);
    Object.defineProperty(copy, key, { value, enumerable, configurable: true, writable: true });
  }
  return copy;
}
