// Sends the rows of a push tier by tier. Rows of one tier go out at once; what depends on a row that didn't reach the
// server waits for a later push. On the platform path tiers that don't depend on each other share one request.

import { dependentTablesOf, PUSH_PARENT_TABLES } from '../../../database/syncedTables';
import type { PendingChange } from '../../../database/types';
import { logger } from '../../logger/logger';
import { BREADCRUMB_ONLY } from '../../logger/logRecord';
import { emitSyncPhase } from '../cycle/syncPhases';
import { closePushWave, createPushWave, type PushWave } from './brevanPushBatches';
import { BREVAN_PUSH_CHUNK_SIZE } from './brevanPushClient';
import { HeldTrials } from './HeldTrials';
import type { PushContext } from './PushContext';
import type { PushPlan } from './planPush';
import { pushInParts } from './pushInParts';
import { type PushLanes, scheduleNextParkedRetry } from './pushLanes';
import { pushPart } from './pushPart';
import { type PushRun, wakePushWaiters } from './pushRuns';
import {
  dependentTablesToDefer,
  GOAL_DELETE_SESSION_PRIORITY,
  HELD_SUBMITTED_ASSIGNMENT_PRIORITY,
  isParked,
  LOOKUP_SENSITIVE_SESSION_TABLES,
  SESSION_OBSERVATION_TABLES,
  SESSION_SHELL_TABLES,
} from './pushTables';
import { type RowPushResult, rowKeyOf } from './pushTypes';
import { STUCK_ATTEMPTS } from './reportFailingRows';

/**
 * A run of neighbouring attempted rows with the same priority.
 */
interface Tier {
  priority: number;
  rows: PendingChange[];
}

/**
 * The outcomes stand in the order of the rows: processTier pairs them by index, so neither list
 * may be filtered or sorted on its own.
 */
interface SentTier extends Tier {
  settled: Promise<PromiseSettledResult<RowPushResult>[]>;
}

interface Attempt {
  change: PendingChange;
  result: RowPushResult;
}

const log = logger.child('Sync');
const isInsert = ({ operation }: PendingChange): boolean => operation === 'insert';
const isOf =
  (...tables: readonly string[]) =>
  ({ tableName }: PendingChange): boolean =>
    tables.includes(tableName);

export class TierPush {
  /** Ids of queue rows. */
  readonly pushedIds = new Set<string>();
  /**
   * Rows that were handed over for sending, whether or not the server took them.
   */
  readonly dispatchedIds = new Set<string>();
  /**
   * Parked rows count in neither number. A transient failure with a local fault counts among the
   * others.
   */
  transientFailures = 0;
  otherFailures = 0;

  /**
   * Grows during the push and is never emptied: once a table is in here, no further row of it is
   * sent by this push.
   */
  private readonly deferredTables = new Set<string>();
  private readonly trials: HeldTrials;
  /**
   * What was held before the first tier went out. isHeldFromTheStart answers from this, not from
   * the live state, which also holds what failed on the way.
   */
  private initially: { deferredTables: ReadonlySet<string>; trials: HeldTrials };
  /**
   * Set by the first deferred lookup of a lookup-sensitive session table; from then on submitted
   * rows stay back.
   */
  private hasDeferredLookup = false;
  private hasUsedRetryLane = false;
  /**
   * Index of the first attempted row that has not had its turn. It only moves forward, so a row
   * that is held back gets no second turn in this push.
   */
  private position = 0;

  constructor(
    private readonly context: PushContext,
    private readonly plan: PushPlan,
    private readonly lanes: PushLanes,
    private readonly run: PushRun,
  ) {
    this.trials = new HeldTrials(plan.candidates);
    this.initially = { deferredTables: new Set(), trials: this.trials };
  }

