// Asks for the single-instance lock a few times before giving up: right after an update the old process
// may still be ending. A launch that never gets it is a plain second launch.

export const ATTEMPTS = 10;
export const DELAY_MS = 60;

export interface InstanceLockResult {
  acquired: boolean;
  /** Number of the try that succeeded, or of all tries. */
  attempts: number;
}

export function acquireInstanceLock({
  requestLock,
  sleep = sleepSync,
  attempts = ATTEMPTS,
  delayMs = DELAY_MS,
}: {
  requestLock(): boolean;
  sleep?(ms: number): void;
  attempts?: number;
  delayMs?: number;
}): InstanceLockResult {
  for (let attempt = 1; attempt <= attempts; attempt++) {
    if (requestLock()) return { acquired: true, attempts: attempt };
    if (attempt < attempts) sleep(delayMs);
  }
  return { acquired: false, attempts };
}

/** Parks the thread on a cell that nothing ever signals: start-up has no window to hold up yet. */
export function sleepSync(ms: number): void {
  Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, ms);
}
