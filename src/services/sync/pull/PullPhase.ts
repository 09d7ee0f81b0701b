// The pulls of one phase. Tables that an earlier cycle caught up are not asked for again; unfinished ones are asked for
// up to three times; what completed is remembered for the next cycle until every table has.

import { OPTIONAL_SYNC_TABLES, SYNCED_TABLES } from '../../../database/tables/syncedTables';
import { logger } from '../../../ground/logger/logger';
import { BREADCRUMB_ONLY } from '../../../ground/logger/logRecord';
import { watermarkOfPull } from '../../../ground/platform/serverClock';
import { emitSyncPhase } from '../cycle/syncPhases';
import { throwIfSyncCancelled } from '../status/cancellation';
import { isAbortiveFailure } from '../status/failureKinds';
import { isCutBySuspension, isHeldLine } from '../status/pullCuts';
import { reportPullFailures } from '../status/reportPullFailures';
import { isEachSettled, mergePullResults } from './mergePullResults';
import { loadOwedRepulls, oweFullRepullIfNotOwed } from './owed/owedRepulls';
import { owedRepullMap, willRunOwedRepull } from './owed/willRunOwedRepull';
import {
  clearPullProgress,
  pullProgressKey,
  readPullProgress,
  type UnfinishedPull,
  writePullProgress,
} from './pullProgress';
import type { PullResult } from './pullTypes';
import { PULL_WATERMARK_FLOOR } from './requests/globalWatermark';
import { isTableEnabled } from './requests/isTableEnabled';
import { syncMonthsFor } from './requests/pullScope';
import { runIncrementalPull } from './runIncrementalPull';

/**
 * Counts the first pull too, so `pullUnfinished` starts at 2 and adds two at most.
 */
const PULL_ATTEMPTS = 3;

const log = logger.child('Sync');

/**
 * An instance serves one phase: the constructor takes up the record of an unfinished pull, `pull`
 * runs the steps, and `watermark` counts only once the result is complete. The steps hand one
 * result on, and some change it in place.
 */
export class PullPhase {
  /** A pull of this phase held tables on a line that it could not read. */
  hasHeldLine = false;
  /** What last cut a pull off, or failed it. */
  lastFailure: unknown = null;

  private readonly months: number | null;
  private readonly progressKey = pullProgressKey();
  private readonly clientTables = SYNCED_TABLES.join(',');
  /**
   * Filled table by table while a pull runs, so it keeps what completed before a pull threw.
   */
  private readonly completedNow = new Set<string>();
  private earlier: UnfinishedPull | null;
  /**
   * What the whole phase set out to bring, from the record or from the first pull that was primed.
   * Later pulls for fewer tables leave it alone. While it is null, nothing is remembered.
   */
  private attempted: ReadonlySet<string> | null = null;
  /** Tables that the watermark need not wait for in this phase. */
  private setAside = new Set<string>();
  private countedTables = 0;

  constructor(
    private readonly since: string | null,
    private readonly signal: AbortSignal,
    private readonly startedAt: number,
  ) {
    // The floor counts as no watermark for the choice of months, yet it is still sent as
    // `modifiedSince`.
    this.months = syncMonthsFor(since === PULL_WATERMARK_FLOOR ? null : since);
    // Must come after `months`, which it compares with the record. It also replaces the initial
    // values of `setAside`, `attempted` and `countedTables`.
    this.earlier = this.readEarlier(Date.now());
  }

  /** Up to when a phase that completed has brought every table. */
  get watermark(): string {
    // With an earlier record, its time wins over this phase's own: the tables caught up back then
    // were not asked for again from `since`, and a later watermark would skip their changes in
    // between.
    return this.earlier?.oldestCaughtUp ?? watermarkOfPull(this.startedAt);
  }

  /** Completed in this phase and not caught up before it. */
  get newlyCompleted(): Set<string> {
    // Tables that were brought forward complete here a second time and are left out.
    return new Set([...this.completedNow].filter((table) => !this.wasCaughtUp(table)));
  }

