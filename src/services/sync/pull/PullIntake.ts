// Takes in the lines of one pull: collects each table's rows in batches, writes the batches one after another, and
// keeps account of what completed and what failed. A table's failure never touches the others.

import type { DeliveryWatch } from '../../../database/base/deliveryWatch';
import { databaseService } from '../../../database/databaseService';
import { tablesWhere } from '../../../database/tables/schema/TABLES';
import { errorText } from '../../../ground/logger/errorMessage';
import { logger } from '../../../ground/logger/logger';
import { noteWrittenRows } from '../cycle/pullCounters';
import { rethrowIfSyncEnded } from '../status/cancellation';
import { reportServerTableFailure } from '../status/reportPullFailures';
import { warnUnmappedTable } from '../status/warnUnmappedTable';
import type { BeforeWriteCheck } from '../syncParts';
import type { PrimedTables } from './primePull';
import type { PullLine, PullOptions, TablePullState } from './pullTypes';
import { createPullLineReader } from './requests/createPullLineReader';
import { applyPulledBatch } from './writes/applyPulledBatch';
import { createWriteGate } from './writes/createWriteGate';
import { deleteUnqueuedRows, readUnqueuedIds } from './writes/deleteUnqueuedRows';
import { planPulledBatch } from './writes/planPulledBatch';

const PULL_BATCH_ROWS = 50;
/** While other batches wait, one grows to this size: a few large transactions cost less than many small ones. */
const FULL_BATCH_ROWS = 1000;

/** The server always sends these whole: a row that it did not send is gone. */
const WHOLE_REPLACE_TABLES: ReadonlySet<string> = new Set(tablesWhere(({ pull }) => pull?.whole));

const log = logger.child('incrementalPull');

export class PullIntake {
  readonly rows = new Map<string, number>();
  readonly completed = new Set<string>();
  readonly failures = new Map<string, string>();
  readonly serverFailed = new Set<string>();
  readonly mentioned = new Set<string>();
  readonly scopeRevisions = new Map<string, number>();
  readonly deliveredIds: Map<string, Set<string>> | undefined;
  readonly lines: ReturnType<typeof createPullLineReader>;
  totalRows = 0;

  private readonly states: ReadonlyMap<string, TablePullState>;
  private readonly unprimed: ReadonlySet<string>;
  private readonly failedHere = new Set<string>();
  private readonly unmapped = new Set<string>();
  /** Ids as sent, of the tables that are replaced whole. */
  private readonly wholeTableIds = new Map<string, Set<string>>();
  private readonly gate = createWriteGate();
  /** The only writer of pulled rows. A step that rejects ends it. */
  private writes: Promise<void> = Promise.resolve();
  private hasEnded = false;
  private isAbandoned = false;

  constructor(
    { states, unprimed }: PrimedTables,
    private readonly options: PullOptions,
    private readonly assertCurrentDatabase: BeforeWriteCheck,
    private readonly deliveries: DeliveryWatch,
  ) {
    this.states = states;
    this.unprimed = unprimed;
    for (const table of unprimed) {
      this.fail(
        table,
        'could not read the local column map — the database was unreadable when the pull was primed',
      );
    }
    if (options.collectIdsOf)
      this.deliveredIds = new Map(options.collectIdsOf.map((table) => [table, new Set()]));
    for (const table of states.keys()) {
      if (WHOLE_REPLACE_TABLES.has(table)) this.wholeTableIds.set(table, new Set());
    }
    this.lines = createPullLineReader(log, states.keys(), !options.tables?.length);
  }

  readonly onLine = (text: string): void => {
    const line = this.lines.read(text);
    const table = line?.t;
    if (!line || typeof table !== 'string') return;
    this.mentioned.add(table);
    const state = this.states.get(table);
    if (line.error !== undefined) this.takeServerFailure(table, String(line.error), state !== undefined);
    else if (!state) this.noteDroppedRows(table);
    else if (line.done) this.takeDone(state, line);
    else if (line.c) state.wireColumns = line.c;
    else if (line.v) this.takeValueRows(state, line.v);
    else if (line.r) this.takeRows(state, Object.keys(line.r), [Object.values(line.r)]);
  };

  /** Ends the stream once nothing more of it can be written. */
  readonly backpressure = (): Promise<void> | undefined =>
    this.hasEnded ? this.writes : this.gate.backpressure();

  /** The answer has ended: writes what is left of every table and waits for the last write. */
  async finish(): Promise<void> {
    for (const state of this.states.values()) this.sendBatch(state);
    await this.writes;
  }

  /** Ends after the write that runs now; what waits behind it is dropped. */
  async abandon(): Promise<void> {
    this.isAbandoned = true;
    await this.writes.catch(() => undefined);
  }

  // --- Lines --------------------------------------------------------------------------------------

  private takeServerFailure(table: string, reason: string, isPrimed: boolean): void {
    if (!isPrimed) {
      log.note(`server reported failure for ${table}, which this pull did not prime: ${reason}`);
      return;
    }
    this.failures.set(table, reason);
    if (!this.failedHere.has(table)) this.serverFailed.add(table);
    reportServerTableFailure(log, table, reason);
  }

