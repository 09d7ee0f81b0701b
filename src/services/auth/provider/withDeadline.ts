/**
 * The promise's value, or nothing when the time (milliseconds since the epoch) passes or the signal aborts first. A
 * failure gives nothing too: for the callers both mean that the answer can't be told.
 */
export function withDeadline<T>(
  promise: Promise<T>,
  deadline: number,
  signal?: AbortSignal,
): Promise<T | undefined> {
  return new Promise((resolve) => {
    const settle = (value?: T) => {
      clearTimeout(timer);
      signal?.removeEventListener('abort', giveUp);
      resolve(value);
    };
    const giveUp = () => settle();
    const timer = setTimeout(giveUp, deadline - Date.now());
    promise.then(settle, giveUp);
    signal?.addEventListener('abort', giveUp);
    if (signal?.aborted) giveUp();
  });
}
