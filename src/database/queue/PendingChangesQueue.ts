// The queue of local changes that the server doesn't have yet, over the database service's open connection.
// Changes are merged in the order in which they were made; every write to the queue holds the write lock.

import { DEFAULT_ETAG_VERSION } from '../../config/constants';
import { assertAdmitted } from '../../ground/platform/commandGate';
import { parseJsonFields } from '../../shared/text/parseJson';
import { IN_ID_LIST, idList } from '../base/idList';
import type { LockingSqlExecutor, PendingChange, PendingOperation, SqlRow, SqlRunner } from '../base/types';
import { createPendingChangesTable } from '../tables/pendingChangesTable';
import { mergePendingChange, type NewChange, parseDirtyFields } from './mergePendingChange';
import { queuedDescendantsQuery } from './observationChangeFeed';
import { PushedChanges } from './PushedChanges';
import {
  captureConflictBase,
  type RecordFields,
  type RecordToUpsert,
  type UpdateOptions,
  updateRecordFields,
  upsertRecords,
} from './recordedWrites';
import type { BeforeWrite } from './settlePendingChange';

const ROWS_PER_READ = 1000;
/** A push asks the server for a new row with a base; a signature that it has already stays as it is there. */
const IS_NEVER_SENT = `operation = 'insert' AND sentValues IS NULL AND inFlightRevision IS NULL
  AND baseValues IS NULL AND tableName <> 'kvt_attestation'`;

type DirtyFields = Set<string> | null;
type PendingRecord = Pick<PendingChange, 'id' | 'tableName' | 'recordId' | 'operation'>;

export class PendingChangesQueue {
  /**
   * The table is known to exist on the open connection. The service clears it when the connection goes, and when a
   * transaction that began without it rolls back.
   */
  pendingChangesTableReady = false;

  /** The last change queued outside a transaction; a closing connection waits for it. */
  enqueueChain: Promise<unknown> = Promise.resolve();

  /** What pushes do with it. */
  readonly pushed: PushedChanges;

  /** The changes that had never been sent as the connection opened, with their revisions, as JSON. */
  private unsentAtOpening = '[]';

  private readonly unlocked: SqlRunner;

  constructor(private readonly db: LockingSqlExecutor) {
    this.unlocked = { executeSql: (sql, params) => db.executeSqlUnlocked(sql, params) };
    this.pushed = new PushedChanges(db);
  }

  /** For a connection that closed: the next one starts with an unknown table and an empty chain. */
  reset(): void {
    this.pendingChangesTableReady = false;
    this.enqueueChain = Promise.resolve();
    this.pushed.reset();
  }

  async ensurePendingChangesTable(): Promise<void> {
    if (!this.pendingChangesTableReady)
      await this.underLock((db) => this.ensurePendingChangesTableUnlocked(db));
  }

  /** For callers that hold the write lock. */
  async ensurePendingChangesTableUnlocked(db: SqlRunner = this.unlocked): Promise<void> {
    if (this.pendingChangesTableReady) return;
    await createPendingChangesTable(db);
    const [unsent] = await db.executeSql<{ changes: string }>(
      `SELECT json_group_array(json_array(id, revision)) AS changes FROM __pending_changes WHERE ${IS_NEVER_SENT}`,
    );
    this.unsentAtOpening = unsent?.changes ?? '[]';
    this.pendingChangesTableReady = true;
  }

  enqueueChange(
    tableName: string,
    recordId: string,
    operation: PendingOperation,
    dirtyFields?: readonly string[] | null,
    baseValues?: string | null,
  ): Promise<void> {
    const merge = () =>
      this.underLock((db) =>
        this.enqueueWithin(db, { tableName, recordId, operation, dirtyFields, baseValues }),
      );
    const run = this.enqueueChain.then(merge, merge);
    this.enqueueChain = run;
    return run;
  }

  /** Inside a transaction, on its own connection: the lock is held already. */
  async enqueueWithin(db: SqlRunner, change: NewChange): Promise<void> {
    assertAdmitted({ dataWrite: true, isQueued: true });
    await this.ensurePendingChangesTableUnlocked(db);
    await mergePendingChange(db, change);
  }