  async pushAll(): Promise<void> {
    // Has to come before the first tier, or rows could go out whose parents were left out of this
    // push.
    await this.deferDependentsOfUnattempted();
    while (this.position < this.lanes.attempted.length) {
      if ((await this.pushTierWave()) === 'stop') return;
    }
  }

  /** The row waits because a row that wasn't tried in this push is missing on the server. */
  isHeldFromTheStart(change: PendingChange): boolean {
    const { deferredTables, trials } = this.initially;
    if (deferredTables.has(change.tableName) || trials.has(change)) return true;
    return (
      this.plan.submittedIds.has(change.id) &&
      (trials.isSessionMarked(change.recordId) ||
        SESSION_OBSERVATION_TABLES.some((table) => deferredTables.has(table)))
    );
  }

  private async deferDependentsOfUnattempted(): Promise<void> {
    // Only inserts matter here: a row whose update or delete is left out is not missing on the
    // server for that reason.
    const inserts = this.lanes.unattempted.filter(isInsert);
    this.defer(
      dependentTablesToDefer(
        inserts.map(({ tableName }) => tableName),
        true,
      ),
    );
    this.defer(await this.trials.holdOfPromptLevels(inserts.filter(isOf('kvt_promptlevel'))));
    this.defer(await this.trials.holdUnderObservations(inserts.filter(isOf('msemr_observation'))));
    // Copies, because the table set and the trials both go on changing while tiers are sent and
    // judged.
    this.initially = { deferredTables: new Set(this.deferredTables), trials: this.trials.copy() };
  }

  private async pushTierWave(): Promise<'stop' | 'continue'> {
    const { signal, beforeWrite } = this.context;
    // Comes before the look at the signal, so that waiters also hear of the last wave when the
    // push is stopped.
    this.updateOwedRows();
    if (signal.aborted) return 'stop';
    const wave = createPushWave(beforeWrite);
    const sent: SentTier[] = [];
    try {
      await this.stackTiers(wave, sent);
    } catch (error) {
      // The tiers already sent are waited for before the error goes up, so their requests don't
      // outlive the push unnoticed.
      void closePushWave(wave, false);
      await Promise.all(sent.map(({ settled }) => settled));
      throw error;
    }
    // Closed before the outcomes are awaited, and with false after an abort. The wait is for the
    // outcomes, not for the closing.
    void closePushWave(wave, !signal.aborted);
    await Promise.all(sent.map(({ settled }) => settled));
    let verdict: 'stop' | 'continue' = 'continue';
    // A stop doesn't end the loop: the other tiers of the wave have been sent too, and their
    // results must still be recorded.
    for (const tier of sent) if ((await this.processTier(tier)) === 'stop') verdict = 'stop';
    return verdict;
  }

  /** Whoever waits for one of this push's rows need not wait for those that are through. */
  private updateOwedRows(): void {
    // Everything before the position is released, including rows that were held back: this push
    // won't send them any more.
    this.run.owes = new Set(this.lanes.attempted.slice(this.position).map(rowKeyOf));
    wakePushWaiters();
  }

  // --- Sending --------------------------------------------------------------------------------------

