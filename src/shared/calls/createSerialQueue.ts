// "One after another": work given to a queue starts only after everything given before it has settled.
// A failure reaches its own caller and does not stop the work behind it.

export type SerialQueue = <T>(work: () => Promise<T> | T) => Promise<T>;

export function createSerialQueue(): SerialQueue {
  let tail: Promise<unknown> = Promise.resolve();
  return (work) => {
    const run = tail.then(() => work());
    tail = run.catch(() => undefined);
    return run;
  };
}
