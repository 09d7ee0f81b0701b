// Runs the operations that open, switch, sign out or remove an account one after another, in the order of the calls. A
// step that is stuck lets the next one start after a time limit; a wipe waits for everything before it and is never
// overtaken. A step must not wait for another step: neither would end.
import { logger } from '../../ground/logger/logger';
import { MAX_SUSPENSION_EXTENSIONS, wasSuspendedDuring } from '../../ground/platform/appSuspensionTracker';
import { settleWithin } from '../../shared/time/waiting';

const STEP_LIMIT_MS = 600_000;

interface LifecycleHolder {
  readonly sequence: number;
  /** It started although the step before it had not ended. */
  readonly overtook: boolean;
  startedAt: number;
  /** It removes an account: nothing may start before it has ended. */
  wiping: boolean;
  /** How often its limit started again because the app was suspended. */
  extensions: number;
}

const log = logger.child('DeviceJobs');

let tail: Promise<void> = Promise.resolve();
/** Steps that have not settled, with their sequence numbers. */
const pendingSteps = new Map<Promise<void>, number>();
let lastSequence = 0;
let pendingWipes = 0;
let holder: LifecycleHolder | null = null;

export function withAccountLifecycle<T>(step: () => Promise<T>): Promise<T> {
  return runLifecycleStep(step, 'step');
}

export function runLifecycleStep<T>(step: () => Promise<T>, kind: 'step' | 'wipe' = 'step'): Promise<T> {
  const before = tail;
  const stepsBefore = [...pendingSteps.keys()];
  lastSequence += 1;
  const sequence = lastSequence;
  if (kind === 'wipe') pendingWipes += 1;

  const run = async () => {
    if (kind === 'wipe') {
      await Promise.all([before, ...stepsBefore]);
      return holdQueue(step, sequence, false);
    }
    return holdQueue(step, sequence, await waitForTurn(before));
  };
  const result = run();
  const settled: Promise<void> = result.then(
    () => finish(),
    () => finish(),
  );
  const finish = () => {
    pendingSteps.delete(settled);
    if (kind === 'wipe') pendingWipes -= 1;
  };
  tail = settled;
  pendingSteps.set(settled, sequence);
  return result;
}

/** From now until the running step ends, no step may overtake it. */
export function markRunningStepWiping(): void {
  if (holder) holder.wiping = true;
}

/** True when an account must not be removed in the running step: an earlier one may still work on it. */
export function isEarlierStepUnfinished(): boolean {
  const running = holder;
  if (!running) return false;
  return running.overtook || [...pendingSteps.values()].some((sequence) => sequence < running.sequence);
}

async function holdQueue<T>(step: () => Promise<T>, sequence: number, overtook: boolean): Promise<T> {
  const own: LifecycleHolder = { sequence, overtook, startedAt: Date.now(), wiping: false, extensions: 0 };
  holder = own;
  try {
    return await step();
  } finally {
    if (holder === own) holder = null;
  }
}

/** Gives whether the step starts although the one before it has not ended. */
async function waitForTurn(before: Promise<void>): Promise<boolean> {
  let isOver = false;
  const ended = before.then(() => {
    isOver = true;
  });
  while (!isOver) {
    if (holder?.wiping || pendingWipes > 0) {
      await ended;
      return false;
    }
    const armedAt = Date.now();
    const delayMs = holder ? Math.max(0, holder.startedAt + STEP_LIMIT_MS - armedAt) : STEP_LIMIT_MS;
    await settleWithin(ended, delayMs);
    if (isOver || !holder || holder.wiping || Date.now() - holder.startedAt < STEP_LIMIT_MS) continue;
    if (!restartLimitAfterSuspension(holder, { armedAt, delayMs })) {
      log.warn(
        'device-jobs: the account step holding the lock has run past its limit; running the next one anyway',
      );
      return true;
    }
  }
  return false;
}

function restartLimitAfterSuspension(
  running: LifecycleHolder,
  timer: { armedAt: number; delayMs: number },
): boolean {
  if (running.extensions >= MAX_SUSPENSION_EXTENSIONS || !wasSuspendedDuring(running.startedAt, timer)) {
    return false;
  }
  log.note(
    'device-jobs: the account step holding the lock was suspended with the app; its limit starts again',
  );
  running.extensions += 1;
  running.startedAt = Date.now();
  return true;
}
