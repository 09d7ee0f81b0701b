// Pushes after a local write: one at a time, all that were asked for meanwhile as one more. A push that left something
// is tried again three times; the next sync takes care of the rest.

import { logger } from '../../logger/logger';
import { BREADCRUMB_ONLY } from '../../logger/logRecord';
import { pushForMutation } from '../cycle/pushForMutation';
import type { SchedulerState } from './SchedulerState';

export const PUSH_RETRY_DELAYS_MS = [15_000, 30_000, 60_000] as const;

const log = logger.child('SyncService');

export class MutationPush {
  private isPushing = false;
  /** Asked for while a push or a sync runs. */
  private isAnotherWanted = false;
  private retryTimer: ReturnType<typeof setTimeout> | null = null;
  private retriesMade = 0;
  /** Moves with each reset: a push of the account before it decides nothing more. */
  private epoch = 0;

  constructor(private readonly state: SchedulerState) {}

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
    } else {
      this.pushOrFollowUp();
    }
  }

  /** After a sync: makes up for the pushes that were asked for while it ran. */
  drainDeferred(): void {
    if (this.state.isPaused || !this.isAnotherWanted) return;
    this.isAnotherWanted = false;
    this.request();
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
    return !this.state.isBlocked && !this.state.lock.isHeld;
  }

  private pushOrFollowUp(): void {
    if (this.isPushing) this.isAnotherWanted = true;
    else void this.push();
  }

  private async push(): Promise<void> {
    this.isPushing = true;
    this.isAnotherWanted = false;
    this.cancelRetry();
    const { epoch } = this;
    const isComplete = await pushForMutation();
    if (epoch !== this.epoch) return;
    this.isPushing = false;
    if (this.isAnotherWanted && this.mayPush) {
      void this.push();
      return;
    }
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
      log.warn(
        `[sync] push still incomplete after ${count} retries — leaving remaining changes to the periodic sync`,
        BREADCRUMB_ONLY,
      );
      return;
    }
    this.retriesMade += 1;
    log.info(
      `[sync] push incomplete — retrying in ${delayMs / 1000}s (attempt ${this.retriesMade}/${count})`,
    );
    this.retryTimer = setTimeout(() => {
      this.retryTimer = null;
      if (this.mayPush) this.pushOrFollowUp();
    }, delayMs);
  }
}