  /**
   * The record is rewritten between the steps, so that a phase that ends midway leaves the next
   * cycle what it had reached. The last `remember` is needed because handing tables over can make
   * the result complete, which clears the record.
   */
  async pull(): Promise<PullResult> {
    let result = await this.firstPull();
    this.setOwedTablesAside(result);
    await this.remember(result);
    result = await this.pullUnfinished(result);
    // Read only now, since the first pull may have forgotten the earlier record.
    if (this.earlier && !result.allComplete) result = await this.bringForward(result);
    await this.remember(result);
    await this.handOverServerFailedTables(result);
    await this.remember(result);
    return result;
  }

  // --- The pulls ----------------------------------------------------------------------------------

  private async firstPull(): Promise<PullResult> {
    const { earlier } = this;
    if (!earlier) return this.runPull();
    const pending = earlier.pending.filter((table) => !this.setAside.has(table));
    log.note(
      `[sync] ${Object.keys(earlier.caughtUp).length} table(s) caught up in an earlier cycle; ` +
        `asking for the other ${pending.length}`,
      { tables: pending },
    );
    const base = resultOf(earlier, this.setAside);
    // Whatever is left can wait, so the phase is complete without a request.
    if (pending.length === 0) return { ...base, allComplete: true };
    try {
      return mergePullResults(base, await this.runPull(pending));
    } catch (error) {
      // Only a 404 leads to a fresh start; other failures go to the caller and leave the record in
      // place.
      if (!isNotFound(error)) throw error;
      log.note('[sync] the server refused the tables an earlier cycle left; asking for every table');
      await this.forgetEarlier();
      // By now `attempted` is null and nothing is set aside, so this pull defines the phase anew.
      return this.runPull();
    }
  }

  private async pullUnfinished(first: PullResult): Promise<PullResult> {
    let result = first;
    for (let attempt = 2; attempt <= PULL_ATTEMPTS && !result.allComplete; attempt++) {
      throwIfSyncCancelled(this.signal);
      // Includes tables that the server failed: they are neither completed nor unserved, and get
      // another try.
      const tables = unfinishedTables(result);
      if (tables.length === 0) break;
      log.note(`[sync] pull attempt ${attempt}/${PULL_ATTEMPTS} for ${tables.length} unfinished table(s)`, {
        tables,
      });
      try {
        // Assigned only on success, so a failed attempt costs nothing of what the earlier ones
        // brought.
        result = mergePullResults(result, await this.runPull(tables));
      } catch (error) {
        if (isAbortiveFailure(error, this.signal)) throw error;
        this.lastFailure = error;
        // Also true when the result so far was cut off, whatever this error is.
        const isCut = result.cutBy !== undefined || isCutBySuspension(error) || isHeldLine(error);
        log.warn(
          `[sync] resume attempt ${attempt} failed — keeping the base pull's result`,
          error,
          ...(isCut ? [BREADCRUMB_ONLY] : []),
        );
        // Another attempt follows only a cut without an HTTP status. After a 500 that isn't
        // abortive on attempt 2, for example, the third is not made.
        if (!isCut || hasHttpStatus(error)) break;
      }
    }
    return result;
  }

  /** The tables caught up earlier would fall behind for as long as the others keep the watermark back. */
  private async bringForward(result: PullResult): Promise<PullResult> {
    const { earlier } = this;
    const tables = Object.keys(earlier?.caughtUp ?? {}).filter(isTableEnabled);
    if (!earlier || tables.length === 0) return result;
    try {
      // Asks from the earlier cycle's time and not from `since`. Tables that complete enter
      // `completedNow`, so the next `remember` moves their time on; the others keep their old one.
      const { failures, completed, totalRows } = await this.runPull(tables, earlier.oldestCaughtUp);
      reportPullFailures(log, failures, completed.size + failures.size, false, completed);
      // Only the row count is taken over: a failure here must not make a table unfinished that was
      // caught up before.
      return { ...result, totalRows: result.totalRows + totalRows };
    } catch (error) {
      if (isAbortiveFailure(error, this.signal)) throw error;
      log.note('[sync] bringing forward the tables an earlier cycle caught up failed', error);
      return result;
    }
  }

