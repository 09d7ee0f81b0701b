// A database for tests, on either real engine, with the service's own statement layer and queue over it. What the
// layers above the database register is replaced by the smallest thing that answers.

import { afterAll } from 'vitest';
import type { ClinicalDataRules } from '../../src/database/clinicalDataRules';
import { DatabaseConnection } from '../../src/database/DatabaseConnection';
import type { DatabasePersistence } from '../../src/database/DatabasePersistence';
import { registerDatabaseCollaborator } from '../../src/database/databaseCollaborators';
import { openDesktopDb } from '../../src/database/desktopDb';
import { createMemoryDatabase } from '../../src/database/memoryEngine';
import { PendingChangesQueue } from '../../src/database/PendingChangesQueue';
import { asResultSets } from '../../src/database/resultSets';
import { Statements } from '../../src/database/Statements';
import type { LockingSqlExecutor, ResultSetConnection, SqlRow } from '../../src/database/types';
import { WriteLock } from '../../src/database/WriteLock';
import { installWorkerDb, type WorkerDb } from './workerDb';

/**
 * Opens a fresh database on the chosen engine and wires a write lock, a change queue and the
 * statement layer around it, so that tests run real SQL. SQL from a test or from the queue passes
 * through one executor object into the statement layer, which in turn holds the queue. Worker
 * databases share one worker, kept in this module until the test file ends; closing a database
 * leaves that worker running for the next.
 */
export type TestEngine = 'worker' | 'memory';
export const TEST_ENGINES: TestEngine[] = ['worker', 'memory'];

export interface TestDatabase extends LockingSqlExecutor {
  queue: PendingChangesQueue;
  /** As migrations and repairs get it. */
  migrationConnection: ResultSetConnection;
  close(): Promise<void>;
}

/** One worker serves a whole test file, as one serves a page; each database is a file of its own. */
let worker: WorkerDb | null = null;
/**
 * Counts up across the test file: the first two worker databases are test-1.db and test-2.db, so
 * neither finds the other's rows.
 */
let files = 0;
afterAll(() => worker?.dispose());

export async function openTestDatabase(engine: TestEngine): Promise<TestDatabase> {
  const connection = new DatabaseConnection();
  if (engine === 'worker') {
    worker ??= installWorkerDb();
    connection.workerDb = await openDesktopDb(`test-${++files}.db`, 'test key');
  } else {
    connection.db = await createMemoryDatabase();
  }

  const lock = new WriteLock();
  const persistence = { schedulePersist: () => undefined } as unknown as DatabasePersistence;
  // The queue needs an executor and the statement layer needs the queue, so this object closes the
  // circle. Its arrows read `statements` only when called; a call before that constant is set
  // below would throw.
  const db: LockingSqlExecutor = {
    executeSql: (sql, params) => statements.executeSql(sql, params),
    executeSqlUnlocked: (sql, params) => statements.executeSqlUnlocked(sql, params),
    executeBatch: (commands) => statements.executeBatch(commands),
    transaction: (work) => statements.transaction(work),
    acquireWriteLock: () => lock.acquireWriteLock(),
    getRecordById: async (table, id) =>
      (await statements.executeSql<SqlRow>(`SELECT * FROM ${table} WHERE id = ?`, [id]))[0] ?? null,
  };
  const queue = new PendingChangesQueue(db);
  const statements = new Statements(connection, lock, persistence, queue);
  registerDatabaseCollaborator('clinicalData', clinicalDataForTests);
  return {
    ...db,
    queue,
    migrationConnection: asResultSets({ executeSql: db.executeSqlUnlocked }),
    // Only the handle of the chosen engine was set, so one of these two calls does nothing.
    close: async () => {
      await connection.workerDb?.close();
      connection.db?.close();
    },
  };
}

/** For a test that needs more, spread this and replace the member. */
export const clinicalDataForTests: ClinicalDataRules = {
  reportObservationDataChange: async () => undefined,
  findObservationSessionId: async (db, table, id) => {
    if (table !== 'msemr_observation') return null;
    const [row] = await db.executeSql<{ session: string | null }>(
      'SELECT kvt_encounterservice_id AS session FROM msemr_observation WHERE id = ?',
      [id],
    );
    return row?.session ?? null;
  },
  queuedDescendantsQuery: () => null,
  // Valid SQL that matches no row, so running it changes nothing.
  manualObservationDateRepairSql: () => 'UPDATE msemr_observation SET id = id WHERE 0',
  repairDuplicatedExclusionTrails: async () => 0,
  createSubmittedSessionObservationCheck: async () => () => false,
  // Cuts each mark together with the line break before it: "Good\n[seen-by:u1]" gives "Good", and
  // null gives an empty text.
  parseObservationNote: (storedText) => ({ text: (storedText ?? '').replace(/\n?\[seen-by:[^\]]*\]/g, '') }),
  // Null means that this user's mark already has a line, so there is nothing to store. Otherwise
  // the mark becomes the last line: "Good" and u1 give "Good\n[seen-by:u1]". Without stored text
  // the list starts empty, which keeps a blank line from coming first.
  markSeenBy: (storedText, userId) => {
    const mark = `[seen-by:${userId}]`;
    const lines = storedText ? storedText.split('\n') : [];
    return lines.includes(mark) ? null : [...lines, mark].join('\n');
  },
};
