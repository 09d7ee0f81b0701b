// Downloads earlier history: by hand from the settings, or in the background what a checkpoint owes. A run holds the
// same lock as a sync. One that fails goes on later; one that its user cancels gives back what was owed before it.

import type { AccountKey } from '../../../config/environmentKeys';
import { isDatabaseClosedError } from '../../../database/base/openFailures';
import { databaseService } from '../../../database/databaseService';
import { getAccountKey } from '../../../ground/environment/environments';
import { logger } from '../../../ground/logger/logger';
import { beginLongOperation } from '../../../ground/logger/longOperations';
import { preferencesStorage } from '../../../ground/storage/preferencesStorage';
import { SyncCancelledError } from '../../../shared/calls/SyncCancelledError';
import { isAccountFrozen } from '../../accounts/records/frozenAccounts';
import { REMOVED_ACCESS_MESSAGE } from '../../accounts/records/removedAccess';
import { reconcileStoredBearer } from '../../auth/credentials/reconcileStoredBearer';
import { rememberCycleSubject } from '../../auth/identity/cycleSubject';
import { getDeadSessionMode } from '../../auth/identity/deadSessionMode';
import { SlotIdentityMismatchError } from '../../auth/identity/identityErrors';
import { SignInNeededError } from '../../auth/identity/SignInNeededError';
import { readSlotIdentity, type SlotVerdict } from '../../auth/identity/slotIdentity';
import { connectivityMonitor } from '../../http/connectivityMonitor';
import { isForbiddenStatus } from '../../http/requestErrors';
import type { ConnectivityTracker } from '../connectivity/ConnectivityTracker';
import { lastPullRefusal } from '../cycle/pullRefusal';
import { loadSyncEngine } from '../loadSyncEngine';
import type { BackdatedPullProgress, BackdatedPullResult } from '../pull/owed/runBackdatedPull';
import { repairAfterPull } from '../repair/repairAfterPull';
import type { MutationPush } from '../scheduler/MutationPush';
import type { SchedulerState } from '../scheduler/SchedulerState';
import type { LockHold } from '../scheduler/SyncLock';
import { isRunningStatus } from '../scheduler/SyncStatus';
import { clearActiveSyncController, setActiveSyncController } from '../status/cancellation';
import { isNotAuthenticated } from '../status/failureKinds';
import { BackfillRecord } from './BackfillRecord';
import { type BackdatedCheckpoint, readBackfillCheckpoint } from './backfillCheckpoint';

type ProgressListener = (progress: BackdatedPullProgress) => void;

/**
 * A class of its own lets `run` show the status `offline` and `logResumeFailure` treat the case as
 * a delay, not a fault.
 */
class OfflineError extends Error {
  override readonly name = 'OfflineError';

  constructor() {
    super('You appear to be offline. Check your connection and try again.');
  }
}

const log = logger.child('SyncService');

/**
 * The lock's hold decides who may touch the shared state. It can pass to someone else during an
 * `await`, so a run that has lost it leaves the feed, the lock and the deferred pushes alone.
 */
export class BackdatedSync {
  constructor(
    private readonly state: SchedulerState,
    private readonly connectivity: ConnectivityTracker,
    private readonly mutationPush: MutationPush,
  ) {}

  /** Rejects with a message for the user when the run can't start or fails as a whole. */
  readonly syncBackdated = async (
    fromDateIso: string,
    tableCounts: Record<string, number>,
    onProgress: ProgressListener,
    signal: AbortSignal,
    completedTables?: readonly string[],
    monthsOfData?: number,
    monthsUpTo?: number,
  ): Promise<BackdatedPullResult> => {
    // The list of completed tables is copied, so the record doesn't share an array with the
    // caller; undefined stays undefined.
    const checkpoint: BackdatedCheckpoint = {
      fromDateIso,
      tableCounts,
      completedTables: completedTables && [...completedTables],
      monthsOfData,
      monthsUpTo,
    };
    return this.run(checkpoint, onProgress, signal, true);
  };

  /** Goes on with what is owed, when it can. Rejects only when the preferences can't be read. */
  readonly resumePendingBackdatedSync = async (): Promise<void> => {
    await preferencesStorage.init();
    const checkpoint = await readBackfillCheckpoint();
    if (!checkpoint) return;
    const { lock, isBlocked } = this.state;
    // Where `syncBackdated` would reject, a resume leaves the checkpoint as it is and returns. The
    // last refusal counts here alone: a run by hand may ask the server again.
    const mayRun =
      !isBlocked &&
      !lock.isHeld &&
      this.connectivity.getIsOnline() &&
      databaseService.isReady() &&
      !isAccountFrozen(getAccountKey()) &&
      lastPullRefusal() === null;
    if (!mayRun) {
      log.info('[sync] backdated checkpoint found but preconditions not met — deferring to next launch');
      return;
    }
    const { fromDateIso, completedTables = [] } = checkpoint;
    log.info(
      `[sync] resuming interrupted backdated sync from ${fromDateIso} (${completedTables.length} tables already done)`,
    );
    try {
      // Nobody aborts this signal, but the run can still be cancelled through the controller that
      // `run` registers. `record.fail` then gets false, as for a failure. Tables that failed
      // singly come back in `failures` and don't reject.
      const { failures } = await this.run(checkpoint, () => undefined, new AbortController().signal, false);
      log.info(`[sync] resumed backdated sync finished — failures=${failures.length}`);
    } catch (error) {
      logResumeFailure(error);
    }
  };

