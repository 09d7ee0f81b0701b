// "Share the running call": callers that arrive while a call runs get its promise; the next caller after it has
// settled starts a new one. With a key function, calls are shared per key.

export function singleFlight<Args extends unknown[], T>(
  work: (...args: Args) => Promise<T>,
  keyOf: (...args: Args) => unknown = () => undefined,
): (...args: Args) => Promise<T> {
  const running = new Map<unknown, Promise<T>>();
  return (...args) => {
    const key = keyOf(...args);
    const shared = running.get(key);
    if (shared) return shared;
    const run = (async () => work(...args))().finally(() => running.delete(key));
    running.set(key, run);
    return run;
  };
}