  private async stackTiers(wave: PushWave, sent: SentTier[]): Promise<void> {
    // Tables with an insert or delete in this wave, for mayJoin.
    const stackedTables = new Set<string>();
    for (let tier = this.nextTier(); tier.rows.length > 0; tier = this.nextTier()) {
      // Asked again for each tier, since the connection may have changed during the awaits of the
      // tier before.
      this.context.beforeWrite();
      // Leaves before the position moves, so the refused tier opens the next wave. The first tier
      // isn't asked, which guarantees progress.
      if (sent.length > 0 && !this.mayJoin(tier, sent, stackedTables)) return;
      // Counts the whole tier, also the rows that sendableRows is about to hold back; otherwise a
      // fully held tier would come round forever.
      this.position += tier.rows.length;
      const rows = await this.sendableRows(tier);
      if (rows.length === 0) continue;
      // The next retry is scheduled once per push, and only when a row of the retry lane really
      // goes out.
      if (this.lanes.isRetryDue && !this.hasUsedRetryLane && rows.some(this.lanes.isOnRetryLane)) {
        this.hasUsedRetryLane = true;
        scheduleNextParkedRetry();
      }
      log.info(`pushing tier ${tier.priority} — ${rows.length} change(s) concurrently`);
      // Session shell rows travel outside the shared wave and end the stacking, so later tiers are
      // chosen after their outcome is known.
      const staysInWave = !rows.some(isOf(...SESSION_SHELL_TABLES));
      // Only the first tier of a wave can be this large, as mayJoin keeps the sum within the chunk
      // size. Its parts report progress themselves, and nothing is stacked on top.
      if (staysInWave && rows.length > BREVAN_PUSH_CHUNK_SIZE) {
        const settled = pushInParts(rows, this.context, {
          onDispatch: (part) => this.noteDispatched(part),
          onPushed: (part) => this.notePushed(part),
        });
        sent.push({ priority: tier.priority, rows, settled });
        return;
      }
      const { areInWave, outcomes } = pushPart(rows, this.context, staysInWave ? wave : null);
      this.noteDispatched(rows);
      sent.push({ priority: tier.priority, rows, settled: outcomes });
      // Updates are left out: they neither create nor remove a row that a later tier may refer to.
      for (const change of rows) if (change.operation !== 'update') stackedTables.add(change.tableName);
      // If the part didn't end up in the wave, the next tier must not be stacked on it and waits
      // for its outcome.
      if (!staysInWave || !(await areInWave)) return;
    }
  }

  private noteDispatched(rows: readonly PendingChange[]): void {
    for (const { id } of rows) this.dispatchedIds.add(id);
  }

  private nextTier(): Tier {
    // Relies on the attempted rows being sorted by priority. With priorities 1, 1, 2 and the
    // position at 0 the end moves to 2 and the first two rows form the tier. The position itself
    // is moved by stackTiers; an empty tier means that no rows are left.
    const { attempted } = this.lanes;
    const first = attempted[this.position];
    if (!first) return { priority: 0, rows: [] };
    const priority = this.priorityOf(first);
    let end = this.position;
    for (let next = attempted[end]; next && this.priorityOf(next) === priority; next = attempted[end])
      end += 1;
    return { priority, rows: attempted.slice(this.position, end) };
  }

  /** Rows of one request are applied in order, but a row must not travel with a new one that it may refer to. */
  private mayJoin({ rows }: Tier, sent: readonly SentTier[], stackedTables: ReadonlySet<string>): boolean {
    if (rows.some(isOf(...SESSION_SHELL_TABLES))) return false;
    // These rows depend on the fate of others. isSendable looks that up in pushedIds, which is
    // filled after a wave is judged, so they can't share one with what they wait for.
    if (rows.some(({ id }) => this.plan.goalDeletes.has(id) || this.plan.newGoals.has(id))) return false;
    // A table without an entry among the parent tables joins only while nothing but updates is
    // stacked.
    if (stackedTables.size > 0 && rows.some(({ tableName }) => !(tableName in PUSH_PARENT_TABLES)))
      return false;
    const dependents = dependentTablesOf(stackedTables);
    if (stackedTables.has('kvt_promptlevel')) dependents.add('kvt_goaltargetobservation');
    if (rows.some(({ tableName }) => dependents.has(tableName))) return false;
    // Counts the new tier before held rows are taken out. If the chunk size were 50, 30 stacked
    // rows would admit a tier of 20 but not one of 21.
    const stackedCount = sent.reduce((count, tier) => count + tier.rows.length, 0);
    return stackedCount + rows.length <= BREVAN_PUSH_CHUNK_SIZE;
  }