  // --- One run ----------------------------------------------------------------------------------------

  private async run(
    checkpoint: BackdatedCheckpoint,
    onProgress: ProgressListener,
    callerSignal: AbortSignal,
    isByHand: boolean,
  ): Promise<BackdatedPullResult> {
    // Read once, before the first `await`, so the checks, the identity and the record all refer to
    // the same account.
    const accountKey = getAccountKey();
    this.refuseUnlessReady(accountKey);
    const { lock, feed } = this.state;
    // No `await` lies between the check of the lock and this line, so no second run can slip in
    // between.
    const hold = lock.acquire();
    this.state.lastError = null;
    const record = new BackfillRecord(accountKey, checkpoint);
    let verdict: SlotVerdict;
    try {
      verdict = await this.prepare(accountKey, hold);
      feed.set('pullingChanges');
      log.info(`[sync] starting backdated sync from ${checkpoint.fromDateIso}`);
      await record.begin(isByHand);
      // The lock may have changed hands while the record was being written. What `begin` changed
      // is then given back before the run ends as cancelled.
      if (!lock.isHeldBy(hold)) {
        await record.giveBack();
        throw new SyncCancelledError();
      }
    } catch (error) {
      // If someone else holds the lock by now, the status and the deferred pushes are theirs to
      // handle; this run just passes its error on.
      if (lock.isHeldBy(hold)) {
        lock.release(hold);
        // Without this the feed would stay at `pullingChanges` after a failed start. A status that
        // isn't a running one is kept.
        if (error instanceof OfflineError) feed.set('offline');
        else if (isRunningStatus(feed.status)) feed.set('idle');
        this.mutationPush.drainDeferred();
      }
      throw error;
    }

    // A controller of its own joins two ways to cancel: the caller's signal and the registered
    // active controller.
    const controller = new AbortController();
    const cancel = () => controller.abort();
    callerSignal.addEventListener('abort', cancel);
    // A signal that was aborted during the preparation doesn't fire its event again, so the
    // listener alone would miss it.
    if (callerSignal.aborted) cancel();
    setActiveSyncController(controller);
    if (verdict.kind === 'match') rememberCycleSubject(controller.signal, verdict.slot);

    const outcome = this.pull(record, onProgress, controller.signal).finally(async () => {
      callerSignal.removeEventListener('abort', cancel);
      clearActiveSyncController(controller);
    });
    // `outcome` is used twice: here its end is noted, and below the caller gets its result or
    // error. An error while noting it becomes a warning, so `finish` still runs and a good result
    // isn't lost.
    const run = outcome
      .then(
        (result) => this.settle(record, result),
        () => record.fail(callerSignal.aborted),
      )
      .catch((error) => log.warn('[sync] the end of a backdated sync could not be noted', error))
      .then(() => this.finish(hold));
    lock.activeRun = run;
    // The caller hears of the end only after the record is written and `finish` has run, so a new
    // run can start right away. If the pull failed, the return below then rejects with its error.
    await run;
    return outcome;
  }

  /**
   * Throws before the lock is taken, so there is nothing to undo. The order decides which message
   * is shown: a paused sync without a session says that it is paused.
   */
  private refuseUnlessReady(accountKey: AccountKey): void {
    if (this.state.isPaused) throw new Error('Sync is paused');
    if (getDeadSessionMode()) throw new SignInNeededError();
    if (this.state.lock.isHeld) throw new Error('A sync is already in progress');
    if (!databaseService.isReady()) throw new Error('Database is not ready');
    if (isAccountFrozen(accountKey)) throw new Error(REMOVED_ACCESS_MESSAGE);
  }

