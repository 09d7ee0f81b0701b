// Pushes after a local write: one at a time, all that were asked for meanwhile as one more. A push that left something
// is tried again three times, and once more when rows were held back until a known time; the next sync takes care of the
// rest. Nothing is sent while the server can't be reached: a request that gets no answer holds its row back for minutes,
// and with it a submit that comes after the outage.

import { logger } from '../../../ground/logger/logger';
import { SyncCancelledError } from '../../../shared/calls/SyncCancelledError';
import { SlotIdentityMismatchError } from '../../auth/identity/identityErrors';
import { authFailureLogTags } from '../../http/requestErrors';
import type { ConnectivityTracker } from '../connectivity/ConnectivityTracker';
import { loadedSyncEngine, loadSyncEngine, type SyncEngine } from '../loadSyncEngine';
import { rowsHeldUntil } from '../push/rows/sentRows';
import type { SchedulerState } from './SchedulerState';

export const PUSH_RETRY_DELAYS_MS = [15_000, 30_000, 60_000] as const;

const log = logger.child('SyncService');

export class MutationPush {
  private isPushing = false;
  /** Ends with the push that runs, and those that follow it at once. */
  running: Promise<void> = Promise.resolve();
  /** Asked for while a push or a sync runs. */
  private isAnotherWanted = false;
  private retryTimer: ReturnType<typeof setTimeout> | null = null;
  private retriesMade = 0;
  /** Moves with each reset: a push of the account before it decides nothing more. */
  private epoch = 0;

  constructor(
    private readonly state: SchedulerState,
    private readonly connectivity: ConnectivityTracker,
  ) {}

  request(): void {
    if (this.state.isBlocked) {
      log.info('pushAfterMutation blocked — paused or waiting for a sign-in');
      return;
    }
    this.cancelRetry();
    this.retriesMade = 0;
    if (this.state.lock.isHeld) {
      this.isAnotherWanted = true;
      log.info('pushAfterMutation deferred — full sync in progress');
    } else if (!this.connectivity.getIsOnline()) {
      this.isAnotherWanted = true;
      log.info('pushAfterMutation deferred — the sync that follows an outage comes first');
    } else {
      this.pushOrFollowUp();
    }
  }

  /** After a sync, or one that could not run: makes up for the pushes that were asked for meanwhile. */
  drainDeferred(): void {
    if (this.state.isPaused) return;
    if (this.isAnotherWanted) {
      this.isAnotherWanted = false;
      this.request();
    } else if (this.retryTimer === null) {
      this.retryOnceRowsMayGo();
    }
  }

  cancelRetry(): void {
    if (this.retryTimer !== null) clearTimeout(this.retryTimer);
    this.retryTimer = null;
  }

  reset(): void {
    this.cancelRetry();
    this.isPushing = false;
    this.isAnotherWanted = false;
    this.epoch += 1;
  }

  private get mayPush(): boolean {
    return !this.state.isBlocked && !this.state.lock.isHeld && this.connectivity.getIsOnline();
  }

  private pushOrFollowUp(): void {
    if (this.isPushing) this.isAnotherWanted = true;
    else this.running = this.push();
  }

  private async push(): Promise<void> {
    this.isPushing = true;
    this.isAnotherWanted = false;
    this.cancelRetry();
    const { epoch } = this;
    const canSend = this.connectivity.getIsReachable() || (await this.connectivity.canReachServer());
    const engine = canSend ? (loadedSyncEngine() ?? (await loadOrWarn())) : null;
    if (epoch !== this.epoch) return;
    const isComplete = engine !== null && (await pushQueue(engine.startPush));
    if (epoch !== this.epoch) return;
    this.isPushing = false;
    if (this.isAnotherWanted && this.mayPush) return this.push();
    if (isComplete) this.retriesMade = 0;
    else if (this.mayPush) this.scheduleRetry();
    const { feed, lock } = this.state;
    if (!lock.isHeld && feed.status === 'pushingChanges') feed.set('idle');
  }

  private scheduleRetry(): void {
    if (this.retryTimer !== null) return;
    const count = PUSH_RETRY_DELAYS_MS.length;
    const delayMs = PUSH_RETRY_DELAYS_MS[this.retriesMade];
    if (delayMs === undefined) {
      if (this.retryOnceRowsMayGo()) return;
      log.note(
        `[sync] push still incomplete after ${count} retries — leaving remaining changes to the periodic sync`,
      );
      return;
    }
    this.retriesMade += 1;
    log.info(
      `[sync] push incomplete — retrying in ${delayMs / 1000}s (attempt ${this.retriesMade}/${count})`,
    );
    this.armRetry(delayMs);
  }

  /** A row whose earlier request may still land keeps everything back that depends on it. False when there is none. */
  private retryOnceRowsMayGo(): boolean {
    const heldUntil = rowsHeldUntil();
    if (heldUntil === null) return false;
    this.armRetry(heldUntil - Date.now());
    return true;
  }

  private armRetry(delayMs: number): void {
    this.retryTimer = setTimeout(() => {
      this.retryTimer = null;
      if (this.mayPush) this.pushOrFollowUp();
      // A sync that only prepares may find that it can't run.
      else this.isAnotherWanted = true;
    }, delayMs);
  }
}

async function loadOrWarn(): Promise<SyncEngine | null> {
  try {
    return await loadSyncEngine();
  } catch (error) {
    log.error('pushAfterMutation: the sync engine could not be loaded — changes remain queued', error);
    return null;
  }
}

/** True when nothing is left but parked changes; never rejects. */
async function pushQueue(startPush: SyncEngine['startPush']): Promise<boolean> {
  log.info('pushAfterMutation called');
  try {
    const { total, pushed, parked } = await startPush(new AbortController().signal);
    return pushed + parked >= total;
  } catch (error) {
    if (error instanceof SyncCancelledError) {
      log.info('pushAfterMutation cancelled — stopping without retry');
    } else if (error instanceof SlotIdentityMismatchError) {
      log.note(
        'pushAfterMutation refused — the credential slot holds another identity; changes remain queued',
      );
    } else {
      log.warn(
        'pushAfterMutation failed — push incomplete, changes remain queued:',
        error,
        ...authFailureLogTags(error),
      );
    }
    return false;
  }
}
