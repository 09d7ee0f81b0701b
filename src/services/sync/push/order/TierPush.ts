// Sends the rows of a push tier by tier. Rows of one tier go out at once; what depends on a row that didn't reach the
// server waits for a later push. On the platform path tiers that don't depend on each other share one request.

import type { PendingChange } from '../../../../database/base/types';
import { dependentTablesOf, PUSH_PARENT_TABLES } from '../../../../database/tables/syncedTables';
import { logger } from '../../../../ground/logger/logger';
import { emitSyncPhase } from '../../cycle/syncPhases';
import type { PushContext } from '../PushContext';
import { closePushWave, createPushWave, type PushWave } from '../platform/brevanPushBatches';
import { BREVAN_PUSH_CHUNK_SIZE } from '../platform/brevanPushClient';
import { type RowPushResult, rowKeyOf } from '../pushTypes';
import { STUCK_ATTEMPTS } from '../refusals/reportFailingRows';
import type { PushPlan } from './planPush';
import { pushInChunks } from './pushInChunks';
import { type PushLanes, scheduleNextParkedRetry } from './pushLanes';
import { type PushRun, wakePushWaiters } from './pushRuns';
import { isParked, LOOKUP_SENSITIVE_SESSION_TABLES, SESSION_SHELL_TABLES } from './pushTables';
import { pushChunk } from './TablePush';
import { type Attempt, isOf, type Tier, WaitingRows } from './WaitingRows';

/**
 * `settled` holds one outcome per entry of `rows`, at the same index; processTier pairs them by
 * position.
 */
interface SentTier extends Tier {
  settled: Promise<PromiseSettledResult<RowPushResult>[]>;
}

const log = logger.child('Sync');

/**
 * Walks `lanes.attempted` from front to back in waves. A wave takes tiers while they may share a
 * request, waits for their outcomes and then judges them in order. What the judging learns goes
 * into `waiting`, which decides which rows of the next wave may go at all. One instance serves one
 * push, as nothing here is reset.
 */
export class TierPush {
  /** Ids of queue rows. */
  readonly pushedIds = new Set<string>();
  transientFailures = 0;
  otherFailures = 0;

  /**
   * Rows that were handed over for sending. Rows that `waiting` held back aren't in here, so
   * `undispatched` returns them.
   */
  private readonly dispatched: (readonly PendingChange[])[] = [];
  private readonly waiting: WaitingRows;
  private hasUsedRetryLane = false;
  /**
   * Index in `lanes.attempted` of the first row that no wave has taken yet. Held rows count as
   * taken, too.
   */
  private position = 0;

  constructor(
    private readonly context: PushContext,
    private readonly plan: PushPlan,
    private readonly lanes: PushLanes,
    private readonly run: PushRun,
  ) {
    // WaitingRows gets the set itself and reads it while the push runs, so `pushedIds` must be
    // added to and never replaced.
    this.waiting = new WaitingRows(plan, context.sweptIds, this.pushedIds);
  }

  /** Those of the changes that this push didn't try to send. */
  undispatched(changes: readonly PendingChange[]): PendingChange[] {
    if (changes.length === 0) return [];
    // Compares objects, not ids: a copy of a change that was sent would come back as undispatched.
    const dispatched = new Set(this.dispatched.flat());
    return changes.filter((change) => !dispatched.has(change));
  }

  /** The row waits because a row that wasn't tried in this push is missing on the server. */
  isHeldFromTheStart(change: PendingChange): boolean {
    return this.waiting.isHeldFromTheStart(change);
  }

  /** The row belongs to a new one that is parked. */
  waitsForParked(change: PendingChange): boolean {
    return this.waiting.waitsForParked(change);
  }

  async pushAll(): Promise<void> {
    // Has to come before the first tier, since what waits for unattempted rows must already be
    // known when sendableRows is asked.
    await this.waiting.begin(this.lanes.unattempted);
    while (this.position < this.lanes.attempted.length) {
      if ((await this.pushTierWave()) === 'stop') return;
    }
  }

