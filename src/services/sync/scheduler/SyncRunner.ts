// Starts a sync when it may run, watches over it, and does the chores that follow. Its promise doesn't tell how the sync
// went: that is in the status.

import { AppState } from 'react-native';
import { SYNC_HARD_TIMEOUT_MS, WATCHDOG_LATE_GRACE_MS } from '../../../config/constants';
import { databaseService } from '../../../database/databaseService';
import { analyticsService } from '../../../ground/analytics/analyticsService';
import { dataTrace } from '../../../ground/logger/dataTrace';
import { logger } from '../../../ground/logger/logger';
import { BREADCRUMB_ONLY } from '../../../ground/logger/logRecord';
import { beginLongOperation } from '../../../ground/logger/longOperations';
import { endSpanCapped, setCurrentTransaction, startTransaction } from '../../../ground/reporting/tracing';
import { type ConnectivityState, connectivityMonitor } from '../../http/connectivityMonitor';
import type { ConnectivityTracker } from '../connectivity/ConnectivityTracker';
import { areRowsComingIn } from '../cycle/pullCounters';
import { setSyncTraceSpan } from '../cycle/syncTraceSpan';
import { isClientInitialSyncRunning } from '../initial/runClientInitialSync';
import { loadSyncEngine, type SyncEngine } from '../loadSyncEngine';
import { retryHeldChangesNow } from '../push/order/pushLanes';
import { cancelInFlightSync } from '../status/cancellation';
import { runAfterSyncChores } from './afterSyncChores';
import type { MutationPush } from './MutationPush';
import type { SyncRunInfo } from './runReportedCycle';
import type { SchedulerState } from './SchedulerState';
import { type LockHold, STUCK_AFTER_MS } from './SyncLock';
import { isRunningStatus } from './SyncStatus';

const DATABASE_RETRY_MS = 5_000;
/**
 * How long the watchdog waits before it looks again when it finds rows still coming in.
 */
const LOOK_AGAIN_MS = 60_000;

const log = logger.child('SyncService');

/**
 * What prepare hands to run. A queueDepth of 0 may also mean that the queue could not be read.
 */
interface PreparedRun {
  readonly queueDepth: number;
  readonly runCycle: SyncEngine['runReportedCycle'];
}

/**
 * A sync passes mayStart, takes the lock, prepares and runs. The hold it got from the lock stands
 * for it all the way: once the lock has another holder or none, this sync leaves the lock and the
 * status alone.
 */
export class SyncRunner {
  private databaseRetryTimer: ReturnType<typeof setTimeout> | null = null;

  constructor(
    private readonly state: SchedulerState,
    private readonly connectivity: ConnectivityTracker,
    private readonly mutationPush: MutationPush,
  ) {}

  /** Resolves when the sync, or the decision not to run one, is over. Failures are reported, not thrown. */
  async sync(reason = 'unknown', sendsSupportCopy = false): Promise<void> {
    if (reason === 'manual') retryHeldChangesNow();
    const { lock } = this.state;
    // While the scheduler is blocked a stuck sync is left where it is, since no other could take
    // its place.
    if (lock.isStuck && !this.state.isBlocked) {
      await this.endStuckSync(reason);
      // Asks everything anew, because other callers may have waited for the same end. The first to
      // get here takes the lock, and the rest are skipped.
      return this.sync(reason, sendsSupportCopy);
    }
    // Nothing may wait between these questions and the lock.
    if (!this.mayStart(reason)) return;
    const hold = lock.acquire();
    this.state.lastError = null;
    const prepared = await this.prepare(hold);
    if (prepared) await this.run({ reason, sendsSupportCopy, hold, ...prepared });
  }

  cancelDatabaseRetry(): void {
    if (this.databaseRetryTimer !== null) clearTimeout(this.databaseRetryTimer);
    this.databaseRetryTimer = null;
  }

  // --- Before -----------------------------------------------------------------------------------------

  private mayStart(reason: string): boolean {
    const skip = (why: string) => {
      log.info(`sync skipped (${reason}) — ${why}`);
      return false;
    };
    if (this.state.isBlocked) return skip('paused or waiting for a sign-in');
    if (this.state.lock.isHeld) return skip('isSyncing=true');
    if (isClientInitialSyncRunning()) return skip('client initial sync is building the database');
    // Asked last, so that a retry is planned only when nothing but the database stands in the way.
    if (databaseService.isReady()) return true;
    log.info('sync skipped — database not initialized yet, will retry in 5s');
    this.retryWhenDatabaseMayBeReady();
    return false;
  }