  /** Resolves once the write lock was free and every change queued so far is stored or has failed. */
  async settleQueuedWrites(): Promise<void> {
    const release = await this.db.acquireWriteLock();
    release();
    await this.enqueueChain.catch(() => undefined);
  }

  /** Oldest first. A long queue is read in pieces, each of which the interface takes in without a halt. */
  async getPendingChanges(): Promise<PendingChange[]> {
    await this.ensurePendingChangesTable();
    const pages = await this.db.executeSql<{ first: number; last: number }>(
      `SELECT MIN(place) AS first, MAX(place) AS last FROM (
         SELECT rowid AS place, (row_number() OVER (ORDER BY rowid) - 1) / ${ROWS_PER_READ} AS page
         FROM __pending_changes)
       GROUP BY page ORDER BY page`,
    );
    const reads = pages.map(({ first, last }) =>
      this.db.executeSql<PendingChange>(
        'SELECT * FROM __pending_changes WHERE rowid BETWEEN ? AND ? ORDER BY rowid',
        [first, last],
      ),
    );
    const changes = (await Promise.all(reads)).flat();
    return changes.sort((a, b) => (a.createdAt < b.createdAt ? -1 : a.createdAt > b.createdAt ? 1 : 0));
  }

  /** New rows that wait since the connection opened, unchanged and never sent; oldest first. */
  async getUnsentSinceOpening(): Promise<PendingChange[]> {
    await this.ensurePendingChangesTable();
    return this.db.executeSql<PendingChange>(
      `SELECT * FROM __pending_changes WHERE ${IS_NEVER_SENT}
         AND (id, revision) IN (SELECT value ->> 0, value ->> 1 FROM json_each(?))
       ORDER BY createdAt`,
      [this.unsentAtOpening],
    );
  }

  async getPendingChangeCount(): Promise<number> {
    return (await this.getPendingChangeStats()).count;
  }

  async getPendingChangeStats(): Promise<{ count: number; oldestCreatedAt: string | null }> {
    await this.ensurePendingChangesTable();
    const [stats] = await this.db.executeSql<{ count: number; oldestCreatedAt: string | null }>(
      'SELECT count(*) AS count, MIN(createdAt) AS oldestCreatedAt FROM __pending_changes',
    );
    return stats ?? { count: 0, oldestCreatedAt: null };
  }

  /**
   * By the stored record id, which may differ from the given one in letter case; records without a change are absent. Null
   * when the whole row changed, and when the stored list can't be read.
   */
  async getDirtyFieldsMap(
    tableName: string,
    recordIds: readonly string[],
  ): Promise<Map<string, DirtyFields>> {
    if (recordIds.length === 0) return new Map();
    const rows = await this.db.executeSql<Pick<PendingChange, 'recordId' | 'dirtyFields'>>(
      `SELECT recordId, dirtyFields FROM __pending_changes WHERE tableName = ? AND LOWER(recordId) ${IN_ID_LIST}`,
      [tableName, idList(new Set(recordIds.map((id) => id.toLowerCase())))],
    );
    return new Map(
      rows.map(({ recordId, dirtyFields }) => {
        const names = parseDirtyFields(dirtyFields);
        return [recordId, names && new Set(names)];
      }),
    );
  }

  captureConflictBase(tableName: string, recordId: string): Promise<string | null> {
    return captureConflictBase(this.db, tableName, recordId);
  }

  /** The row as it was before its first queued change; null when none was captured or it can't be read. */
  async getConflictBase(tableName: string, recordId: string): Promise<SqlRow | null> {
    try {
      const [row] = await this.db.executeSql<Pick<PendingChange, 'baseValues'>>(
        'SELECT baseValues FROM __pending_changes WHERE tableName = ? AND recordId = ?',
        [tableName, recordId],
      );
      return parseJsonFields(row?.baseValues) as SqlRow | null;
    } catch {
      return null;
    }
  }