  private async pushTierWave(): Promise<'stop' | 'continue'> {
    const { signal, beforeWrite } = this.context;
    this.updateOwedRows();
    if (signal.aborted) return 'stop';
    const wave = createPushWave(beforeWrite);
    // Filled by stackTiers rather than returned by it, so that the tiers already sent are still
    // known here when it throws.
    const sent: SentTier[] = [];
    try {
      await this.stackTiers(wave, sent);
    } catch (error) {
      void closePushWave(wave, false);
      // The error leaves only after the rows that are already on their way have their outcomes.
      await Promise.all(sent.map(({ settled }) => settled));
      throw error;
    }
    void closePushWave(wave, !signal.aborted);
    await Promise.all(sent.map(({ settled }) => settled));
    let verdict: 'stop' | 'continue' = 'continue';
    // A 'stop' doesn't end the loop: the other tiers of the wave were sent as well, and their
    // outcomes must still be recorded. It only keeps further waves from starting.
    for (const tier of sent) if ((await this.processTier(tier)) === 'stop') verdict = 'stop';
    return verdict;
  }

  /** Whoever waits for one of this push's rows need not wait for those that are through. */
  private updateOwedRows(): void {
    // Fixed before the wave moves `position` on. Otherwise its own rows would no longer count as
    // owed while they are still under way.
    const first = this.position;
    this.run.owes = () => new Set(this.lanes.attempted.slice(first).map(rowKeyOf));
    wakePushWaiters();
  }

  // --- Sending --------------------------------------------------------------------------------------

  private async stackTiers(wave: PushWave, sent: SentTier[]): Promise<void> {
    const stackedTables = new Set<string>();
    for (let tier = this.nextTier(); tier.rows.length > 0; tier = this.nextTier()) {
      this.context.beforeWrite();
      // Returns before `position` moves, so the refused tier opens the next wave. The first tier
      // sent in a wave isn't asked, which is why each wave gets ahead.
      if (sent.length > 0 && !this.mayJoin(tier, sent, stackedTables)) return;
      // Counts the whole tier, including rows that sendableRows is about to hold back: this push
      // doesn't come back to them.
      this.position += tier.rows.length;
      const rows = await this.waiting.sendableRows(tier);
      if (rows.length === 0) continue;
      // Looks at the sendable rows, so a due retry isn't used up by a parked row that is held
      // back. The flag limits the scheduling to once per push.
      if (this.lanes.isRetryDue && !this.hasUsedRetryLane && rows.some(this.lanes.isOnRetryLane)) {
        this.hasUsedRetryLane = true;
        scheduleNextParkedRetry();
      }
      log.info(`pushing tier ${tier.priority} — ${rows.length} change(s) concurrently`);
      const staysInWave = !rows.some(isOf(...SESSION_SHELL_TABLES));
      // Only a tier that opens the wave can get here, because mayJoin keeps the sum within one
      // chunk. Chunks report as they go, so progress moves before the whole tier is through.
      if (staysInWave && rows.length > BREVAN_PUSH_CHUNK_SIZE) {
        const settled = pushInChunks(rows, this.context, {
          onDispatch: (chunk) => this.dispatched.push(chunk),
          onPushed: (chunk) => this.notePushed(chunk),
        });
        sent.push({ priority: tier.priority, rows, settled });
        return;
      }
      const { areInWave, outcomes } = pushChunk(rows, this.context, staysInWave ? wave : null);
      this.dispatched.push(rows);
      sent.push({ priority: tier.priority, rows, settled: outcomes });
      // An update creates or removes no row that a later tier could depend on, so it doesn't block
      // that tier from joining.
      for (const change of rows) if (change.operation !== 'update') stackedTables.add(change.tableName);
      if (!staysInWave || !(await areInWave)) return;
    }
  }

  private nextTier(): Tier {
    const { attempted } = this.lanes;
    const first = attempted[this.position];
    // The empty tier marks the end of the list; its priority means nothing.
    if (!first) return { priority: 0, rows: [] };
    const priority = this.priorityOf(first);
    let end = this.position;
    // Takes the run of neighbours with equal priority. With priorities 10, 10, 20 from position 0,
    // `end` stops at 2 and the tier is the first two rows.
    for (let next = attempted[end]; next && this.priorityOf(next) === priority; next = attempted[end])
      end += 1;
    return { priority, rows: attempted.slice(this.position, end) };
  }