  /** Typically the machine slept in the middle of it. */
  private async endStuckSync(reason: string): Promise<void> {
    const { lock, feed } = this.state;
    // Read before anything is ended: once the lock is free, heldForMs is 0 and activeRun is null.
    const { heldForMs, activeRun } = lock;
    log.note(
      `[sync] cancelling zombie sync (running for ${Math.round(heldForMs / 1000)}s — app was suspended mid-sync) ` +
        `so '${reason}' sync can run`,
    );
    analyticsService.logEvent('sync_zombie_recovered', {
      tags: { stuckPhase: feed.phase ?? 'unknown' },
      data: { stuckMs: heldForMs },
    });
    // The holder is still preparing, so there is no cycle to cancel. It finds its hold gone after
    // its current wait and stops there.
    if (!activeRun) {
      lock.takeAway();
      return;
    }
    // The lock is not taken away here: the cancelled run releases it in its own finish, which is
    // why the caller waits for it.
    cancelInFlightSync();
    await activeRun;
  }

  private retryWhenDatabaseMayBeReady(): void {
    // Three syncs asked for within the five seconds share one retry. The field is emptied before
    // that retry starts, so it can plan the next one if the database still isn't ready.
    this.databaseRetryTimer ??= setTimeout(() => {
      this.databaseRetryTimer = null;
      log.info('retrying sync after DB-not-ready delay');
      this.sync('db-ready-retry').catch((error) => log.warn('DB-ready retry sync error:', error));
    }, DATABASE_RETRY_MS);
  }

  /** Gives what the run needs; null when it can't take place after all. */
  private async prepare(hold: LockHold): Promise<PreparedRun | null> {
    const { lock } = this.state;
    // Kept from before the waits, to tell a connection lost during the preparation from one that
    // was already down.
    const wasOnline = this.connectivity.getIsOnline();
    let link: ConnectivityState;
    let runCycle: PreparedRun['runCycle'];
    try {
      link = await connectivityMonitor.read();
    } catch (error) {
      log.warn('the connectivity monitor could not be read in the sync preamble — releasing the lock', error);
      this.giveUp(hold);
      return null;
    }
    // Asked after the waits below as well. Without the hold there is no giveUp either: it would
    // overwrite the status of the successor.
    if (!lock.isHeldBy(hold)) return null;
    const isOnline = await this.connectivity.verifyOnline(link);
    if (!lock.isHeldBy(hold)) return null;
    if (!isOnline) {
      this.giveUp(hold, 'offline');
      return null;
    }
    try {
      runCycle = (await loadSyncEngine()).runReportedCycle;
    } catch (error) {
      log.error('the sync engine could not be loaded — releasing the lock', error);
      // The failure is logged in any case, but lastError belongs to whoever holds the lock now.
      if (!lock.isHeldBy(hold)) return null;
      this.state.lastError = error;
      this.giveUp(hold, 'error');
      return null;
    }
    const queueDepth = await traceQueue();
    if (!lock.isHeldBy(hold)) return null;
    // The check above may be outdated by now, as loading the engine and reading the queue take
    // time.
    if (wasOnline && !this.connectivity.getIsOnline()) {
      log.info('[sync] network went offline during sync preamble — aborting before pull');
      this.giveUp(hold, 'offline');
      return null;
    }
    return { queueDepth, runCycle };
  }

  /** Nothing will push what waited for this sync: it goes by itself. */
  private giveUp(hold: LockHold, status?: 'offline' | 'error'): void {
    // Has to come before drainDeferred: while the lock is held, a push asked for there would only
    // be deferred again.
    this.state.lock.release(hold);
    if (status) this.state.feed.set(status);
    this.mutationPush.drainDeferred();
  }

  // --- The run ----------------------------------------------------------------------------------------

