// Runs every statement of the interface on whichever engine is open. Reads run at once; writes wait for the one
// write lock; transactions hold it from BEGIN to COMMIT and leave nothing behind when they fail.

import { Alert } from 'react-native';
import { CommandAdmissionClosedError } from '../../ground/platform/CommandAdmissionClosedError';
import { areDataWritesRefused, assertAdmitted } from '../../ground/platform/commandGate';
import { SyncCancelledError } from '../../shared/calls/SyncCancelledError';
import { bumpAppDataWriteEpoch, countIfAppDataWrite } from '../base/appDataWriteEpoch';
import { connectionGenerations } from '../base/connectionGeneration';
import { NOT_INITIALIZED_MESSAGE } from '../base/openFailures';
import { quoteIdentifier } from '../base/quoteIdentifier';
import { isDataWrite, isWriteStatement } from '../base/statementClasses';
import type { SqlCommand, SqlRow, SqlTransaction, SqlValue } from '../base/types';
import type { WriteLock } from '../base/WriteLock';
import type { DesktopDbConnection } from '../files/desktopDb';
import type { PendingChangesQueue } from '../queue/PendingChangesQueue';
import type { DatabaseConnection } from './DatabaseConnection';
import type { DatabasePersistence } from './DatabasePersistence';

/** Rows of one table, each with its values in the order of the columns. */
export interface ColumnarBatch {
  readonly table: string;
  readonly columns: string[];
  readonly rows: SqlValue[][];
  /** Called once they are stored. */
  onWritten(): void;
}

export class Statements {
  /** The connection to the file whose damage was told. */
  private damaged: DesktopDbConnection | null = null;

  constructor(
    private readonly connection: DatabaseConnection,
    private readonly lock: WriteLock,
    private readonly persistence: DatabasePersistence,
    private readonly queue: PendingChangesQueue,
  ) {}

  async executeSql<Row = SqlRow>(sql: string, params?: SqlValue[]): Promise<Row[]> {
    this.connection.assertOpen();
    if (!isWriteStatement(sql)) return this.executeSqlUnlocked<Row>(sql, params);
    assertWritable(sql);
    return this.lock.withCurrentConnection(() => this.executeSqlUnlocked<Row>(sql, params));
  }

  /** For callers that hold the write lock. */
  async executeSqlUnlocked<Row = SqlRow>(sql: string, params: SqlValue[] = []): Promise<Row[]> {
    const isWrite = isWriteStatement(sql);
    if (isWrite) this.lock.assertLockConnection();
    countIfAppDataWrite(sql);
    const { workerDb, db } = this.connection;
    if (workerDb) {
      const [{ rows }] = await workerDb.executeSql<Row>(sql, params).catch(this.tellDamage);
      return rows._array;
    }
    if (!db) throw new Error(NOT_INITIALIZED_MESSAGE);
    if (!isWrite) return db.query<Row>(sql, params);
    // Only a text without values may hold several statements.
    const returned = params.length > 0 ? db.query<Row>(sql, params) : [];
    if (params.length === 0) db.run(sql);
    this.persistence.schedulePersist();
    return returned;
  }

  /** The callback's result is dropped. Its statements see each other's effects, and so do reads made meanwhile. */
  async transaction(work: (tx: SqlTransaction) => Promise<unknown>): Promise<void> {
    this.connection.assertOpen();
    assertWritable();
    const { connectionGeneration } = connectionGenerations;
    const assertCurrent = () => {
      if (!connectionGenerations.admitsLockHolder(connectionGeneration)) throw new SyncCancelledError();
    };
    await this.lock.withCurrentConnection(async () => {
      const wasTableReady = this.queue.pendingChangesTableReady;
      try {
        await this.control('BEGIN');
        this.connection.inTransaction = true;
        await work(this.transactionObject(assertCurrent));
        await this.control('COMMIT');
      } catch (error) {
        if (connectionGeneration === connectionGenerations.connectionGeneration) await this.rollBack();
        // The table may have been created inside what was rolled back.
        if (!wasTableReady) this.queue.pendingChangesTableReady = false;
        throw error;
      } finally {
        this.connection.inTransaction = false;
      }
      this.persistence.schedulePersist();
    });
  }

