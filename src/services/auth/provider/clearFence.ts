// Keeps the tokens of a cleared session from coming back. A strict clear, in this window or another, makes every
// operation and every cache write that began before it stale: its result is neither handed out nor stored.
import { withCrossWindowLock } from '../../accounts/records/accountMarks';
import { Auth0TransientError } from '../identity/identityErrors';

const CLEARED_AT_KEY = 'brevan_vima.auth0cache_cleared_at';
const CACHE_LOCK = 'brevan-vima.auth0-cache';
const DRAIN_TIMEOUT_MS = 30_000;

/** What to compare with later: a strict clear changes either member. */
export interface ClearSnapshot {
  generation: number;
  /** When any window last cleared the session strictly. */
  readonly clearedAt: string | null;
}

let strictClearsRunning = 0;
/** One higher when a strict clear starts, and again when it ends; also when this window's session is cleared. */
let clearGeneration = 0;
let lastOperation = 0;
/** The mark that each running operation found when it began, the earliest operation first. */
const runningOperations = new Map<number, string | null>();
const pendingOperations = new Set<Promise<unknown>>();
const runningWrites = new Set<Promise<unknown>>();

export function clearSnapshot(): ClearSnapshot {
  return { generation: clearGeneration, clearedAt: readClearedAt() };
}

/** The snapshot for a cache write: it belongs to the earliest operation that is still running. */
export function writeSnapshot(): ClearSnapshot {
  const [earliest] = runningOperations.values();
  return { generation: clearGeneration, clearedAt: earliest === undefined ? readClearedAt() : earliest };
}

export function isStale({ generation, clearedAt }: ClearSnapshot): boolean {
  return strictClearsRunning > 0 || generation !== clearGeneration || clearedAt !== readClearedAt();
}

export function isStrictClearRunning(): boolean {
  return strictClearsRunning > 0;
}

/** Makes stale what runs in this window, without waiting for it. The operation with the given snapshot goes on. */
export function overtakeOperations(own?: ClearSnapshot): void {
  clearGeneration += 1;
  if (own) own.generation = clearGeneration;
}

/** Runs an operation of the identity provider's client; fails as stale when a clear overtook it. */
export async function guardedOperation<T>(snapshot: ClearSnapshot, operation: () => Promise<T>): Promise<T> {
  if (isStale(snapshot)) throw new Auth0TransientError('STALE_RENEW');
  lastOperation += 1;
  const number = lastOperation;
  runningOperations.set(number, readClearedAt());
  try {
    const result = await tracked(pendingOperations, operation);
    if (isStale(snapshot)) throw new Auth0TransientError('STALE_RENEW');
    return result;
  } finally {
    runningOperations.delete(number);
  }
}

/** A strict clear waits for the writes that run in here. */
export function trackedWrite<T>(write: () => Promise<T>): Promise<T> {
  return tracked(runningWrites, write);
}

/** Serialises what changes stored tokens across all windows. */
export function withCacheLock<T>(work: () => Promise<T>): Promise<T> {
  return withCrossWindowLock(CACHE_LOCK, work);
}

/** Waits for everything that may still store tokens, then runs the log-out so that no window can undo it. */
export async function runStrictClear(logOut: () => Promise<void>): Promise<void> {
  strictClearsRunning += 1;
  clearGeneration += 1;
  try {
    const deadline = Date.now() + DRAIN_TIMEOUT_MS;
    await drain(pendingOperations, deadline);
    await drain(runningWrites, deadline);
    await withCacheLock(async () => {
      globalThis.localStorage?.setItem(CLEARED_AT_KEY, nextClearedAt());
      await logOut();
    });
  } finally {
    clearGeneration += 1;
    strictClearsRunning -= 1;
  }
}

function readClearedAt(): string | null {
  return globalThis.localStorage?.getItem(CLEARED_AT_KEY) ?? null;
}

/** Two clears never leave the same mark, also when the clock was set back between them. */
function nextClearedAt(): string {
  const previous = Number(readClearedAt()) || 0;
  return String(Math.max(Date.now(), previous + 1));
}

async function tracked<T>(running: Set<Promise<unknown>>, start: () => Promise<T>): Promise<T> {
  const promise = start();
  running.add(promise);
  try {
    return await promise;
  } finally {
    running.delete(promise);
  }
}

async function drain(running: ReadonlySet<Promise<unknown>>, deadline: number): Promise<void> {
  while (running.size > 0) {
    let timer: ReturnType<typeof setTimeout> | undefined;
    const timeout = new Promise<'timeout'>((resolve) => {
      timer = setTimeout(() => resolve('timeout'), deadline - Date.now());
    });
    const outcome = await Promise.race([Promise.allSettled(running), timeout]);
    clearTimeout(timer);
    if (outcome === 'timeout') throw new Auth0TransientError('CLEAR_DRAIN_TIMEOUT');
  }
}
