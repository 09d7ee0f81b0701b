// The shapes that pass between the database service, the functions that run on it, and its callers.
// Whoever only runs statements asks for a `SqlRunner`; whoever commits several together for a `SqlExecutor`.

import type { DbRow, DbValue } from '../../../host/contract';

export type SqlValue = DbValue;
export type SqlRow = DbRow;
export type SqlCommand = [sql: string, params: SqlValue[]];

/** Runs one statement and gives its rows; a write gives what it is told to return. */
export interface SqlRunner {
  executeSql<Row = SqlRow>(sql: string, params?: SqlValue[]): Promise<Row[]>;
}

export type PendingOperation = 'insert' | 'update' | 'delete';

export interface SqlTransaction extends SqlRunner {
  /** Queues a change on the transaction's own connection: it commits or rolls back with the rest. */
  enqueueChange(
    tableName: string,
    recordId: string,
    operation: PendingOperation,
    dirtyFields?: readonly string[] | null,
    baseValues?: string | null,
  ): Promise<void>;
}

/** The database service as its callers see it: single statements, groups that commit together, bulk writes. */
export interface SqlExecutor extends SqlRunner {
  transaction(work: (tx: SqlTransaction) => Promise<unknown>): Promise<void>;
  executeBatch(commands: SqlCommand[]): Promise<void>;
}

/** What the pending-changes queue needs of the service beyond `SqlExecutor`: the write lock. */
export interface LockingSqlExecutor extends SqlExecutor {
  /** For holders of the write lock; fails once the holder's connection is closing. */
  executeSqlUnlocked<Row = SqlRow>(sql: string, params?: SqlValue[]): Promise<Row[]>;
  acquireWriteLock(): Promise<() => void>;
  /** Fails when the connection that is open now closes before the lock is granted. */
  readUnderWriteLock<T>(work: () => Promise<T>): Promise<T>;
}

/** The reduced result set that migrations and the callers of `getDatabase` read. */
export interface SqlResultRows<Row = SqlRow> {
  rows: { length: number; item(index: number): Row | null };
  rowsAffected?: number;
}

/** One statement's result on the worker connection. */
export interface SqlResultSet<Row = SqlRow> extends SqlResultRows<Row> {
  rows: { length: number; item(index: number): Row | null; raw(): Row[]; _array: Row[] };
  rowsAffected: number;
  insertId?: number;
}

/** Runs one statement and gives a list that holds its one result set. */
export interface ResultSetConnection {
  executeSql<Row = SqlRow>(sql: string, params?: SqlValue[]): Promise<SqlResultRows<Row>[]>;
}

/** One row of the pending-changes queue, as stored. */
export interface PendingChange {
  id: string;
  tableName: string;
  recordId: string;
  operation: PendingOperation;
  /** ISO time of the row's creation or last merge; the queue's order. */
  createdAt: string;
  attempts: number;
  /** JSON array of column names; null means the whole row. */
  dirtyFields: string | null;
  /** JSON object: the local row before the first queued change. */
  baseValues: string | null;
  deletedFromSessionId: string | null;
  revision: number;
  /** The revision that a push has on the wire. */
  inFlightRevision: number | null;
  /** JSON array: the values of each push since the last one that the server acknowledged. */
  sentValues: string | null;
}
