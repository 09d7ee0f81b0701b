// One sync at a time. The holder keeps its hold and asks after each wait whether it still counts: a sync that was given
// up never touches the lock of the one that took its place.

import { SYNC_HARD_TIMEOUT_MS, WATCHDOG_LATE_GRACE_MS } from '../../../config/constants';

/** No sync runs longer: its watchdog ends it earlier. */
export const STUCK_AFTER_MS = SYNC_HARD_TIMEOUT_MS + WATCHDOG_LATE_GRACE_MS;

export interface LockHold {
  readonly acquiredAt: number;
}

export class SyncLock {
  /** Never rejects; null while the holder only prepares. */
  activeRun: Promise<void> | null = null;
  private holder: LockHold | null = null;

  constructor(private readonly onChange: () => void) {}

  get isHeld(): boolean {
    return this.holder !== null;
  }

  get heldForMs(): number {
    return this.holder ? Date.now() - this.holder.acquiredAt : 0;
  }

  acquire(): LockHold {
    const hold = { acquiredAt: Date.now() };
    this.holder = hold;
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