  private noteDroppedRows(table: string): void {
    if (this.unmapped.has(table)) return;
    this.unmapped.add(table);
    if (this.unprimed.has(table)) {
      log.note(`the database was unreadable when ${table} was primed — holding its rows`);
    } else {
      warnUnmappedTable(log, table, 'dropping its rows');
    }
  }

  private takeDone(state: TablePullState, { s }: PullLine): void {
    this.lines.noteDone(state.table);
    this.sendBatch(state);
    this.write(() => this.complete(state, s));
  }

  private takeValueRows(state: TablePullState, values: unknown[][]): void {
    const { table, wireColumns } = state;
    if (wireColumns) {
      this.takeRows(state, wireColumns, values);
      return;
    }
    // The line that could not be read may have been the header.
    if (this.lines.isHeld(table)) return;
    this.fail(table, 'rows arrived before their column header — the batch was dropped');
    log.note(`${table}: rows arrived before their column header — dropping the batch, holding the table`);
  }

  private takeRows(state: TablePullState, columns: readonly string[], values: unknown[][]): void {
    // The rows of a batch share their columns.
    if (!isSameList(state.buffer.columns, columns)) {
      this.sendBatch(state);
      state.buffer.columns = columns;
    }
    this.noteDelivered(state.table, columns, values);
    for (const row of values) state.buffer.values.push(row);
    state.applied += values.length;
    this.totalRows += values.length;
    const isFull = state.buffer.values.length >= (this.gate.isBusy() ? FULL_BATCH_ROWS : PULL_BATCH_ROWS);
    if (isFull) this.sendBatch(state);
  }

  private noteDelivered(table: string, columns: readonly string[], values: unknown[][]): void {
    const deliveredIds = this.deliveredIds?.get(table);
    const wholeTableIds = this.wholeTableIds.get(table);
    if (!deliveredIds && !wholeTableIds) return;
    const idIndex = columns.indexOf('id');
    for (const row of values) {
      const id = row[idIndex];
      if (typeof id !== 'string') continue;
      deliveredIds?.add(id.toLowerCase());
      wholeTableIds?.add(id);
    }
  }

  // --- Writes -------------------------------------------------------------------------------------

  private write(step: () => Promise<void>): void {
    this.writes = this.writes.then(() => (this.isAbandoned ? undefined : step()));
    // `finish` reports the failure.
    this.writes.catch(() => {
      this.hasEnded = true;
    });
  }

  private sendBatch(state: TablePullState): void {
    const { table } = state;
    if (state.buffer.values.length === 0 || this.isAbandoned) return;
    const rows = state.buffer;
    state.buffer = { columns: rows.columns, values: [] };
    const planning = planPulledBatch(
      state,
      rows,
      this.deliveries,
      this.options.repairStrandedConfig === true,
    );
    planning.catch(() => undefined);
    this.gate.queued();
    this.write(async () => {
      try {
        await applyPulledBatch(await planning, this.assertCurrentDatabase);
        noteWrittenRows(rows.values.length);
      } catch (error) {
        rethrowIfSyncEnded(error);
        this.fail(table, errorText(error));
        log.note(`apply failed for ${table} — table held for next sync`, error);
      }
    });
    // Also when an earlier failure kept the batch from being written: the reader must not wait for it.
    this.writes.then(this.gate.settled, this.gate.settled);
  }

  private async complete(
    { table, applied }: TablePullState,
    scopeRevision: number | undefined,
  ): Promise<void> {
    if (this.failedHere.has(table) || this.lines.isHeld(table)) return;
    const wholeTableIds = this.wholeTableIds.get(table);
    if (wholeTableIds && !this.failures.has(table)) {
      try {
        await this.replaceWholeTable(table, wholeTableIds);
      } catch (error) {
        rethrowIfSyncEnded(error);
        this.fail(table, errorText(error));
        log.note(`whole-table replace failed for ${table} — table held for next sync`, error);
        return;
      }
    }
    if (applied > 0 && !(await this.isStored(table))) return;
    this.completed.add(table);
    this.rows.set(table, applied);
    if (scopeRevision !== undefined) this.scopeRevisions.set(table, scopeRevision);
    await this.options.onTableDone?.(table, applied);
  }

  /**
   * A browser's database lies in memory and is stored a moment later. Were the window gone by then, nothing would ask for
   * rows again that count as pulled.
   */
  private async isStored(table: string): Promise<boolean> {
    if (await databaseService.persistNow()) return true;
    this.assertCurrentDatabase();
    this.fail(table, 'the pulled rows could not be stored on this device');
    log.note(`storing ${table} failed — table held for next sync`);
    return false;
  }

  private async replaceWholeTable(table: string, deliveredIds: ReadonlySet<string>): Promise<void> {
    this.assertCurrentDatabase();
    const gone = (await readUnqueuedIds(table)).filter((id) => !deliveredIds.has(id));
    await deleteUnqueuedRows(table, gone, this.assertCurrentDatabase);
    if (gone.length > 0) {
      log.note(`[sync] ${table}: replaced whole, removed ${gone.length} row(s) the server no longer serves`);
    }
  }

  private fail(table: string, reason: string): void {
    if (this.failedHere.has(table)) return;
    this.failedHere.add(table);
    this.serverFailed.delete(table);
    this.failures.set(table, reason);
  }
}

function isSameList(a: readonly string[], b: readonly string[]): boolean {
  return a === b || (a.length === b.length && a.every((name, index) => name === b[index]));
}
