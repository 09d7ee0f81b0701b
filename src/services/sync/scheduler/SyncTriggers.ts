// Starts syncs without anybody asking: regularly, when the app opens or comes back, and when the network does.

import {
  FOREGROUND_SYNC_MIN_INTERVAL_MS,
  SYNC_INTERVAL_MS,
  SYNC_STALE_CHECK_INTERVAL_MS,
} from '../../../config/constants';
import { logger } from '../../../ground/logger/logger';
import type { SyncStatusFeed } from './SyncStatusFeed';

/**
 * The work that the triggers start. Rejections of both promises are caught and logged in this
 * class, so none is left unhandled by a timer.
 */
export interface TriggeredWork {
  sync(reason: string): Promise<void>;
  resumePendingBackdatedSync(): Promise<void>;
}

type Interval = ReturnType<typeof setInterval>;

const log = logger.child('SyncService');

export class SyncTriggers {
  private syncInterval: Interval | null = null;
  private staleInterval: Interval | null = null;
  /**
   * True from handing a foreground sync to whenIdle until its callback begins, so that several
   * returns to the app in between start one sync.
   */
  private isForegroundSyncWaiting = false;

  constructor(
    private readonly feed: SyncStatusFeed,
    private readonly work: TriggeredWork,
  ) {}

  get isStarted(): boolean {
    return this.syncInterval !== null;
  }

  /**
   * Expects to be stopped: the two fields hold a single pair of timers, and stop can clear just
   * that pair.
   */
  start(): void {
    this.syncInterval = setInterval(() => void this.syncThenResume('periodic', 'periodic'), SYNC_INTERVAL_MS);
    this.staleInterval = setInterval(() => this.feed.checkStale(), SYNC_STALE_CHECK_INTERVAL_MS);
    // What screens know is from before the account was open.
    this.feed.checkStale();
    // An interval fires first after its full length, so the first sync is started by hand.
    void this.syncThenResume('startup', 'initial periodic');
  }

  /**
   * Ends the two intervals and makes isStarted false. A sync that runs already goes on.
   */
  stop(): void {
    if (this.syncInterval !== null) clearInterval(this.syncInterval);
    if (this.staleInterval !== null) clearInterval(this.staleInterval);
    this.syncInterval = null;
    this.staleInterval = null;
  }

  /** `label` names the sync in the log of its failure. */
  async syncThenResume(reason: string, label: string): Promise<void> {
    // Caught here and not around both calls, so that the backdated sync is resumed even after a
    // failed sync.
    await this.work.sync(reason).catch((error) => log.warn(`${label} sync error:`, error));
    await this.work
      .resumePendingBackdatedSync()
      .catch((error) => log.warn(`${label} backdated resume error:`, error));
  }

  readonly onAppForeground = (): void => {
    if (this.hasJustSynced()) return;
    if (this.isForegroundSyncWaiting) {
      log.info('app foregrounded — a foreground sync is already waiting');
      return;
    }
    log.info('app foregrounded, scheduling sync after interactions');
    this.isForegroundSyncWaiting = true;
    try {
      whenIdle(() => {
        this.isForegroundSyncWaiting = false;
        // Asked a second time, as another sync may have completed while this one waited.
        if (this.hasJustSynced()) return;
        log.info('app foreground — running sync');
        this.work.sync('foreground').catch((error) => log.warn('foreground sync error:', error));
      });
    } catch (error) {
      // The callback will not come, and a flag left true would turn away every later foreground
      // sync.
      this.isForegroundSyncWaiting = false;
      throw error;
    }
  };

  private hasJustSynced(): boolean {
    const ageMs = Date.now() - this.feed.lastCompletedAt;
    // Before the first completed sync lastCompletedAt is 0, which makes the age huge and lets the
    // sync run. A negative age means that the clock was set back, and says nothing about how
    // recent the data is.
    if (ageMs < 0 || ageMs >= FOREGROUND_SYNC_MIN_INTERVAL_MS) return false;
    log.info(`app foregrounded — skipping sync, last one completed ${Math.round(ageMs / 1000)}s ago`);
    return true;
  }
}

/** What the user does first comes first. */
function whenIdle(work: () => void): void {
  if (typeof globalThis.requestIdleCallback === 'function') globalThis.requestIdleCallback(work);
  else setTimeout(work, 0);
}