  private transactionObject(assertCurrent: () => void): SqlTransaction {
    const executeSql = async <Row>(sql: string, params?: SqlValue[]) => {
      assertCurrent();
      return this.executeSqlUnlocked<Row>(sql, params);
    };
    return {
      executeSql,
      enqueueChange: async (tableName, recordId, operation, dirtyFields, baseValues) => {
        assertCurrent();
        await this.queue.enqueueWithin(
          { executeSql },
          { tableName, recordId, operation, dirtyFields, baseValues },
        );
      },
    };
  }

  /** The list takes effect whole or not at all. */
  async executeBatch(commands: SqlCommand[]): Promise<void> {
    if (commands.length === 0) return;
    const { workerDb } = this.connection;
    if (workerDb) {
      await this.writeInBulk(() => workerDb.sqlBatch(commands));
    } else if (this.connection.db) {
      await this.transaction(async (tx) => {
        for (const [sql, params] of commands) await tx.executeSql(sql, params);
      });
    }
  }

  /** INSERT OR REPLACE of every row; each row lists its values in the order of the columns. */
  async writeColumnarRows(table: string, columns: string[], rows: SqlValue[][]): Promise<void> {
    if (rows.length === 0 || columns.length === 0) return;
    const { workerDb } = this.connection;
    if (workerDb) {
      await this.writeInBulk(() => workerDb.writeColumnarRows(table, columns, rows));
      return;
    }
    const names = columns.map(quoteIdentifier).join(', ');
    const marks = columns.map(() => '?').join(', ');
    const sql = `INSERT OR REPLACE INTO ${quoteIdentifier(table)} (${names}) VALUES (${marks})`;
    await this.transaction(async (tx) => {
      for (const row of rows) await tx.executeSql(sql, row);
    });
  }

  /**
   * As `writeColumnarRows`, batch after batch until `next` has none. Each is on its way while the one before is written. None
   * is under way any more when it ends, also when one has failed.
   */
  async writeColumnarBatches(next: () => ColumnarBatch | null): Promise<void> {
    const { workerDb } = this.connection;
    if (!workerDb) {
      for (let batch = next(); batch; batch = next()) {
        await this.writeColumnarRows(batch.table, batch.columns, batch.rows);
        batch.onWritten();
      }
      return;
    }
    await this.lock.withCurrentConnection(async () => {
      let last: Promise<void> = Promise.resolve();
      try {
        for (let batch = next(); batch; batch = next()) {
          const { table, columns, rows, onWritten } = batch;
          this.lock.assertLockConnection();
          bumpAppDataWriteEpoch();
          const before = last;
          last = workerDb.writeColumnarRows(table, columns, rows).then(onWritten, this.tellDamage);
          // Its failure is told when its turn has come.
          last.catch(() => undefined);
          await before;
        }
      } finally {
        await last;
      }
    });
  }

  private writeInBulk(write: () => Promise<void>): Promise<void> {
    return this.lock.withCurrentConnection(() => {
      // Not before the lock is free: whoever reads until then doesn't see the write yet, and must learn of it.
      bumpAppDataWriteEpoch();
      return write().catch(this.tellDamage);
    });
  }

  /** Bad disks damage pages. What reads or writes them fails from then on, and another sync doesn't help. */
  private readonly tellDamage = (error: Error & { code?: string }): never => {
    const { workerDb } = this.connection;
    if (error.code?.startsWith('SQLITE_CORRUPT') && this.damaged !== workerDb) {
      this.damaged = workerDb;
      Alert.alert(
        'Some data on this device is damaged',
        "Sign out in Settings and sign in again: everything is loaded anew. If you can't sign out there, please contact support.",
      );
    }
    throw error;
  };

  private async control(statement: 'BEGIN' | 'COMMIT' | 'ROLLBACK'): Promise<void> {
    if (statement !== 'ROLLBACK') this.lock.assertLockConnection();
    const { workerDb, db } = this.connection;
    if (workerDb) await workerDb.executeSql(statement);
    else if (db) db.run(statement);
    else throw new Error(NOT_INITIALIZED_MESSAGE);
  }

  private async rollBack(): Promise<void> {
    try {
      await this.control('ROLLBACK');
    } catch {
      // The failure that led here is the one to report; without a connection there is nothing to undo.
    }
    // Reads made meanwhile saw what is gone again.
    bumpAppDataWriteEpoch();
  }
}

/** Refuses data writes, and every transaction, while the account closes; nothing has been written then. */
function assertWritable(sql?: string): void {
  if (sql !== undefined && !isDataWrite(sql)) return;
  if (areDataWritesRefused()) throw new CommandAdmissionClosedError();
  assertAdmitted({ dataWrite: true });
}
