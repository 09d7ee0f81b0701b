// What a push does to the queue: it claims a row at its revision, and settles it by what the server answered.
// A record that changed meanwhile keeps its row with what is still owed. All of this runs under the write lock.

import { type GatheredCall, isAdmitted, settleByGroup } from '../shared/gatherCalls';
import { noteDelivery } from './deliveryWatch';
import { IN_ID_LIST, idList } from './idList';
import { parseDirtyFields } from './mergePendingChange';
import { quoteIdentifier } from './quoteIdentifier';
import type { PendingChange, PendingOperation, SqlRow, SqlRunner } from './types';
import { writeVersions } from './writeVersions';

/** Pushes of one change whose answers may all have been lost. */
const KEPT_SENT_VALUES = 10;

/** Throws when the push's connection is closing or gone; runs right before each write. */
export type BeforeWrite = () => void;

export interface ClaimedChange
  extends Pick<PendingChange, 'operation' | 'dirtyFields' | 'revision' | 'sentValues'> {
  /** The local row at that revision; null when it is gone, and for a delete. */
  record: SqlRow | null;
}

export interface Claim {
  id: string;
  beforeWrite?: BeforeWrite;
}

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

export interface Settlement extends SettleOptions {
  id: string;
}

type QueuedRecord = Pick<PendingChange, 'tableName' | 'recordId'>;

interface NewVersion extends QueuedRecord {
  version?: string | null;
  beforeWrite?: BeforeWrite;
}

type QueueRow = Omit<PendingChange, 'createdAt' | 'attempts' | 'baseValues' | 'deletedFromSessionId'>;

const QUEUE_ROW = 'id, tableName, recordId, operation, dirtyFields, revision, inFlightRevision, sentValues';

export async function claimRows(
  db: SqlRunner,
  claims: readonly GatheredCall<Claim, ClaimedChange | null>[],
): Promise<void> {
  const admitted = claims.filter((call) => isAdmitted(call, call.item.beforeWrite));
  const rows = await db.executeSql<QueueRow>(
    `UPDATE __pending_changes SET inFlightRevision = revision WHERE id ${IN_ID_LIST} RETURNING ${QUEUE_ROW}`,
    [idList(admitted.map(({ item }) => item.id))],
  );
  const claimed = new Map(rows.map((row) => [row.id, row]));
  const found = admitted.flatMap((call) => {
    const row = claimed.get(call.item.id);
    if (!row) call.resolve(null);
    return row ? [{ ...call, item: row }] : [];
  });
  await settleByGroup(
    found,
    ({ tableName }) => tableName,
    async (table, calls) => {
      const records = await readRecords(db, table, calls);
      for (const { item, resolve } of calls) {
        const { operation, dirtyFields, revision, sentValues, recordId } = item;
        resolve({ operation, dirtyFields, revision, sentValues, record: records.get(recordId) ?? null });
      }
    },
  );
}

async function readRecords(
  db: SqlRunner,
  table: string,
  calls: readonly GatheredCall<QueueRow, unknown>[],
): Promise<Map<string, SqlRow>> {
  const ids = calls.flatMap(({ item }) => (item.operation === 'delete' ? [] : item.recordId));
  if (ids.length === 0) return new Map();
  const records = await db.executeSql<SqlRow & { id: string }>(
    `SELECT * FROM ${quoteIdentifier(table)} WHERE id ${IN_ID_LIST}`,
    [idList(ids)],
  );
  return new Map(records.map((record) => [record.id, record]));
}

export interface Sending {
  id: string;
  /** From `addSentValues`. */
  sentValues: string;
  beforeWrite?: BeforeWrite;
}

export async function recordSentValues(
  db: SqlRunner,
  calls: readonly GatheredCall<Sending, void>[],
): Promise<void> {
  const admitted = calls.filter((call) => isAdmitted(call, call.item.beforeWrite));
  if (admitted.length === 0) return;
  const byId = admitted.map(({ item }) => [item.id, item.sentValues]);
  await db.executeSql(
    `UPDATE __pending_changes SET sentValues = sent.value ->> 1
     FROM json_each(?) AS sent WHERE __pending_changes.id = sent.value ->> 0`,
    [JSON.stringify(byId)],
  );
  for (const { resolve } of admitted) resolve();
}

/**
 * The answer of a push may get lost. When the server then holds one of these values, it is this device's own and not
 * somebody else's change. The last entry is what goes out now.
 */
