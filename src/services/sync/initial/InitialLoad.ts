// Loads every table of a new account in up to four stream attempts. Each attempt asks only for what is still missing.

import { isStorageFullError } from '../../../database/base/openFailures';
import { OPTIONAL_SYNC_TABLES, SYNCED_TABLES } from '../../../database/tables/syncedTables';
import { errorText } from '../../../ground/logger/errorMessage';
import { logger } from '../../../ground/logger/logger';
import { INITIAL_SYNC_WINDOW_MONTHS } from '../backfill/backfillCheckpoint';
import { isTableEnabled } from '../pull/requests/isTableEnabled';
import type { BeforeWriteCheck } from '../syncParts';
import { type FullPullResult, runFullPull } from './runFullPull';

const ATTEMPTS = 3;
const ROW_REPORT_INTERVAL_MS = 200;
/** As many rows count as half a table. */
const ROWS_PER_HALF_TABLE = 400;

const log = logger.child('clientInitialSync');

/**
 * run() drives the load: pull() streams one request, take() merges its result into the public
 * collections, and chooseNextRequest() settles what the following attempt asks for. The
 * collections add up over the attempts, except that serverFailures loses the entries of tables
 * about to be asked for again.
 */
export class InitialLoad {
  readonly rows = new Map<string, number>();
  readonly completed = new Set<string>();
  readonly windowed = new Set<string>();
  readonly unserved = new Set<string>();
  readonly serverFailures = new Map<string, string>();
  readonly advertisedColumns = new Map<string, readonly string[]>();
  readonly scopeRevisions = new Map<string, number>();
  unfinished = SYNCED_TABLES.filter(isTableEnabled);

  /**
   * "blank": the next request names no tables, and the server decides which there are. After a cut or an answer the
   * requests name what is missing.
   */
  private mode: 'blank' | 'cut' | 'answered' = 'blank';
  /**
   * Becomes 4 once a request that named tables after a cut was refused, so the refusal doesn't
   * cost one of the usual tries.
   */
  private attemptLimit = ATTEMPTS;
  /** Of any attempt, also of one that failed in the end. */
  private readonly reportedTables = new Set<string>();
  private reportedFraction = 0;
  private rowsSinceTable = 0;
  private lastRowReportAt = 0;

  constructor(
    private readonly signal: AbortSignal,
    private readonly assertCurrentDatabase: BeforeWriteCheck,
    private readonly onProgress: (fraction: number) => void,
  ) {}

  /** Rejects only when the database is gone or the disk is full: `unfinished` says what did not come. */
  async run(): Promise<void> {
    for (let attempt = 1; attempt <= this.attemptLimit && this.unfinished.length > 0; attempt++) {
      if (this.signal.aborted) return;
      // A failure from an earlier attempt is outdated once its table is asked for again.
      // chooseNextRequest() also reads this map, as a sign that the server knows a table.
      for (const table of this.unfinished) this.serverFailures.delete(table);
      try {
        this.take(await this.pull(), attempt);
      } catch (error) {
        // Cancellation ends the load quietly. Otherwise the database check may throw out of run(),
        // and a full disk is passed on because a retry would meet it again. Any other error only
        // uses up an attempt.
        if (this.signal.aborted) return;
        this.assertCurrentDatabase();
        if (isStorageFullError(error)) throw error;
        log.note(`full-sync stream attempt ${attempt} failed`, error);
        this.askForEverythingIfRefused(error);
      }
    }
  }

  private async pull(): Promise<FullPullResult> {
    this.rowsSinceTable = 0;
    // A table that reports itself done after this pull has settled is ignored; it would otherwise
    // reset the row count of the next attempt.
    let isRunning = true;
    try {
      return await runFullPull({
        tables: this.mode === 'blank' ? undefined : this.unfinished,
        months: INITIAL_SYNC_WINDOW_MONTHS,
        signal: this.signal,
        assertCurrentDatabase: this.assertCurrentDatabase,
        onTableDone: (table) => {
          if (isRunning) this.noteTableDone(table);
        },
        onRows: (count) => this.noteRows(count),
      });
    } finally {
      isRunning = false;
    }
  }