  private async runPull(tables?: readonly string[], since: string | null = this.since): Promise<PullResult> {
    const result = await runIncrementalPull({
      modifiedSince: since,
      monthsOfData: this.months,
      signal: this.signal,
      tables,
      keepCompletedOnCut: true,
      onPrimed: (attempted) => {
        // Keeps the first set: a resumed pull is primed with the unfinished tables alone.
        this.attempted ??= attempted;
      },
      onTableDone: (table) => this.noteTableDone(table),
    });
    if (result.heldLine) this.hasHeldLine = true;
    // A pull that returns uncut clears the failure of the one before.
    this.lastFailure = result.cutBy ?? null;
    return result;
  }

  private async noteTableDone(table: string): Promise<void> {
    this.completedNow.add(table);
    this.countedTables += 1;
    // Brought-forward tables count twice, hence the cap: with 40 tables, 30 caught up and 8 more
    // done, the 30 could raise the count to 68.
    emitSyncPhase('pulling', Math.min(1, this.countedTables / SYNCED_TABLES.length));
    // Written after each new table, without waiting for the end of the pull.
    if (!this.wasCaughtUp(table)) await this.remember(null);
  }

  // --- What is left for later ---------------------------------------------------------------------

  private readEarlier(now: number): UnfinishedPull | null {
    // Null means that every table is asked for. The fields are touched only once the record is
    // accepted.
    const { since, months, clientTables } = this;
    const earlier = readPullProgress(this.progressKey, { since, months, clientTables });
    if (!earlier) return null;
    const owed = owedRepullMap();
    // Optional tables, and those whose own re-pull will run, need not hold up the watermark.
    const canWait = (table: string) => OPTIONAL_SYNC_TABLES.has(table) || willRunOwedRepull(owed, table, now);
    const setAside = earlier.pending.filter(canWait);
    // One pending table that can neither wait nor be pulled makes the record useless, as it could
    // never be finished.
    if (!earlier.pending.every((table) => setAside.includes(table) || isTableEnabled(table))) return null;
    this.setAside = new Set(setAside);
    this.attempted = new Set(earlier.attempted);
    // Progress goes on from where the earlier cycle stood: with 30 of 40 caught up, the next table
    // shows 31/40.
    this.countedTables = Object.keys(earlier.caughtUp).length;
    return earlier;
  }

  private async forgetEarlier(): Promise<void> {
    await this.forgetRecord();
    this.earlier = null;
    this.attempted = null;
    this.setAside.clear();
    // Kept entries would be remembered as caught up although the full pull has yet to bring them
    // again.
    this.completedNow.clear();
    this.countedTables = 0;
  }

  /** Tables that a cut answer never reached are left to their own re-pull when that will run anyway. */
  private setOwedTablesAside(result: PullResult): void {
    if (!result.cutBy) return;
    const owed = owedRepullMap();
    const now = Date.now();
    for (const table of unfinishedTables(result)) {
      // The answer did reach a table that failed or whose columns came, so it stays unfinished and
      // is asked for again.
      if (result.failures.has(table) || result.advertisedColumns.has(table)) continue;
      if (!willRunOwedRepull(owed, table, now)) continue;
      // Changes the caller's result, which is why completeness is worked out anew below. If A and
      // B completed and only the owed C was not reached, no attempt follows.
      result.unserved.add(table);
      this.setAside.add(table);
    }
    result.allComplete = isComplete(result);
  }

