// One sync at a time. The holder keeps its hold and asks after each wait whether it still counts: a sync that was given
// up never touches the lock of the one that took its place.

import { SYNC_HARD_TIMEOUT_MS, WATCHDOG_LATE_GRACE_MS } from '../../../config/constants';
import { areRowsComingIn } from '../cycle/pullCounters';

/** No sync runs longer unless rows still come in: its watchdog ends it earlier. */
export const STUCK_AFTER_MS = SYNC_HARD_TIMEOUT_MS + WATCHDOG_LATE_GRACE_MS;

export interface LockHold {
  readonly acquiredAt: number;
}

export class SyncLock {
  /** Over once the holder runs, or has given up. */
  preparation: Promise<void> = Promise.resolve();
  private run: Promise<void> | null = null;
  private holder: LockHold | null = null;
  private endPreparation: () => void = () => undefined;

  constructor(private readonly onChange: () => void) {}

  /** Never rejects; null while the holder only prepares. */
  get activeRun(): Promise<void> | null {
    return this.run;
  }

  set activeRun(run: Promise<void> | null) {
    this.run = run;
    this.endPreparation();
  }

  get isHeld(): boolean {
    return this.holder !== null;
  }

  get heldForMs(): number {
    return this.holder ? Date.now() - this.holder.acquiredAt : 0;
  }

  get isStuck(): boolean {
    return this.heldForMs > STUCK_AFTER_MS && !areRowsComingIn();
  }

  acquire(): LockHold {
    const hold = { acquiredAt: Date.now() };
    this.holder = hold;
    this.preparation = new Promise((resolve) => {
      this.endPreparation = resolve;
    });
    this.onChange();
    return hold;
  }

  isHeldBy(hold: LockHold): boolean {
    return this.holder === hold;
  }

  release(hold: LockHold): void {
    if (this.holder === hold) this.takeAway();
  }

  takeAway(): void {
    this.activeRun = null;
    if (!this.holder) return;
    this.holder = null;
    this.onChange();
  }
}
