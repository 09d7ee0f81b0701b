// What a push does to the queue: it claims a row at its revision, and settles it by what the server answered.
// A record that changed meanwhile keeps its row with what is still owed. All of this runs under the write lock.

import { parseDirtyFields } from './mergePendingChange';
import { quoteIdentifier } from './quoteIdentifier';
import type { PendingChange, PendingOperation, SqlRow, SqlRunner } from './types';

/** Pushes of one change whose answers may all have been lost. */
const KEPT_SENT_VALUES = 5;

/** Throws when the push's connection is closing or gone; runs right before each write. */
export type BeforeWrite = () => void;

export type ClaimedChange = Pick<PendingChange, 'operation' | 'dirtyFields' | 'revision'>;

export interface SettleOptions {
  /** The revision that the server acknowledged; else the one in flight. */
  revision?: number;
  /** Deletes the row whatever changed since. */
  unconditional?: boolean;
  /** What the server took. */
  delivered?: PendingOperation;
  /** The local row with its new version: the base of what is still owed. */
  rebase?: { record?: SqlRow | null; version?: string | null };
  beforeWrite?: BeforeWrite;
}

type SettledRow = Omit<
  PendingChange,
  'id' | 'createdAt' | 'attempts' | 'baseValues' | 'deletedFromSessionId'
>;

export async function claimRow(
  db: SqlRunner,
  id: string,
  beforeWrite?: BeforeWrite,
): Promise<ClaimedChange | null> {
  const [row] = await db.executeSql<SettledRow>(
    `SELECT tableName, recordId, operation, dirtyFields, revision, sentValues
     FROM __pending_changes WHERE id = ?`,
    [id],
  );
  beforeWrite?.();
  if (!row) return null;
  const { operation, dirtyFields, revision } = row;
  await db.executeSql(
    'UPDATE __pending_changes SET inFlightRevision = revision, sentValues = ? WHERE id = ?',
    [operation === 'update' ? await withValuesToSend(db, row) : null, id],
  );
  return { operation, dirtyFields, revision };
}

/**
 * The answer of a push may get lost. When the server then holds one of these values, it is this device's own and not
 * somebody else's change.
 */
async function withValuesToSend(db: SqlRunner, row: SettledRow): Promise<string> {
  const earlier = parseSentValues(row.sentValues);
  const [record] = await db.executeSql(`SELECT * FROM ${quoteIdentifier(row.tableName)} WHERE id = ?`, [
    row.recordId,
  ]);
  const dirty = parseDirtyFields(row.dirtyFields)?.map((column) => column.toLowerCase());
  const values = Object.fromEntries(
    Object.entries(record ?? {}).filter(([column]) => dirty?.includes(column.toLowerCase()) ?? true),
  );
  const isRepeated = JSON.stringify(earlier.at(-1)) === JSON.stringify(values);
  return JSON.stringify((isRepeated ? earlier : [...earlier, values]).slice(-KEPT_SENT_VALUES));
}

export function parseSentValues(stored: string | null | undefined): SqlRow[] {
  try {
    const sent: unknown = JSON.parse(stored ?? '[]');
    return Array.isArray(sent) ? sent : [];
  } catch {
    return [];
  }
}

export async function settleRow(db: SqlRunner, id: string, options: SettleOptions = {}): Promise<void> {
  const { rebase, beforeWrite } = options;
  const [row] = await db.executeSql<SettledRow>(
    `SELECT tableName, recordId, operation, dirtyFields, revision, inFlightRevision
     FROM __pending_changes WHERE id = ?`,
    [id],
  );
  beforeWrite?.();
  if (!row) return;
  const acknowledged = options.revision ?? row.inFlightRevision;
  if (options.unconditional || acknowledged === null) {
    await db.executeSql('DELETE FROM __pending_changes WHERE id = ?', [id]);
  } else if (row.revision === acknowledged) {
    await db.executeSql('DELETE FROM __pending_changes WHERE id = ? AND revision = ?', [id, acknowledged]);
  } else {
    const owed = stillOwed(row, options.delivered);
    await db.executeSql(
      `UPDATE __pending_changes SET operation = ?, dirtyFields = ?, baseValues = COALESCE(?, baseValues),
         sentValues = NULL,
         inFlightRevision = CASE WHEN inFlightRevision = ? THEN NULL ELSE inFlightRevision END
       WHERE id = ?`,
      [
        owed.operation,
        owed.dirtyFields,
        rebase?.record ? JSON.stringify(rebase.record) : null,
        acknowledged,
        id,
      ],
    );
  }
  if (rebase?.version) {
    beforeWrite?.();
    await db.executeSql(`UPDATE ${quoteIdentifier(row.tableName)} SET version = ? WHERE id = ?`, [
      rebase.version,
      row.recordId,
    ]);
  }
}

/** An attempt counts only against a row that did not change since the claim; the claim ends either way. */
export async function countFailedAttempt(
  db: SqlRunner,
  id: string,
  claimedRevision?: number | null,
): Promise<void> {
  const claimed = claimedRevision ?? null;
  await db.executeSql(
    `UPDATE __pending_changes SET
       attempts = attempts + (revision = COALESCE(?, inFlightRevision, revision)),
       inFlightRevision = CASE WHEN inFlightRevision = COALESCE(?, inFlightRevision) THEN NULL
                               ELSE inFlightRevision END
     WHERE id = ?`,
    [claimed, claimed, id],
  );
}

function stillOwed(
  row: SettledRow,
  delivered: PendingOperation | undefined,
): Pick<PendingChange, 'operation' | 'dirtyFields'> {
  if (delivered === 'insert' && row.operation === 'insert') return { operation: 'update', dirtyFields: null };
  if (delivered === 'delete' && row.operation === 'update') {
    return { operation: 'insert', dirtyFields: row.dirtyFields };
  }
  return row;
}