  /**
   * Checks the hold after each `await`. A run that was overtaken while it looked for the network
   * therefore ends as cancelled, not as offline.
   */
  private async prepare(accountKey: AccountKey, hold: LockHold): Promise<SlotVerdict> {
    const { lock } = this.state;
    const throwIfTakenOver = () => {
      if (!lock.isHeldBy(hold)) throw new SyncCancelledError();
    };
    const isOnline = await this.isOnline();
    throwIfTakenOver();
    if (!isOnline) throw new OfflineError();
    const verdict = await readSlotIdentity(accountKey);
    throwIfTakenOver();
    await reconcileStoredBearer(verdict, accountKey);
    throwIfTakenOver();
    // A foreign identity stops the run before the record is begun, so the checkpoint remains as it
    // was.
    if (verdict.kind === 'foreign') {
      log.note('backdated sync refused — the credential slot holds another identity');
      throw new SlotIdentityMismatchError(accountKey, verdict.slotIdentity, verdict.canRepoint);
    }
    return verdict;
  }

  /** What can't be told counts as online: the pull will see. */
  private async isOnline(): Promise<boolean> {
    try {
      // The `await` in the return is needed: without it a rejection would get past this `catch`.
      return await this.connectivity.verifyOnline(await connectivityMonitor.read());
    } catch {
      return true;
    }
  }

  private async pull(
    record: BackfillRecord,
    onProgress: ProgressListener,
    signal: AbortSignal,
  ): Promise<BackdatedPullResult> {
    const startedAt = Date.now();
    const endLongOperation = beginLongOperation('backdated_pull');
    // Null tells a pull that broke off from one without failures: the log shows `n/a` for the
    // first and 0 for the second.
    let failureCount: number | null = null;
    try {
      const { fromDateIso, tableCounts, completedTables, monthsOfData, monthsUpTo } = record.checkpoint;
      const { runBackdatedPull } = await loadSyncEngine();
      const result = await runBackdatedPull(fromDateIso, tableCounts, signal, onProgress, {
        skipTables: [...(completedTables ?? [])],
        monthsOfData,
        monthsUpTo,
        onTableComplete: async (table) => {
          // A table that completes after the abort isn't noted as done.
          if (!signal.aborted) await record.completeTable(table);
        },
      });
      failureCount = result.failures.length;
      return result;
    } catch (thrown) {
      // A database that was closed during a cancelled run is a result of the cancel, so it is
      // reported as one. The same error without an abort stays a fault.
      const error = signal.aborted && isDatabaseClosedError(thrown) ? new SyncCancelledError() : thrown;
      this.logPullFailure(error);
      throw error;
    } finally {
      endLongOperation();
      const seconds = Math.round((Date.now() - startedAt) / 1000);
      log.info(`[sync] backdated sync finished — duration=${seconds}s, failures=${failureCount ?? 'n/a'}`);
    }
  }

  private logPullFailure(error: unknown): void {
    if (error instanceof SyncCancelledError) {
      log.info('backdated sync cancelled');
    } else if (error instanceof SlotIdentityMismatchError) {
      log.note('backdated sync stopped — the bearer changed hands mid-run');
    } else {
      // Reached neither by a cancel nor by a change of identity, so these leave `lastError` null,
      // as `run` set it. A refusal is kept here, but logged as a note.
      this.state.lastError = error;
      log[isRefusal(error) ? 'note' : 'error']('backdated sync error:', error);
    }
  }

  /**
   * Notes first what is still owed, so a later failure can't lose it. Failed statistics are
   * ignored and the repair still runs; a failed repair ends as a warning in `run`.
   */
  private async settle(record: BackfillRecord, result: BackdatedPullResult): Promise<void> {
    await record.settle(result.failures);
    await databaseService.refreshPlannerStatistics('historyBackfill').catch(() => undefined);
    await repairAfterPull('history backfill');
  }

  /**
   * Releases the lock before the deferred pushes are started. After a takeover it does nothing,
   * since the status then belongs to the new holder.
   */
  private finish(hold: LockHold): void {
    const { lock, feed } = this.state;
    if (!lock.isHeldBy(hold)) return;
    lock.release(hold);
    if (isRunningStatus(feed.status)) feed.set('idle');
    this.mutationPush.drainDeferred();
  }
}

/**
 * The last stop for errors of a resumed run, which has no caller to show them to. The cases that
 * merely wait are kept below the level `error`.
 */
function logResumeFailure(error: unknown): void {
  if (error instanceof SyncCancelledError) {
    log.info('[sync] resumed backdated sync cancelled');
  } else if (error instanceof OfflineError) {
    log.note('[sync] backdated checkpoint found but the device is offline — deferring');
  } else if (error instanceof SlotIdentityMismatchError) {
    log.note('[sync] backdated checkpoint found but the credential slot holds another identity — deferring');
  } else {
    log[isRefusal(error) ? 'note' : 'error']('[sync] resumed backdated sync failed:', error);
  }
}

/** The person has to sign in, or to be let in: no fault of the program. */
const isRefusal = (error: unknown): boolean => isForbiddenStatus(error) || isNotAuthenticated(error);
