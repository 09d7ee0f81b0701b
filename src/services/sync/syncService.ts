// The one place that decides when the sync engine runs, and through which the interface asks for a sync, hears how it
// goes and learns whether the server can be reached.

import { isE2eSyncDisabled } from '../../config/e2eMode';
import { isDatabaseClosedError } from '../../database/base/openFailures';
import { logger } from '../../ground/logger/logger';
import { settleWithin } from '../../shared/time/waiting';
import { BackdatedSync } from './backfill/BackdatedSync';
import { ConnectivityTracker } from './connectivity/ConnectivityTracker';
import { countUnsyncedWork } from './countUnsyncedWork';
import { incompleteTableCount } from './cycle/incompleteTableCount';
import { lastPullRefusal, lastPullRefusalEmail, lastPullRefusalLinkSent } from './cycle/pullRefusal';
import { onSyncPhase } from './cycle/syncPhases';
import { lastPullPhase } from './pull/lastPullPhase';
import { MutationPush } from './scheduler/MutationPush';
import { pushBeforeLogout } from './scheduler/pushBeforeLogout';
import { SchedulerState } from './scheduler/SchedulerState';
import { SyncRunner } from './scheduler/SyncRunner';
import type { SyncStatus } from './scheduler/SyncStatus';
import { SyncTriggers } from './scheduler/SyncTriggers';
import { cancelInFlightSync } from './status/cancellation';

export type { SyncStatus } from './scheduler/SyncStatus';

const log = logger.child('SyncService');

export class SyncService {
  private readonly state = new SchedulerState();
  private readonly connectivity = new ConnectivityTracker({
    isPaused: () => this.state.isPaused,
    onLinkDown: (wasUp) => this.followLinkDown(wasUp),
    onReconnect: () => void this.triggers.syncThenResume('reconnect', 'reconnect'),
  });
  private readonly mutationPush = new MutationPush(this.state, this.connectivity);
  private readonly runner = new SyncRunner(this.state, this.connectivity, this.mutationPush);
  private readonly backdated = new BackdatedSync(this.state, this.connectivity, this.mutationPush);
  private readonly triggers = new SyncTriggers(this.state.feed, this);

  constructor() {
    onSyncPhase(this.state.feed.followPhase);
  }

  // --- Asking for a sync ------------------------------------------------------------------------------

  /**
   * The reason stands in logs; "manual" also retries changes that were held back. Resolves when the sync, or the
   * decision not to run one, is over: the status tells how it went.
   */
  sync(reason?: string, sendsSupportCopy = false): Promise<void> {
    return this.runner.sync(reason, sendsSupportCopy);
  }

  /** Whatever writes a row asks for it. */
  pushAfterMutation(): void {
    this.mutationPush.request();
  }

  /** Resolves once no push after a write runs. */
  waitForPushSettled(): Promise<void> {
    return this.mutationPush.running;
  }

  /** Rejects while anything is left unsynced. No sync starts afterwards until `resume` or `reset`. */
  async syncBeforeLogout(): Promise<void> {
    this.stopPeriodicSync();
    await pushBeforeLogout(this.state);
  }

  /** Resolves when the sync that runs, or is about to, has settled or the time has passed. */
  async waitForSyncSettled(timeoutMs?: number): Promise<void> {
    const { lock } = this.state;
    const settled = lock.activeRun ?? lock.preparation.then(() => lock.activeRun);
    await (timeoutMs === undefined ? settled : settleWithin(settled, timeoutMs));
  }

  readonly syncBackdated = this.backdated.syncBackdated;
  readonly resumePendingBackdatedSync = this.backdated.resumePendingBackdatedSync;

  // --- Running by itself --------------------------------------------------------------------------------

  startPeriodicSync(): void {
    if (this.triggers.isStarted) return;
    this.connectivity.start();
    this.triggers.start();
  }

  /** A sync that runs goes on. */
  stopPeriodicSync(): void {
    this.connectivity.stop();
    this.triggers.stop();
    this.runner.cancelDatabaseRetry();
    this.state.feed.clearTimers();
    this.mutationPush.cancelRetry();
  }

  readonly onAppForeground = this.triggers.onAppForeground;

  get paused(): boolean {
    return this.state.isPaused;
  }

  pause(): void {
    this.state.isPaused = true;
    this.stopPeriodicSync();
  }

  /** Starts nothing by itself, and leaves it off for a test harness that switched syncing off. */
  resume(): void {
    this.state.isPaused = isE2eSyncDisabled();
  }

  /** For another account: cancels what runs, and forgets everything but the listeners of the status. */
  reset(): void {
    this.stopPeriodicSync();
    const { feed, lock } = this.state;
    if (lock.activeRun) cancelInFlightSync();
    feed.reset();
    this.connectivity.reset();
    this.mutationPush.reset();
    this.state.isPaused = isE2eSyncDisabled();
    lock.takeAway();
  }

  // --- Status -------------------------------------------------------------------------------------------

  readonly onStatusChange = this.state.feed.onStatusChange;
  readonly onStaleChange = this.state.feed.onStaleChange;

  getStatus(): SyncStatus {
    return this.state.feed.status;
  }

  get syncInFlight(): boolean {
    return this.state.lock.isHeld;
  }

  getLastSyncTimestamp(): string | null {
    return this.state.feed.getLastSyncTimestamp();
  }

  isDataStale(): boolean {
    return this.state.feed.isDataStale();
  }

  /** For callers outside this program. */
  getLastPullRecordCount(): number {
    return lastPullPhase.timings?.recordCount ?? 0;
  }

  readonly getIncompleteTableCount = incompleteTableCount;
  readonly getPullRefusal = lastPullRefusal;
  readonly getPullRefusalEmail = lastPullRefusalEmail;
  readonly getPullRefusalLinkSent = lastPullRefusalLinkSent;

  /** Null when it can't be told. */
  async getPendingChangeCount(): Promise<number | null> {
    try {
      return await countUnsyncedWork();
    } catch (error) {
      if (isDatabaseClosedError(error)) {
        log.note('getPendingChangeCount: the database is closed — pending count unknown', error);
      } else {
        log.warn('getPendingChangeCount failed — pending count unknown', error);
      }
      return null;
    }
  }

  // --- Connectivity ---------------------------------------------------------------------------------------

  readonly getIsOnline = this.connectivity.getIsOnline;
  readonly getIsReachable = this.connectivity.getIsReachable;
  readonly onConnectivityChange = this.connectivity.onConnectivityChange;
  readonly onReachabilityChange = this.connectivity.onReachabilityChange;
  readonly canReachServer = this.connectivity.canReachServer;
  readonly refreshConnectivity = this.connectivity.refreshConnectivity;
  readonly linkReadsDown = this.connectivity.linkReadsDown;

  private followLinkDown(wasUp: boolean): void {
    this.state.feed.set('offline');
    if (!wasUp || !this.state.lock.activeRun) return;
    log.info('network went offline mid-sync, cancelling active sync');
    cancelInFlightSync();
  }
}

export const syncService = new SyncService();