  private take(result: FullPullResult, attempt: number): void {
    for (const [table, reason] of result.failures) {
      log.note(`server failed ${table}: ${reason}`);
      this.serverFailures.set(table, reason);
    }
    for (const table of result.completed) this.completed.add(table);
    for (const table of result.windowed) this.windowed.add(table);
    for (const table of result.unserved) this.unserved.add(table);
    for (const [table, columns] of result.advertisedColumns) this.advertisedColumns.set(table, columns);
    for (const [table, count] of result.rows) this.rows.set(table, count);
    for (const [table, revision] of result.scopeRevisions) this.scopeRevisions.set(table, revision);
    // Has to come after the merges, because it looks at completed, advertisedColumns and
    // serverFailures, and before the filter, because it may add to unserved.
    this.chooseNextRequest(result);

    this.unfinished = this.unfinished.filter(
      (table) => !this.completed.has(table) && !this.unserved.has(table),
    );
    if (this.unfinished.length === 0) return;
    const cut = result.cutBy ? ` cut (${errorText(result.cutBy)})` : '';
    log.note(
      `full-sync stream attempt ${attempt}${cut}: ${this.unfinished.length} table(s) unfinished, retrying`,
    );
  }

  private chooseNextRequest({ cutBy }: FullPullResult): void {
    if (!cutBy) {
      this.mode = 'answered';
      return;
    }
    // If nothing has completed, a blank request that was cut is repeated blank. In the other modes
    // a cut changes nothing.
    if (this.mode !== 'blank' || this.completed.size === 0) return;
    // A server that doesn't know an optional table would refuse a request that names it.
    for (const table of this.unfinished) {
      // A header or a reported failure proves that the server knows the table. An optional table
      // with neither counts as unserved, and the filter in take() then leaves it out of later
      // requests.
      const isKnown = this.advertisedColumns.has(table) || this.serverFailures.has(table);
      if (OPTIONAL_SYNC_TABLES.has(table) && !this.completed.has(table) && !isKnown) this.unserved.add(table);
    }
    this.mode = 'cut';
  }

  private askForEverythingIfRefused(error: unknown): void {
    // Only a 404 in "cut" mode leads back to a blank request. The limit is set rather than raised,
    // so repeated refusals never give more than 4 attempts.
    if (this.mode !== 'cut' || (error as { httpStatus?: unknown } | null)?.httpStatus !== 404) return;
    this.mode = 'blank';
    this.attemptLimit = ATTEMPTS + 1;
  }

  // --- Progress -----------------------------------------------------------------------------------

  private noteTableDone(table: string): void {
    this.rowsSinceTable = 0;
    if (this.reportedTables.has(table)) return;
    this.reportedTables.add(table);
    this.report();
  }

  private noteRows(count: number): void {
    this.rowsSinceTable += count;
    const now = Date.now();
    // Throttles row reports only. Rows that arrive in between still count towards the next report,
    // and a newly finished table reports at once.
    if (now - this.lastRowReportAt < ROW_REPORT_INTERVAL_MS) return;
    this.lastRowReportAt = now;
    this.report();
  }

  private report(): void {
    // Stays below a whole table: 400 rows give 0.5 and 1200 give 0.75. With 10 tables reported and
    // 400 rows since, the fraction is 10.5 divided by the number of synced tables.
    const partOfTable = this.rowsSinceTable / (this.rowsSinceTable + ROWS_PER_HALF_TABLE);
    const fraction = Math.min(1, (this.reportedTables.size + partOfTable) / SYNCED_TABLES.length);
    // A new attempt starts its row count at 0, which alone would lower the fraction; the maximum
    // keeps progress from running backwards.
    this.reportedFraction = Math.max(this.reportedFraction, fraction);
    this.onProgress(this.reportedFraction);
  }
}
