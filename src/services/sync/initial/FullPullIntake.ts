// Takes in the lines of a whole pull into a new database: rows go from the stream to the disk in batches, in the order
// in which they came. Once a write has failed the others are dropped: the pull is worth nothing then.

import type { SqlValue } from '../../../database/base/types';
import type { ColumnarBatch } from '../../../database/connection/Statements';
import { databaseService } from '../../../database/databaseService';
import { buildColumnCoercers, type ColumnCoercer } from '../../../database/tables/columnCoercers';
import { buildServerRowUpsertBatches, type ServerRecord } from '../../../database/tables/serverRowWriter';
import { logger } from '../../../ground/logger/logger';
import { chunked } from '../../../shared/chunked';
import type { PullLine, TablePullState } from '../pull/pullTypes';
import { createPullLineReader } from '../pull/requests/createPullLineReader';
import { createWriteGate } from '../pull/writes/createWriteGate';
import { maxBindParameters } from '../pull/writes/maxBindParameters';
import { reportServerTableFailure } from '../status/reportPullFailures';
import { warnUnmappedTable } from '../status/warnUnmappedTable';
import { type BeforeWriteCheck, syncParts } from '../syncParts';

const BATCH_ROWS = 500;

export interface FullPullProgress {
  /** Every row of the table is written. */
  onTableDone?: (table: string) => void;
  onRows?: (count: number) => void;
}

/** Where the values of a table's rows go. */
interface ColumnProjection {
  /** Positions in the server's header that have a local column. */
  positions: number[];
  columns: string[];
  coercers: ColumnCoercer[];
}

interface WaitingRows {
  table: TableIntake;
  columns: string[];
  rows: SqlValue[][];
}

interface TableIntake {
  state: TablePullState;
  projection: ColumnProjection | null;
  values: SqlValue[][];
  records: ServerRecord[];
  written: number;
}

const log = logger.child('fullSyncPull');

export class FullPullIntake {
  readonly rows = new Map<string, number>();
  readonly completed = new Set<string>();
  readonly windowed = new Set<string>();
  readonly failures = new Map<string, string>();
  readonly advertisedColumns = new Map<string, readonly string[]>();
  readonly scopeRevisions = new Map<string, number>();
  readonly mentioned = new Set<string>();
  readonly lines: ReturnType<typeof createPullLineReader>;

  private readonly tables: ReadonlyMap<string, TableIntake>;
  private readonly unmapped = new Set<string>();
  private readonly gate = createWriteGate();
  private writes: Promise<void> = Promise.resolve();
  /** Rows for the next step that writes such; null holds them back until a write between them has come. */
  private readonly waiting: (WaitingRows | null)[] = [];
  private writeFailure: { error: unknown } | null = null;

  constructor(
    states: ReadonlyMap<string, TablePullState>,
    isWholePull: boolean,
    private readonly assertCurrentDatabase: BeforeWriteCheck,
    private readonly progress: FullPullProgress,
  ) {
    this.tables = new Map(
      [...states].map(([table, state]) => [
        table,
        { state, projection: null, values: [], records: [], written: 0 },
      ]),
    );
    this.lines = createPullLineReader(log, states.keys(), isWholePull);
  }

  readonly onLine = (text: string): void => {
    const line = this.lines.read(text);
    const name = line?.t;
    if (!line || !name) return;
    this.mentioned.add(name);
    const table = this.tables.get(name);
    if (line.error !== undefined) this.takeServerFailure(name, String(line.error));
    else if (!table) this.noteDroppedRows(name);
    else if (line.done) this.takeDone(table, line);
    else if (line.c) this.takeHeader(table, line.c);
    else if (line.v) this.takeValueRows(table, line.v);
    else if (line.r) this.takeRecord(table, line.r);
  };

  /** Ends the stream after a failed write: nothing more of it can be kept. */
  readonly backpressure = (): Promise<void> | undefined =>
    this.writeFailure ? Promise.reject(this.writeFailure.error) : this.gate.backpressure();

  /** Writes what is left of every table; fails with the first write that failed. */
  async finish(): Promise<void> {
    for (const table of this.tables.values()) this.flush(table);
    await this.writes;
    if (this.writeFailure) throw this.writeFailure.error;
  }

  // --- Lines --------------------------------------------------------------------------------------

  private takeServerFailure(table: string, reason: string): void {
    if (this.tables.has(table)) {
      this.failures.set(table, reason);
      reportServerTableFailure(log, table, reason);
    } else {
      log.note(`server reported failure for ${table}, which this pull did not prime: ${reason}`);
    }
  }