  /** Deletes count as well: their rows are gone, and the change itself names the session. */
  async hasPendingObservationChangesForSession(sessionId: string): Promise<boolean> {
    await this.ensurePendingChangesTable();
    const [row] = await this.db.executeSql<{ n: number }>(
      `SELECT count(*) AS n FROM __pending_changes pc
       LEFT JOIN kvt_goaltargetobservation answer
         ON pc.tableName = 'kvt_goaltargetobservation' AND answer.id = pc.recordId
       LEFT JOIN msemr_observationcomponent component
         ON component.id = CASE pc.tableName WHEN 'msemr_observationcomponent' THEN pc.recordId
                                             ELSE answer.kvt_observationcomponent_id END
       LEFT JOIN msemr_observation observation
         ON observation.id = CASE pc.tableName WHEN 'msemr_observation' THEN pc.recordId
                                               ELSE component.msemr_observation_id END
       WHERE pc.tableName IN ('msemr_observation', 'msemr_observationcomponent', 'kvt_goaltargetobservation')
         AND (observation.kvt_encounterservice_id = ? OR lower(pc.deletedFromSessionId) = lower(?))`,
      [sessionId, sessionId],
    );
    return (row?.n ?? 0) > 0;
  }

  /** The queued children of an observation or of one of its components. */
  async getPendingClinicalDescendants(tableName: string, recordId: string): Promise<PendingRecord[]> {
    if (tableName !== 'msemr_observation' && tableName !== 'msemr_observationcomponent') return [];
    const query = queuedDescendantsQuery(tableName, recordId);
    if (!query) return [];
    await this.ensurePendingChangesTable();
    return this.db.executeSql<PendingRecord>(query.sql, query.params);
  }

  async getEncounterAssignmentIdsWithPendingSync(assignmentIds: readonly string[]): Promise<Set<string>> {
    if (assignmentIds.length === 0) return new Set();
    await this.ensurePendingChangesTable();
    return this.idsOf(
      `SELECT DISTINCT ea.id FROM kvt_encounterassignment ea
       JOIN __pending_changes pc
         ON (pc.tableName = 'kvt_encounterassignment' AND pc.recordId = ea.id)
         OR (pc.tableName = 'msemr_encounter' AND pc.recordId = ea.kvt_encounter_id)
       WHERE ea.id ${IN_ID_LIST}`,
      [idList(assignmentIds)],
    );
  }

  async getEncounterAssignmentIdsNotYetOnServer(assignmentIds: readonly string[]): Promise<Set<string>> {
    if (assignmentIds.length === 0) return new Set();
    return this.idsOf(
      `SELECT id FROM kvt_encounterassignment
       WHERE id ${IN_ID_LIST} AND (version IS NULL OR version = '' OR version = ?)`,
      [idList(assignmentIds), DEFAULT_ETAG_VERSION],
    );
  }

  upsertRecord(table: string, recordId: string, allFields: RecordFields): Promise<void> {
    return upsertRecords(this.db, [{ table, recordId, allFields }]);
  }

  upsertRecords(items: readonly RecordToUpsert[], beforeWrite?: BeforeWrite): Promise<void> {
    return upsertRecords(this.db, items, beforeWrite);
  }

  updateRecordFields(
    table: string,
    recordId: string,
    fields: RecordFields,
    options?: UpdateOptions,
  ): Promise<void> {
    return updateRecordFields(this.db, table, recordId, fields, options);
  }

  updateRecord(table: string, recordId: string, fields: RecordFields): Promise<void> {
    return updateRecordFields(this.db, table, recordId, fields, { enqueue: true, quoteTable: true });
  }

  private underLock<T>(work: (db: SqlRunner) => Promise<T>): Promise<T> {
    return this.db.readUnderWriteLock(() => work(this.unlocked));
  }

  private async idsOf(sql: string, params: string[]): Promise<Set<string>> {
    const rows = await this.db.executeSql<{ id: string }>(sql, params);
    return new Set(rows.map((row) => row.id));
  }
}