export function addSentValues(
  { sentValues, dirtyFields }: Pick<PendingChange, 'sentValues' | 'dirtyFields'>,
  record: SqlRow,
): string {
  const dirty = parseDirtyFields(dirtyFields)?.map((column) => column.toLowerCase());
  const values: SqlRow = {};
  for (const column of Object.keys(record)) {
    if (dirty?.includes(column.toLowerCase()) ?? true) values[column] = record[column] ?? null;
  }
  if (!sentValues) return JSON.stringify([values]);
  const earlier = new Map(parseSentValues(sentValues).map((sent) => [JSON.stringify(sent), sent]));
  return JSON.stringify([...[...earlier.values()].slice(-KEPT_SENT_VALUES), values]);
}

export function parseSentValues(stored: string | null | undefined): SqlRow[] {
  try {
    const sent: unknown = JSON.parse(stored ?? '[]');
    return Array.isArray(sent) ? sent : [];
  } catch {
    return [];
  }
}

export async function settleRows(
  db: SqlRunner,
  calls: readonly GatheredCall<Settlement, void>[],
): Promise<void> {
  const admitted = calls.filter((call) => isAdmitted(call, call.item.beforeWrite));
  const removed = await removeUnchanged(db, admitted);
  const versions: GatheredCall<NewVersion, void>[] = [];
  for (const call of admitted) {
    const row = removed.get(call.item.id) ?? (await settleChanged(db, call.item));
    if (row && call.item.delivered) noteDelivery(row.tableName, row.recordId);
    if (row) versions.push({ ...call, item: { ...call.item, ...row, version: call.item.rebase?.version } });
    else call.resolve();
  }
  await settleByGroup(
    versions,
    ({ tableName }) => tableName,
    async (table, members) => {
      const given = members.flatMap((call) => {
        const { recordId, version } = call.item;
        return version && isAdmitted(call, call.item.beforeWrite) ? [[recordId, version] as const] : [];
      });
      if (given.length > 0) await writeVersions(db, table, given);
      for (const { resolve } of members) resolve();
    },
  );
}

/** The ordinary end of a push: no newer change came to the row. Gives the records by the ids of their changes. */
async function removeUnchanged(
  db: SqlRunner,
  calls: readonly GatheredCall<Settlement, void>[],
): Promise<Map<string, QueuedRecord>> {
  const revisions = calls.flatMap(({ item: { id, revision } }) =>
    revision === undefined ? [] : [[id, revision]],
  );
  if (revisions.length === 0) return new Map();
  const rows = await db.executeSql<QueuedRecord & { id: string }>(
    `DELETE FROM __pending_changes WHERE (id, revision) IN (SELECT value ->> 0, value ->> 1 FROM json_each(?))
     RETURNING id, tableName, recordId`,
    [JSON.stringify(revisions)],
  );
  return new Map(rows.map(({ id, tableName, recordId }) => [id, { tableName, recordId }]));
}

/** Gives the row's record, or nothing when the row is gone. */
async function settleChanged(db: SqlRunner, settlement: Settlement): Promise<QueuedRecord | null> {
  const { id, revision, unconditional } = settlement;
  const [row] = await db.executeSql<QueueRow>(`SELECT ${QUEUE_ROW} FROM __pending_changes WHERE id = ?`, [
    id,
  ]);
  if (!row) return null;
  const acknowledged = revision ?? row.inFlightRevision;
  if (unconditional || acknowledged === null || row.revision === acknowledged) {
    await db.executeSql('DELETE FROM __pending_changes WHERE id = ?', [id]);
  } else {
    await keepOwed(db, row, acknowledged, settlement);
  }
  const { tableName, recordId } = row;
  return { tableName, recordId };
}

async function keepOwed(
  db: SqlRunner,
  row: QueueRow,
  acknowledged: number,
  { delivered, rebase }: SettleOptions,
): Promise<void> {
  const owed = stillOwed(row, delivered);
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
      row.id,
    ],
  );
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
  row: QueueRow,
  delivered: PendingOperation | undefined,
): Pick<PendingChange, 'operation' | 'dirtyFields'> {
  if (delivered === 'insert' && row.operation === 'insert') return { operation: 'update', dirtyFields: null };
  if (delivered === 'delete' && row.operation === 'update') {
    return { operation: 'insert', dirtyFields: row.dirtyFields };
  }
  return row;
}