  /** A table that the server fails cycle after cycle is owed its own re-pull, so that the others can go on. */
  private async handOverServerFailedTables(result: PullResult): Promise<void> {
    const { allComplete, completed, failures, serverFailed, attempted, unserved } = result;
    if (allComplete || completed.size === 0 || failures.size === 0) return;
    const failed = [...failures.keys()];
    const owed = owedRepullMap();
    // One bad cycle is not enough: the table must have failed in the earlier record too, or be
    // owed already.
    const failedBefore = new Set([...owed.keys(), ...(this.earlier?.serverFailed ?? [])]);
    // All or none: a single failure that arose on this device, or is new, keeps the watermark
    // back.
    if (!failed.every((table) => serverFailed?.has(table) && failedBefore.has(table))) return;
    if (!isEachSettled(attempted, completed, new Set([...unserved, ...failed]))) return;

    await oweFullRepullIfNotOwed(failed.map((table) => ({ table, awaitedColumn: null })));
    // Read back before the watermark may move: were the debt not stored, nothing would fetch these
    // tables' missed rows. An unreadable list counts as empty.
    const owedNow = (await loadOwedRepulls())?.map(({ table }) => table) ?? [];
    if (!failed.every((table) => owedNow.includes(table))) return;
    log.note(
      `[sync] the server failed ${failed.length} table(s) on every attempt; ` +
        'owed a full re-pull, the watermark moves for the rest',
    );
    // The failures stay in the result for the caller to see.
    result.allComplete = true;
  }

  /** Without a result a pull is still running. */
  private async remember(result: PullResult | null): Promise<void> {
    if (result?.allComplete) {
      // Without an earlier record or a completed table, this phase has nothing to clear.
      if (this.earlier || this.completedNow.size > 0) await this.forgetRecord();
      return;
    }
    const reached = watermarkOfPull(this.startedAt);
    const caughtUp = {
      ...this.earlier?.caughtUp,
      ...Object.fromEntries([...this.completedNow].map((table) => [table, reached])),
    };
    // A record is worth keeping only if it spares the next cycle at least one table.
    if (!this.attempted || Object.keys(caughtUp).length === 0) return;
    const unserved = result?.unserved ?? new Set(this.earlier?.unserved);
    const serverFailed = [...(result?.serverFailed ?? this.earlier?.serverFailed ?? [])];
    await writePullProgress(this.progressKey, {
      since: this.since,
      months: this.months,
      clientTables: this.clientTables,
      attempted: [...this.attempted],
      unserved: [...unserved].filter((table) => !this.setAside.has(table)),
      caughtUp,
      ...(serverFailed.length > 0 && { serverFailed }),
    });
  }

  private async forgetRecord(): Promise<void> {
    try {
      await clearPullProgress(this.progressKey);
    } catch (error) {
      // Only logged: the rows are already in, and a leftover record must not fail the phase.
      log.warn('[sync] clearing the unfinished pull record failed', error);
    }
  }

  private wasCaughtUp(table: string): boolean {
    return this.earlier !== null && Object.hasOwn(this.earlier.caughtUp, table);
  }
}

/** The earlier pull as if this phase had begun with it. */
function resultOf({ caughtUp, attempted, unserved }: UnfinishedPull, setAside: Iterable<string>): PullResult {
  // Failures start empty, which gives tables that failed earlier a new chance. Row counts start at
  // zero, since they tell what this phase brings.
  return {
    rows: new Map(),
    completed: new Set(Object.keys(caughtUp)),
    failures: new Map(),
    attempted: new Set(attempted),
    unserved: new Set([...unserved, ...setAside]),
    totalRows: 0,
    allComplete: false,
    advertisedColumns: new Map(),
    scopeRevisions: new Map(),
  };
}

/**
 * A recorded failure alone is enough to keep a result incomplete.
 */
const isComplete = ({ failures, attempted, completed, unserved }: PullResult): boolean =>
  failures.size === 0 && isEachSettled(attempted, completed, unserved);

const unfinishedTables = ({ attempted, completed, unserved }: PullResult): string[] =>
  [...attempted].filter((table) => !completed.has(table) && !unserved.has(table));

const hasHttpStatus = (error: unknown): boolean =>
  typeof (error as { httpStatus?: unknown } | null)?.httpStatus === 'number';

const isNotFound = (error: unknown): boolean =>
  (error as { httpStatus?: unknown } | null)?.httpStatus === 404;
