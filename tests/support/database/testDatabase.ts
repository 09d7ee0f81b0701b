// A database for tests, on either real engine, with the service's own statement layer and queue over it.

import { afterAll } from 'vitest';
import { asResultSets } from '../../../src/database/base/resultSets';
import type {
  LockingSqlExecutor,
  ResultSetConnection,
  SqlRow,
  SqlValue,
} from '../../../src/database/base/types';
import { WriteLock } from '../../../src/database/base/WriteLock';
import { DatabaseConnection } from '../../../src/database/connection/DatabaseConnection';
import type { DatabasePersistence } from '../../../src/database/connection/DatabasePersistence';
import { Statements } from '../../../src/database/connection/Statements';
import { openDesktopDb } from '../../../src/database/files/desktopDb';
import { createMemoryDatabase } from '../../../src/database/files/memoryEngine';
import { PendingChangesQueue } from '../../../src/database/queue/PendingChangesQueue';
import { installWorkerDb, type WorkerDb } from './workerDb';

/**
 * 'worker' keeps an encrypted file behind a message port, 'memory' lives inside the test process;
 * a suite loops over both to run the same cases on each.
 */
export type TestEngine = 'worker' | 'memory';
export const TEST_ENGINES: TestEngine[] = ['worker', 'memory'];

export interface TestDatabase extends LockingSqlExecutor {
  queue: PendingChangesQueue;
  /** As migrations and repairs get it. */
  migrationConnection: ResultSetConnection;
  insert(table: string, row: Record<string, SqlValue>): Promise<void>;
  /** The row with every column, or null. */
  getRecordById(table: string, id: string): Promise<SqlRow | null>;
  close(): Promise<void>;
}

/** One worker serves a whole test file, as one serves a page; each database is a file of its own. */
let worker: WorkerDb | null = null;
/**
 * Raised before each use, so the names run test-1.db, test-2.db and so on; all of them lie in the
 * one directory of the shared worker and must not meet.
 */
let files = 0;
afterAll(() => worker?.dispose());

/**
 * Exactly one of `workerDb` and `db` is set on the connection, which is why closing can try both.
 */
export async function openTestDatabase(engine: TestEngine): Promise<TestDatabase> {
  const connection = new DatabaseConnection();
  if (engine === 'worker') {
    worker ??= installWorkerDb();
    connection.workerDb = await openDesktopDb(`test-${++files}.db`, 'test key');
  } else {
    connection.db = await createMemoryDatabase();
  }

  const lock = new WriteLock();
  // Nothing is saved on a schedule here: the request is taken and dropped. The cast stands for the
  // rest of the class.
  const persistence = { schedulePersist: () => undefined } as unknown as DatabasePersistence;
  // The queue needs this executor and the statements need the queue, so these arrows name
  // `statements` before it is declared. That works because they read it only when called; a call
  // made before the declaration below has run would throw.
  const db: LockingSqlExecutor = {
    executeSql: (sql, params) => statements.executeSql(sql, params),
    executeSqlUnlocked: (sql, params) => statements.executeSqlUnlocked(sql, params),
    executeBatch: (commands) => statements.executeBatch(commands),
    transaction: (work) => statements.transaction(work),
    // Has to be the very lock that `Statements` receives below, or the two would not exclude each
    // other.
    acquireWriteLock: () => lock.acquireWriteLock(),
    readUnderWriteLock: (work) => lock.withCurrentConnection(work),
  };
  const queue = new PendingChangesQueue(db);
  const statements = new Statements(connection, lock, persistence, queue);
  return {
    ...db,
    queue,
    migrationConnection: asResultSets({ executeSql: db.executeSqlUnlocked }),
    // Keys and values of one object come in the same order, so each value meets its column: { id:
    // 'a', n: 1 } gives (id, n) VALUES (?, ?). Table and column names go into the text as they
    // are; only values are bound.
    async insert(table, row) {
      const columns = Object.keys(row);
      await db.executeSql(
        `INSERT INTO ${table} (${columns.join(', ')}) VALUES (${columns.map(() => '?').join(', ')})`,
        Object.values(row),
      );
    },
    // No match leaves index 0 undefined, which becomes null.
    getRecordById: async (table, id) =>
      (await db.executeSql(`SELECT * FROM ${table} WHERE id = ?`, [id]))[0] ?? null,
    close: async () => {
      await connection.workerDb?.close();
      connection.db?.close();
    },
  };
}
