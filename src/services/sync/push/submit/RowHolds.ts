// The holds of one direct push on its rows. A row that a sync push has on the wire is shared with it, and sent once that
// push has let go of it or can't land any more.
import { logger } from '../../../../ground/logger/logger';
import {
  acquirePushHold,
  addSharedPushHold,
  isPushHoldActive,
  markPushHoldSent,
  type PushHold,
  releasePushHold,
  waitForOtherPushHolds,
} from '../order/pushHolds';
import { pushHoldWindowMs } from '../rows/sentRows';

const log = logger.child('OstrelDirectPush');

/** Another push took rows over while this one still worked on them: they stay queued for that one. */
export class UploadHoldsTakenOverError extends Error {
  override readonly name = 'UploadHoldsTakenOverError';

  constructor(
    readonly table: string,
    lostCount: number,
    /** A part of the rows had already gone out. */
    readonly afterSent: boolean,
  ) {
    super(`the upload no longer holds ${lostCount} of its ${table} rows: another push took them`);
  }
}

export class RowHolds {
  private readonly holds = new Map<string, PushHold>();
  /** Those of rows that another push had when this one began. */
  private readonly shared = new Set<PushHold>();

  constructor(
    private readonly table: string,
    ids: Iterable<string>,
    generation: number,
  ) {
    const onTakeover = (ageMs: number) =>
      log.warn(`taking over a queue row a push has held for ${Math.round(ageMs / 1000)}s without settling`, {
        table,
      });
    for (const id of new Set(ids)) {
      const own = acquirePushHold(table, id, { generation, onTakeover });
      const hold = own ?? addSharedPushHold(table, id, generation);
      this.holds.set(id, hold);
      if (!own) this.shared.add(hold);
    }
    if (this.shared.size > 0) {
      log.info('sending queue rows a sync push has on the wire', { table, count: this.shared.size });
    }
  }

  async waitForOthers(): Promise<void> {
    await Promise.all([...this.shared].map((hold) => waitForOtherPushHolds(hold, pushHoldWindowMs())));
  }

  /** Throws when another push took a row over. */
  assertHeld(): void {
    this.throwIfLost(isPushHoldActive, false);
  }

  /** To be called right before each request; throws as `assertHeld`. */
  markSent(hasSentBefore: boolean): void {
    this.throwIfLost(markPushHoldSent, hasSentBefore);
  }

  /** For one of the ids that it was made for. */
  of(id: string): PushHold {
    const hold = this.holds.get(id);
    if (!hold) throw new Error(`no hold on the ${this.table} row`);
    return hold;
  }

  /** No other push has had the row since this one began. */
  isAlone(hold: PushHold): boolean {
    return !this.shared.has(hold) && isPushHoldActive(hold);
  }

  release(): void {
    for (const hold of this.holds.values()) releasePushHold(hold);
  }

  private throwIfLost(isHeld: (hold: PushHold) => boolean, hasSentBefore: boolean): void {
    const lost = [...this.holds.values()].filter((hold) => !isHeld(hold));
    if (lost.length > 0) throw new UploadHoldsTakenOverError(this.table, lost.length, hasSentBefore);
  }
}