  private noteDroppedRows(table: string): void {
    if (this.unmapped.has(table)) return;
    this.unmapped.add(table);
    warnUnmappedTable(log, table, 'dropping its rows');
  }

  private takeDone(table: TableIntake, { count, w, s }: PullLine): void {
    const name = table.state.table;
    this.lines.noteDone(name);
    this.flush(table);
    this.queue(async () => {
      if (this.lines.isHeld(name)) return;
      this.completed.add(name);
      if (w) this.windowed.add(name);
      if (s !== undefined) this.scopeRevisions.set(name, s);
      this.rows.set(name, table.written);
      log.info(`${name}: ${table.written} rows (server counted ${count ?? '?'})`);
      this.progress.onTableDone?.(name);
    });
  }

  private takeHeader(table: TableIntake, header: readonly string[]): void {
    // Rows that came before belong to the columns before.
    this.flush(table);
    const { table: name, columnMap, columnTypes } = table.state;
    this.advertisedColumns.set(name, header);
    const positions = header.flatMap((column, position) =>
      columnMap.has(column.toLowerCase()) ? [position] : [],
    );
    const columns = positions.map((position) => columnMap.get(header[position]?.toLowerCase() ?? '') ?? '');
    table.projection = {
      positions,
      columns,
      coercers: buildColumnCoercers(name, columns, columnTypes),
    };
    if (columns.length === 0) {
      log.warn(`${name}: none of the server's columns map locally — its rows will be dropped`);
    }
  }

  private takeValueRows(table: TableIntake, rows: readonly unknown[][]): void {
    const { projection, state } = table;
    if (!projection) {
      // The line that could not be read may have been the header.
      if (this.lines.isHeld(state.table)) return;
      log.warn(`${state.table}: rows arrived before their column header — dropping the batch`);
      return;
    }
    const { positions, coercers } = projection;
    if (positions.length === 0) return;
    for (const row of rows) {
      const values = new Array<SqlValue>(positions.length);
      for (let i = 0; i < positions.length; i++) values[i] = coercers[i]?.(row[positions[i] as number]);
      table.values.push(values);
    }
    this.progress.onRows?.(rows.length);
    if (table.values.length >= BATCH_ROWS) this.flush(table);
  }

  private takeRecord(table: TableIntake, record: ServerRecord): void {
    table.records.push(record);
    this.progress.onRows?.(1);
    if (table.records.length >= BATCH_ROWS) this.flush(table);
  }

  // --- Writes -------------------------------------------------------------------------------------

  private flush(table: TableIntake): void {
    const { values, records, projection } = table;
    table.values = [];
    table.records = [];
    for (const rows of chunked(values, BATCH_ROWS)) {
      this.gate.queued();
      this.waiting.push({ table, columns: projection?.columns ?? [], rows });
      this.queue(() => databaseService.writeColumnarBatches(() => this.nextBatch()));
    }
    if (records.length > 0) this.queueRecords(table, records);
  }

  /** Also what was read since the step began: a first download is as fast as its rows get to the disk. */
  private nextBatch(): ColumnarBatch | null {
    const [next] = this.waiting;
    if (!next) return null;
    this.waiting.shift();
    const { table, columns, rows } = next;
    this.assertCurrentDatabase();
    return {
      table: table.state.table,
      columns,
      rows,
      onWritten: () => {
        table.written += rows.length;
        syncParts.notePulledRows(table.state.table);
        this.gate.settled();
      },
    };
  }

  private queueRecords(table: TableIntake, records: readonly ServerRecord[]): void {
    this.gate.queued();
    this.waiting.push(null);
    this.queue(async () => {
      this.waiting.shift();
      this.assertCurrentDatabase();
      await this.writeRecords(table.state, records);
      table.written += records.length;
      syncParts.notePulledRows(table.state.table);
      this.gate.settled();
    });
  }

  private async writeRecords(
    { table, columnMap, columnTypes }: TablePullState,
    records: readonly ServerRecord[],
  ): Promise<void> {
    const limit = await maxBindParameters();
    await databaseService.executeBatch(
      buildServerRowUpsertBatches(table, records, columnMap, limit, undefined, columnTypes),
    );
  }

  private queue(step: () => Promise<void>): void {
    this.writes = this.writes.then(async () => {
      if (this.writeFailure) return;
      try {
        await step();
      } catch (error) {
        this.writeFailure = { error };
        // The stream may be waiting for writes that come no more.
        while (this.gate.isBusy()) this.gate.settled();
      }
    });
  }
}