  private async run({
    runCycle,
    ...request
  }: PreparedRun & Omit<SyncRunInfo, 'startedAt' | 'span'>): Promise<void> {
    const { lock, feed } = this.state;
    const { reason, queueDepth, hold } = request;
    // A retry that came due during the run could not push anyway, as the lock is held.
    this.mutationPush.cancelRetry();
    log.info(`[sync] starting sync — reason=${reason}, pendingChanges=${queueDepth}`);
    // The time since hold.acquiredAt is the preamble: a lock taken at 10,000 ms and a start at
    // 12,500 ms give 2,500. The duration logged at the end leaves it out.
    const startedAt = Date.now();
    feed.beginRun();
    const span = startTransaction('sync', 'sync', reason === 'periodic' ? 'sync_periodic' : 'critical', {
      'sync.reason': reason,
      'sync.pending_changes': queueDepth,
      'sync.preamble_ms': startedAt - hold.acquiredAt,
    });
    setSyncTraceSpan(span);
    setCurrentTransaction(span);
    const endTrace = () => {
      setSyncTraceSpan(null);
      setCurrentTransaction(null);
      endSpanCapped(span, startedAt, STUCK_AFTER_MS);
    };
    try {
      if (reason === 'manual') analyticsService.logEvent('sync_started', { data: { queueDepth } });
      feed.set('syncing');
    } catch (error) {
      // finish doesn't exist yet, so the trace and the lock are let go by hand. Otherwise the lock
      // would block other syncs until it counted as stuck.
      endTrace();
      this.giveUp(hold);
      throw error;
    }

    // Armed only after the step that may throw, so that the way out above has no timer to clear.
    const disarmWatchdog = this.armWatchdog();
    const endLongOperation = beginLongOperation('sync_cycle');
    const finish = () => {
      disarmWatchdog();
      endLongOperation();
      // Read before a status that still says running is turned into idle below.
      span.setAttribute('sync.final_status', feed.status);
      endTrace();
      const seconds = Math.round((Date.now() - startedAt) / 1000);
      log.info(`[sync] finished — reason=${reason}, duration=${seconds}s, finalStatus=${feed.status}`);
      // Has to be asked before the release, after which the answer would be no in either case.
      const isCurrent = lock.isHeldBy(hold);
      lock.release(hold);
      runAfterSyncChores(this.state);
      // A sync that was given up has no say in what took its place.
      if (!isCurrent) return;
      if (isRunningStatus(feed.status)) feed.set('idle');
      this.mutationPush.drainDeferred();
    };
    // Both handlers are given to one then, so finish runs once: in a catch behind it, an error
    // from finish itself would call it again.
    const run = runCycle(this.state, this.connectivity, { ...request, startedAt, span }).then(
      finish,
      (error) => {
        log.error('a sync run broke off outside its cycle', error);
        finish();
      },
    );
    // Also ends the lock's preparation, for those who wait for it. The handlers run in a later
    // microtask at the earliest, so finish can't clear the run before it is set.
    lock.activeRun = run;
    await run;
  }

  /** Cancels a sync that takes longer than any should, and gets nothing more. Gives the function that calls it off. */
  private armWatchdog(): () => void {
    // When the timer should fire. Timers stand still while the app is suspended, so firing much
    // later than this shows a suspension.
    let dueAt = Date.now() + SYNC_HARD_TIMEOUT_MS;
    // Stays true once the app has been in the background, even if it has returned since; the
    // timeout is then logged with BREADCRUMB_ONLY.
    let wasInBackground = AppState.currentState === 'background';
    const appState = AppState.addEventListener('change', (now) => {
      if (now === 'background') wasInBackground = true;
    });
    const look = () => {
      if (areRowsComingIn()) {
        // Moves along with the new timer. Measured against the old time, the extra minute would
        // look like suspension.
        dueAt = Date.now() + LOOK_AGAIN_MS;
        timer = setTimeout(look, LOOK_AGAIN_MS);
        return;
      }
      const { phase, phaseStartedAt } = this.state.feed;
      // Firing 600,000 ms late, if that is beyond the grace, adds about 600s of suspension to the
      // message.
      const lateMs = Date.now() - dueAt;
      const wasSuspended = lateMs > WATCHDOG_LATE_GRACE_MS;
      const stuckFor =
        phaseStartedAt > 0 ? `${Math.round((Date.now() - phaseStartedAt) / 1000)}s` : 'unknown';
      const suspension = wasSuspended ? `, incl. ~${Math.round(lateMs / 1000)}s of app suspension` : '';
      log.warn(
        `[sync] hard timeout (15 min) reached — cancelling sync (stuck in phase '${phase ?? 'unknown'}' ` +
          `for ${stuckFor}${suspension})`,
        ...(wasSuspended || wasInBackground ? [BREADCRUMB_ONLY] : []),
      );
      // No further look is planned. The lock stays held until the run ends through finish, or
      // until a later sync finds it stuck.
      cancelInFlightSync();
    };
    let timer = setTimeout(look, SYNC_HARD_TIMEOUT_MS);
    // Reads the variable only when called, so it clears the latest timer, also one that look has
    // set.
    return () => {
      clearTimeout(timer);
      appState?.remove();
    };
  }
}

async function traceQueue(): Promise<number> {
  try {
    const { count, oldestCreatedAt } = await databaseService.getPendingChangeStats();
    if (count > 0 && oldestCreatedAt) {
      const oldestMs = Date.parse(oldestCreatedAt);
      // A date that can't be parsed is reported as an age of -1, which keeps NaN out of the event
      // and can't be taken for a fresh row.
      dataTrace.lossEvent(
        'pending_queue',
        { depth: count, oldest_age_ms: Number.isNaN(oldestMs) ? -1 : Date.now() - oldestMs },
        'info',
      );
    }
    return count;
  } catch {
    // The cycle will tell what is wrong with the database.
    return 0;
  }
}