  private async sendableRows({ priority, rows }: Tier): Promise<PendingChange[]> {
    const waitsForData =
      priority === HELD_SUBMITTED_ASSIGNMENT_PRIORITY || priority === GOAL_DELETE_SESSION_PRIORITY;
    // Both priorities wait for the session's observations: once one of those tables is deferred,
    // the whole tier stays back.
    if (waitsForData && SESSION_OBSERVATION_TABLES.some((table) => this.deferredTables.has(table))) return [];
    const sendable = new Set(rows.filter((change) => this.isSendable(change)));
    const promptLevels = rows.filter(isInsert).filter(isOf('kvt_promptlevel'));
    // New prompt levels that stay behind will be missing on the server, so what hangs on them is
    // held now. Those that are sent are judged by their result later.
    this.defer(await this.trials.holdOfPromptLevels(promptLevels.filter((change) => !sendable.has(change))));
    // A Set keeps insertion order, so the rows still go out in the order of the queue.
    return [...sendable];
  }

  private isSendable(change: PendingChange): boolean {
    const { goalDeletes, newGoals, sessionDeletes, submittedIds } = this.plan;
    const { sweptIds } = this.context;
    if (this.deferredTables.has(change.tableName) || sweptIds.has(change.id) || this.trials.has(change)) {
      return false;
    }
    if (submittedIds.has(change.id)) {
      if (this.hasDeferredLookup || this.trials.isSessionMarked(change.recordId)) return false;
    }
    // The row waits for the queue row of its new goal: it goes only after that one has been
    // pushed.
    const newGoal = newGoals.get(change.id);
    if (newGoal !== undefined && !this.pushedIds.has(newGoal)) return false;
    // Rows that wait for nothing pass, as every() is true for an empty list. A goal delete that
    // waits for 7 and 8 stays back while only 7 is through. A session delete also accepts rows
    // that were swept along with a refused one.
    return (
      [...(goalDeletes.get(change.id) ?? [])].every((id) => this.pushedIds.has(id)) &&
      (sessionDeletes.get(change.id) ?? []).every(({ id }) => this.pushedIds.has(id) || sweptIds.has(id))
    );
  }

  // --- Judging --------------------------------------------------------------------------------------

  private async processTier({ priority, rows, settled }: SentTier): Promise<'stop' | 'continue'> {
    const pushed: PendingChange[] = [];
    const unsent: Attempt[] = [];
    for (const [index, outcome] of (await settled).entries()) {
      const change = rows[index];
      if (!change) continue;
      // A refused row arrives as a result with pushed false. A rejection is an unexpected error
      // and ends the whole push.
      if (outcome.status === 'rejected') throw outcome.reason;
      const { value: result } = outcome;
      if (result.pushed) pushed.push(change);
      else unsent.push({ change, result });
      // Callbacks also run for rows that were not pushed, if their result carries any.
      for (const { run } of result.postPushCallbacks ?? []) run();
    }
    this.notePushed(pushed);
    this.countFailures(unsent);
    await this.deferDependentsOfMissing(priority, unsent);
    return this.judgeFailures(priority, unsent);
  }

  private notePushed(rows: readonly PendingChange[]): void {
    // Parts may have reported these rows already; without a new id no progress is emitted. 40
    // pushed of 200 attempted rows give 0.2, and held rows keep the share below 1.
    const earlierCount = this.pushedIds.size;
    for (const { id } of rows) this.pushedIds.add(id);
    if (this.pushedIds.size === earlierCount) return;
    emitSyncPhase('pushing', this.pushedIds.size / this.lanes.attempted.length);
  }

  private countFailures(unsent: readonly Attempt[]): void {
    for (const { change, result } of unsent) {
      // Stands before the check for parked rows: a parked row with a deferred lookup still holds
      // the submitted ones back.
      if (result.lookupDeferred && isOf(...LOOKUP_SENSITIVE_SESSION_TABLES)(change)) {
        this.hasDeferredLookup = true;
      }
      if (isParked(change)) continue;
      if (result.transient && !result.localFault) this.transientFailures += 1;
      else this.otherFailures += 1;
    }
  }

