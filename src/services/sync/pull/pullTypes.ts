// The lines of a pull answer, what callers ask of a pull, and what they learn from it.

import type { ColumnTypes } from '../../../database/tables/columnCoercers';
import type { ColumnMap, ServerRecord } from '../../../database/tables/serverRowWriter';

/** One line of the answer. Exactly one of `error`, `done`, `c`, `v` and `r` counts, in this order. */
export interface PullLine {
  /** The table that the line is about. */
  t?: string;
  /** The server failed the table. */
  error?: string;
  /** The table is complete. */
  done?: boolean;
  /** Rows that the server counted for the table. */
  count?: number;
  /** The table's scope revision. */
  s?: number;
  /** The table's rows were limited by the months window. */
  w?: boolean;
  /** Column names of the value rows that follow. */
  c?: string[];
  v?: unknown[][];
  r?: ServerRecord;
}

export interface PullOptions {
  /** Lower bound of the server's modification time; absent asks for every row in the months window. */
  modifiedSince?: string | null;
  signal: AbortSignal;
  monthsOfData?: number | null;
  /** Nearer edge of the months window. */
  monthsUpTo?: number | null;
  /** Absent or empty: every synced table. */
  tables?: readonly string[];
  repairStrandedConfig?: boolean;
  /** Tables whose delivered ids the result reports. */
  collectIdsOf?: readonly string[];
  /** Keeps what completed when the answer is cut off, instead of throwing. */
  keepCompletedOnCut?: boolean;
  /** Told once, before the request. */
  onPrimed?: (attempted: ReadonlySet<string>) => void;
  onTableDone?: (table: string, rowsApplied: number) => Promise<void> | void;
}

export interface PullResult {
  /** Rows applied, for each completed table. */
  rows: Map<string, number>;
  completed: Set<string>;
  /** The reason for every table that failed, on this device or on the server. */
  failures: Map<string, string>;
  attempted: Set<string>;
  /** Tables that a whole answer never mentioned. */
  unserved: Set<string>;
  /** Rows received. */
  totalRows: number;
  allComplete: boolean;
  advertisedColumns: Map<string, readonly string[]>;
  scopeRevisions: Map<string, number>;
  /** In lower case, deletions included. */
  deliveredIds?: Map<string, Set<string>>;
  /** A line could not be read. */
  heldLine?: true;
  /** What cut the answer short. */
  cutBy?: Error;
  /** Tables that failed on the server and not on this device too. */
  serverFailed?: Set<string>;
}

/** Rows as the server sends them: lists of values under one list of column names. */
export interface PulledRows {
  columns: readonly string[];
  values: (readonly unknown[])[];
}

/** Values beyond the columns are dropped, missing ones count as null. */
export function recordOf(columns: readonly string[], values: readonly unknown[]): ServerRecord {
  return Object.fromEntries(columns.map((column, index) => [column, values[index] ?? null]));
}

/** A table of a running pull. */
export interface TablePullState {
  table: string;
  columnMap: ColumnMap;
  columnTypes: ColumnTypes;
  /** The columns of the table's last header line. */
  wireColumns: readonly string[] | null;
  buffer: PulledRows;
  /** Rows handed to the writer so far. */
  applied: number;
}

/** Most ids in one list of a statement of the pull. */
export const PULL_ID_CHUNK = 500;
