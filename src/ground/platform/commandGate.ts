// Admits, queues and tracks the writes of the open account, and refuses them while the account is closing or
// frozen, so that no closing, wipe or switch cuts a write in half. A running write holds a cross-window lock.
import { settleWithin } from '../../shared/time/waiting';
import { ACCOUNT_CLOSING_MESSAGE, CommandAdmissionClosedError } from './CommandAdmissionClosedError';

export const COMMANDS_LOCK_NAME = 'brevan-vima.commands';
const WAIT_TIMEOUT_MS = 15_000;

type Command<T> = () => Promise<T>;
type CommandDomain = 'CarePlan' | 'EncounterServices';

export interface AdmissionOptions {
  /** Whether a data-writing statement asks, and not a command. */
  dataWrite: boolean;
  /** The statement is part of a change made here, which is queued for the server. */
  isQueued?: boolean;
}
export type AdmissionProbe = (options: AdmissionOptions) => string | null | undefined;

/** The last command of each domain, its outcome ignored. */
const tails = new Map<CommandDomain, Promise<void>>();
const trackedWrites = new Set<Promise<void>>();
let closingCount = 0;
let dataWriteRefusalCount = 0;
let admissionProbe: AdmissionProbe | null = null;
let refusalListener: ((message: string) => void) | null = null;
let snapshotBarrier: Promise<void> | null = null;

export function runCarePlanCommand<T>(command: Command<T>): Promise<T> {
  return queueCommand('CarePlan', command);
}

/** Above the sync, sessions are written through `runSessionWrite`. */
export function runEncounterServicesCommand<T>(command: Command<T>): Promise<T> {
  return queueCommand('EncounterServices', command);
}

/**
 * For a step of a tracked write, which may have to wait for its turn only after the account has begun to close: it is part
 * of what the user has seen done, and closing waits for it.
 */
export function runEncounterServicesStep<T>(step: Command<T>): Promise<T> {
  return queueCommand('EncounterServices', step, probeAdmission({ dataWrite: true, isQueued: true }));
}

/** A command must not wait for one that it queued in its own domain: neither would finish. */
function queueCommand<T>(
  domain: CommandDomain,
  command: Command<T>,
  refusal = commandAdmissionClosedReason(),
): Promise<T> {
  if (refusal !== null) {
    notifyCommandRefused(refusal);
    return Promise.reject(new CommandAdmissionClosedError(refusal));
  }
  const run = (tails.get(domain) ?? Promise.resolve()).then(() => holdingSharedLock(command));
  tails.set(domain, settled(run));
  return run;
}

// --- Admission --------------------------------------------------------------------------------

/** The message a command would be refused with now, or null when commands are admitted. */
export function commandAdmissionClosedReason(): string | null {
  return closingCount > 0 ? ACCOUNT_CLOSING_MESSAGE : probeAdmission();
}

export function isCommandAdmissionClosed(): boolean {
  return commandAdmissionClosedReason() !== null;
}

export function setAdmissionProbe(probe: AdmissionProbe | null): void {
  admissionProbe = probe;
}

/** A probe that fails admits. */
export function probeAdmission(options: AdmissionOptions = { dataWrite: false }): string | null {
  try {
    return admissionProbe?.(options) || null;
  } catch {
    return null;
  }
}

/** For a command that shows its result before it is stored: true when it isn't admitted, of which the user is told. */
export function refusesCommand(): boolean {
  const refusal = commandAdmissionClosedReason();
  if (refusal !== null) notifyCommandRefused(refusal);
  return refusal !== null;
}

/** Fails when the probe refuses; the user is told. */
export function assertAdmitted(options: AdmissionOptions): void {
  const refusal = probeAdmission(options);
  if (refusal === null) return;
  notifyCommandRefused(refusal);
  throw new CommandAdmissionClosedError(refusal);
}

export function setCommandRefusalListener(listener: ((message: string) => void) | null): void {
  refusalListener = listener;
}

export function notifyCommandRefused(message: string): void {
  try {
    refusalListener?.(message);
  } catch {
    // The listener only tells the user; the caller hears of the refusal in any case.
  }
}

/** Refuses new commands while the work runs. Commands admitted before can still finish their writes. */
export async function runWithAdmissionClosed<T>(work: () => Promise<T>): Promise<T> {
  closingCount += 1;
  try {
    return await work();
  } finally {
    closingCount -= 1;
  }
}

/** Makes the database refuse every data-writing statement while the work runs. */
export async function runRefusingDataWrites<T>(work: () => Promise<T>): Promise<T> {
  dataWriteRefusalCount += 1;
  try {
    return await work();
  } finally {
    dataWriteRefusalCount -= 1;
  }
}

export function areDataWritesRefused(): boolean {
  return dataWriteRefusalCount > 0;
}

// --- Waiting for writes -------------------------------------------------------------------------

/** Tracks a write that already runs. The caller has asked for the refusal reason before it started the write. */
export function trackCommand(write: Promise<unknown>): void {
  const tracked = settled(write);
  trackedWrites.add(tracked);
  void tracked.then(() => trackedWrites.delete(tracked));
  void settled(holdingSharedLock(() => tracked));
}

/** True when every command and tracked write of this window has settled, false when the time ran out first. */
export async function drainCommands(timeoutMs: number = WAIT_TIMEOUT_MS): Promise<boolean> {
  let isDrained = false;
  let isAbandoned = false;
  const drain = async () => {
    let before: Promise<void>[];
    do {
      before = [...tails.values()];
      await Promise.all([...before, ...trackedWrites]);
    } while (!isAbandoned && (trackedWrites.size > 0 || !isSameList(before, [...tails.values()])));
    isDrained = !isAbandoned;
  };
  await settleWithin(drain(), timeoutMs);
  isAbandoned = !isDrained;
  return isDrained;
}

/** True when, at some time during the call, no window was in the middle of a write. */
export async function waitForOtherWindowsCommands(timeoutMs: number = WAIT_TIMEOUT_MS): Promise<boolean> {
  const locks = webLocks();
  if (!locks) return true;
  const timeout = new AbortController();
  const timer = setTimeout(() => timeout.abort(), timeoutMs);
  try {
    await locks.request(COMMANDS_LOCK_NAME, { mode: 'exclusive', signal: timeout.signal }, () => undefined);
    return true;
  } catch (error) {
    if (timeout.signal.aborted) return false;
    throw error;
  } finally {
    clearTimeout(timer);
  }
}

/** Makes `awaitCommandSnapshot` wait for the writes that are queued and tracked now. */
export function snapshotPendingCommands(): void {
  const barrier: Promise<void> = Promise.all([...tails.values(), ...trackedWrites]).then(() => {
    if (snapshotBarrier === barrier) snapshotBarrier = null;
  });
  snapshotBarrier = barrier;
}

export function awaitCommandSnapshot(): Promise<void> {
  return snapshotBarrier ?? Promise.resolve();
}

async function holdingSharedLock<T>(work: () => Promise<T>): Promise<T> {
  const locks = webLocks();
  return locks ? locks.request(COMMANDS_LOCK_NAME, { mode: 'shared' }, work) : work();
}

function webLocks(): LockManager | undefined {
  return (globalThis.navigator as Partial<Navigator> | undefined)?.locks;
}

function settled(promise: Promise<unknown>): Promise<void> {
  return promise.then(
    () => undefined,
    () => undefined,
  );
}

function isSameList(before: readonly unknown[], now: readonly unknown[]): boolean {
  return before.length === now.length && before.every((item, index) => item === now[index]);
}