  /** Rows that are new here, and parents that the server named, are missing there for whatever refers to them. */
  private async deferDependentsOfMissing(priority: number, unsent: readonly Attempt[]): Promise<void> {
    const inserts = unsent.map(({ change }) => change).filter(isInsert);
    const missingParents = unsent.flatMap(({ result }) => result.missingParentTable ?? []);
    const missing = [...inserts.map(({ tableName }) => tableName), ...missingParents];
    this.defer(await this.trials.holdUnderObservations(inserts.filter(isOf('msemr_observation'))));
    if (missing.length > 0) {
      // The second argument turns false when the server itself named the observation table as a
      // missing parent.
      const deferred = dependentTablesToDefer(missing, !missingParents.includes('msemr_observation'));
      this.defer(deferred);
      log.warn(
        `[sync] tier ${priority} left ${missing.length} row(s) off the server — deferring ${deferred.size} dependent table(s) to the next sync cycle`,
        { ...BREADCRUMB_ONLY, deferredTables: [...deferred] },
      );
    }
    this.defer(await this.trials.holdOfPromptLevels(inserts.filter(isOf('kvt_promptlevel'))));
  }

  private async judgeFailures(priority: number, unsent: readonly Attempt[]): Promise<'stop' | 'continue'> {
    // Rows that hold nothing back don't count, nor do those that have reached STUCK_ATTEMPTS, so
    // one stuck row can't block the others at every push. A deferred lookup counts however often
    // it was tried.
    const counted = unsent.filter(
      ({ change, result }) =>
        !result.holdsNothingBack && (change.attempts < STUCK_ATTEMPTS || result.lookupDeferred),
    );
    // Neither transient nor a matter of permission: the push ends after this wave, and later tiers
    // wait for the next one.
    const fresh = counted.filter(({ result }) => !result.transient && !result.notPermitted);
    if (fresh.length > 0) {
      log.warn(
        `[sync] tier ${priority} had ${fresh.length} fresh failure(s) — deferring lower-priority tiers to next sync cycle`,
        BREADCRUMB_ONLY,
      );
      return 'stop';
    }
    if (counted.length === 0) return 'continue';

    const failed = counted.map(({ change }) => change);
    // Inserts were dealt with in deferDependentsOfMissing; this covers observations whose update
    // or delete failed.
    const changed = failed.filter((change) => !isInsert(change));
    this.defer(await this.trials.holdUnderObservations(changed.filter(isOf('msemr_observation'))));
    const failedTables = failed.map(({ tableName }) => tableName);
    const dependents = dependentTablesToDefer(failedTables, true);
    // The failed tables themselves wait too, so a later tier can't send further rows of them.
    this.defer(failedTables);
    this.defer(dependents);
    const isOutOfScope = counted.some(({ result }) => result.notPermitted);
    if (isOutOfScope) {
      const tables = this.lanes.attempted.map(({ tableName }) => tableName);
      // After a refusal for lack of permission, attempted tables without an entry among the parent
      // tables wait as well; the others are still judged by what they depend on.
      this.defer(tables.filter((table) => !(table in PUSH_PARENT_TABLES)));
    }
    log.warn(
      `[sync] tier ${priority} had ${counted.length} transient${isOutOfScope ? ' or out-of-scope' : ''} failure(s) — deferring ${dependents.size} dependent table(s) to next sync cycle`,
      { ...BREADCRUMB_ONLY, deferredTables: [...dependents] },
    );
    return 'continue';
  }

  private defer(tables: Iterable<string>): void {
    for (const table of tables) this.deferredTables.add(table);
  }

  private priorityOf({ id }: PendingChange): number {
    // A row without a planned priority falls into tier 0.
    return this.plan.priorities.get(id) ?? 0;
  }
}