  /** Rows of one request are applied in order, but a row must not travel with a new one that it may refer to. */
  private mayJoin({ rows }: Tier, sent: readonly SentTier[], stackedTables: ReadonlySet<string>): boolean {
    if (rows.some(isOf(...SESSION_SHELL_TABLES))) return false;
    // These rows wait for a goal's id in `pushedIds`, which may be added only once the wave is
    // judged. Joining earlier, they would be held back and passed over for the rest of this push.
    if (rows.some(({ id }) => this.plan.goalDeletes.has(id) || this.plan.newGoals.has(id))) return false;
    if (stackedTables.size > 0 && rows.some(({ tableName }) => !(tableName in PUSH_PARENT_TABLES)))
      return false;
    const dependents = dependentTablesOf(stackedTables);
    if (stackedTables.has('kvt_promptlevel')) dependents.add('kvt_goaltargetobservation');
    if (rows.some(({ tableName }) => dependents.has(tableName))) return false;
    // With tiers of 3 and 4 rows stacked, one of 5 joins only if a chunk holds at least 12.
    const stackedCount = sent.reduce((count, tier) => count + tier.rows.length, 0);
    return stackedCount + rows.length <= BREVAN_PUSH_CHUNK_SIZE;
  }

  // --- Judging --------------------------------------------------------------------------------------

  private async processTier({ priority, rows, settled }: SentTier): Promise<'stop' | 'continue'> {
    const pushed: PendingChange[] = [];
    const unsent: Attempt[] = [];
    for (const [index, outcome] of (await settled).entries()) {
      const change = rows[index];
      if (!change) continue;
      if (outcome.status === 'rejected') throw outcome.reason;
      const { value: result } = outcome;
      if (result.pushed) pushed.push(change);
      else unsent.push({ change, result });
      for (const { run } of result.postPushCallbacks ?? []) run();
    }
    this.notePushed(pushed);
    this.countFailures(unsent);
    await this.waiting.deferDependentsOfMissing(priority, unsent);
    return this.judgeFailures(priority, unsent);
  }

  /**
   * Chunked rows arrive here twice, by chunk and again with their tier. The set absorbs the
   * repeat, and the unchanged size keeps the same progress from being emitted again.
   */
  private notePushed(rows: readonly PendingChange[]): void {
    const earlierCount = this.pushedIds.size;
    for (const { id } of rows) this.pushedIds.add(id);
    if (this.pushedIds.size === earlierCount) return;
    emitSyncPhase('pushing', this.pushedIds.size / this.lanes.attempted.length);
  }

  private countFailures(unsent: readonly Attempt[]): void {
    for (const { change, result } of unsent) {
      // Stands before the parked check: a parked row isn't counted, but its deferred lookup still
      // holds back submitted sessions.
      if (result.lookupDeferred && isOf(...LOOKUP_SENSITIVE_SESSION_TABLES)(change)) {
        this.waiting.noteDeferredLookup();
      }
      if (isParked(change)) continue;
      if (result.transient && !result.localFault) this.transientFailures += 1;
      else this.otherFailures += 1;
    }
  }

  private async judgeFailures(priority: number, unsent: readonly Attempt[]): Promise<'stop' | 'continue'> {
    // A row that has reached STUCK_ATTEMPTS no longer holds others back, unless its lookup was
    // deferred.
    const counted = unsent.filter(
      ({ change, result }) =>
        !result.holdsNothingBack && (change.attempts < STUCK_ATTEMPTS || result.lookupDeferred),
    );
    // One failure that is neither transient nor a matter of permission stops the push. If there
    // are only the other kinds, their dependents are deferred and later tiers go on.
    const fresh = counted.filter(({ result }) => !result.transient && !result.notPermitted);
    if (fresh.length > 0) {
      log.note(
        `[sync] tier ${priority} had ${fresh.length} fresh failure(s) — deferring lower-priority tiers to next sync cycle`,
      );
      return 'stop';
    }
    if (counted.length > 0) {
      const attemptedTables = this.lanes.attempted.map(({ tableName }) => tableName);
      await this.waiting.deferAfterPassingFailures(priority, counted, attemptedTables);
    }
    return 'continue';
  }

  private priorityOf({ id }: PendingChange): number {
    return this.plan.priorities.get(id) ?? 0;
  }
}
