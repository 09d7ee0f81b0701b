// Holds the reader of a stream back while too many batches wait to be written. A gate has room for one reader.

const MAX_QUEUED_WRITES = 4;

export interface WriteGate {
  queued(): void;
  settled(): void;
  /** A write runs or waits. */
  isBusy(): boolean;
  /** Nothing while the reader may go on, else what it waits for. */
  backpressure(): Promise<void> | undefined;
}

export function createWriteGate(): WriteGate {
  let queuedWrites = 0;
  let release: (() => void) | null = null;
  return {
    queued() {
      queuedWrites += 1;
    },
    settled() {
      queuedWrites -= 1;
      if (queuedWrites >= MAX_QUEUED_WRITES) return;
      release?.();
      release = null;
    },
    isBusy: () => queuedWrites > 0,
    backpressure() {
      if (queuedWrites < MAX_QUEUED_WRITES) return undefined;
      return new Promise((resolve) => {
        release = resolve;
      });
    },
  };
}
