// How a local change enters the queue. A record that still waits keeps its one row: the new change is merged
// into it by fixed rules, and its revision rises so that a push on the wire notices.

import { quoteIdentifier } from '../base/quoteIdentifier';
import type { PendingChange, PendingOperation, SqlRow, SqlRunner } from '../base/types';
import { pendingChangeId } from '../tables/pendingChangesTable';
import { hasServerEtag } from '../tables/pushColumns';
import { findObservationSessionId, reportObservationDataChange } from './observationChangeFeed';

export interface NewChange {
  tableName: string;
  recordId: string;
  operation: PendingOperation;
  /** The columns that an update changed; none given means the whole row. */
  dirtyFields?: readonly string[] | null;
  /** JSON text of the row before the change. */
  baseValues?: string | null;
}

type QueuedChange = Pick<
  PendingChange,
  'id' | 'operation' | 'dirtyFields' | 'inFlightRevision' | 'sentValues'
>;

/** Runs on a connection whose write lock is held. A delete must be queued before its row goes. */
export async function mergePendingChange(db: SqlRunner, change: NewChange): Promise<void> {
  const { tableName, recordId, operation } = change;
  await reportObservationDataChange(db, tableName, recordId, operation);
  if (operation === 'insert') {
    // A new row is sent whole, whatever of it waits already: nobody has to look first.
    await insertRow(db, change, null);
    return;
  }
  const [queued] = await db.executeSql<QueuedChange>(
    `SELECT id, operation, dirtyFields, attempts, inFlightRevision, sentValues FROM __pending_changes
     WHERE tableName = ? AND recordId = ?`,
    [tableName, recordId],
  );
  // An update that was on its way when the row was deleted must not take the deletion's place.
  const isLate = queued?.operation === 'delete' && operation === 'update';
  if (isLate && !(await readRow(db, tableName, recordId))) return;
  const isUnsentInsert =
    queued?.operation === 'insert' && queued.inFlightRevision === null && !queued.sentValues;
  if (operation === 'delete' && isUnsentInsert && !(await isOnServer(db, tableName, recordId))) {
    await db.executeSql('DELETE FROM __pending_changes WHERE id = ?', [queued.id]);
    return;
  }
  const sessionId = operation === 'delete' ? await findObservationSessionId(db, tableName, recordId) : null;
  if (queued) await mergeInto(db, queued, change, sessionId);
  else await insertRow(db, change, sessionId);
}

/** A row that was sent before may be queued as an insert again: a target's summary is, with every data point. */
async function isOnServer(db: SqlRunner, tableName: string, recordId: string): Promise<boolean> {
  return hasServerEtag((await readRow(db, tableName, recordId))?.version);
}

async function readRow(db: SqlRunner, tableName: string, recordId: string): Promise<SqlRow | undefined> {
  const [row] = await db.executeSql<SqlRow>(`SELECT * FROM ${quoteIdentifier(tableName)} WHERE id = ?`, [
    recordId,
  ]);
  return row;
}

/** Only an insert can meet a change that waits. What was deleted and comes back still exists on the server. */
async function insertRow(db: SqlRunner, change: NewChange, sessionId: string | null): Promise<void> {
  const names = change.operation === 'update' && change.dirtyFields?.length ? change.dirtyFields : null;
  await db.executeSql(
    `INSERT INTO __pending_changes
       (id, tableName, recordId, operation, createdAt, dirtyFields, baseValues, deletedFromSessionId)
     VALUES (?, ?, ?, ?, ?, ?, ?, ?)
     ON CONFLICT (tableName, recordId) DO UPDATE SET
       operation = CASE operation WHEN 'delete' THEN 'update' ELSE 'insert' END,
       dirtyFields = NULL, createdAt = excluded.createdAt, attempts = 0, revision = revision + 1`,
    [
      pendingChangeId('pc'),
      change.tableName,
      change.recordId,
      change.operation,
      new Date().toISOString(),
      names && JSON.stringify(names),
      change.baseValues ?? null,
      sessionId,
    ],
  );
}

async function mergeInto(
  db: SqlRunner,
  queued: QueuedChange,
  change: NewChange,
  sessionId: string | null,
): Promise<void> {
  if (queued.operation === 'insert' && change.operation === 'update') {
    // A new record is pushed whole in any case: it keeps its place in the queue.
    await db.executeSql('UPDATE __pending_changes SET attempts = 0, revision = revision + 1 WHERE id = ?', [
      queued.id,
    ]);
    return;
  }
  await db.executeSql(
    `UPDATE __pending_changes SET operation = ?, dirtyFields = ?, createdAt = ?, attempts = 0,
       revision = revision + 1, deletedFromSessionId = COALESCE(?, deletedFromSessionId)
     WHERE id = ?`,
    [
      change.operation,
      queued.operation === 'update' && change.operation === 'update'
        ? mergeDirtyFields(queued.dirtyFields, change.dirtyFields)
        : null,
      new Date().toISOString(),
      sessionId,
      queued.id,
    ],
  );
}

function mergeDirtyFields(queued: string | null, added: readonly string[] | null | undefined): string | null {
  if (queued === null || !added) return queued;
  const names = parseDirtyFields(queued);
  return names && JSON.stringify([...new Set([...names, ...added])]);
}

let lastParsed: { stored: string | null; names: readonly string[] | null } = { stored: null, names: null };

/**
 * Null for a change of the whole row and for a list that can't be read. The rows of a long push are mostly about the same
 * columns.
 */
export function parseDirtyFields(stored: string | null): readonly string[] | null {
  if (stored !== lastParsed.stored) lastParsed = { stored, names: readNames(stored) };
  return lastParsed.names;
}

function readNames(stored: string | null): string[] | null {
  if (stored === null) return null;
  try {
    const names: unknown = JSON.parse(stored);
    return Array.isArray(names) ? names.map(String) : null;
  } catch {
    return null;
  }
}
