// What a push does to the queue: it claims a row at its revision, and settles it by what the server answered.
// A record that changed meanwhile keeps its row with what is still owed. All of this runs under the write lock.

import { type GatheredCall, isAdmitted, settleByGroup } from '../../shared/calls/gatherCalls';
import { noteDelivery } from '../base/deliveryWatch';
import { IN_ID_LIST, idList } from '../base/idList';
import { quoteIdentifier } from '../base/quoteIdentifier';
import type { PendingChange, SqlRow, SqlRunner } from '../base/types';
import { parseDirtyFields } from './mergePendingChange';

/** Pushes of one change whose answers may all have been lost. */
const KEPT_SENT_VALUES = 10;

/** Throws when the push's connection is closing or gone; runs right before each write. */
export type BeforeWrite = () => void;

export interface ClaimedChange
  extends Pick<PendingChange, 'operation' | 'dirtyFields' | 'revision' | 'inFlightRevision' | 'sentValues'> {
  /** The local row at that revision; null when it is gone, and for a delete. */
  record: SqlRow | null;
  /** As it was before the claim. */
  earlierSentValues: string | null;
}

export interface ClaimOptions {
  beforeWrite?: BeforeWrite;
  /** The revision that an earlier push has claimed stays the one in flight. */
  keepsEarlier?: boolean;
  /** The rows go out as they are claimed: what is sent of them is recorded in the same go. */
  isForSending?: boolean;
}

/** Changes of one table, by their ids. */
export interface Claim extends ClaimOptions {
  tableName: string;
  ids: readonly string[];
}

/** By the changes' ids; those that are gone are absent. */
export type ClaimedChanges = ReadonlyMap<string, ClaimedChange>;

export interface SettleOptions {
  /** The revision that the server acknowledged; else the one in flight. */
  revision?: number;
  /** Deletes the row whatever changed since. */
  unconditional?: boolean;
  /** What the server took. */
  delivered?: Delivered;
  /** The local row as it was sent, the base of what is still owed, and its new version, which its table gets too. */
  rebase?: { table: string; record?: SqlRow | null; version?: string | null };
  beforeWrite?: BeforeWrite;
}

export interface Settlement extends Omit<SettleOptions, 'beforeWrite'> {
  id: string;
}

/** Changes of one table. */
export interface SettledChanges extends Pick<SettleOptions, 'beforeWrite'> {
  settlements: readonly Settlement[];
}

type QueuedRecord = Pick<PendingChange, 'tableName' | 'recordId'>;
type Delivered = Pick<PendingChange, 'tableName' | 'recordId' | 'operation'>;
type QueueRow = Omit<PendingChange, 'createdAt' | 'attempts' | 'baseValues' | 'deletedFromSessionId'>;

const QUEUE_ROW = 'id, tableName, recordId, operation, dirtyFields, revision, inFlightRevision, sentValues';

/** Under the write lock, so that nothing comes between what is read and what is claimed. */
export async function claimRows(
  db: SqlRunner,
  claims: readonly GatheredCall<Claim, ClaimedChanges>[],
): Promise<void> {
  const reading = db.executeSql<QueueRow>(
    `SELECT ${QUEUE_ROW} FROM __pending_changes WHERE id ${IN_ID_LIST}`,
    [idList(claims.flatMap(({ item }) => item.ids))],
  );
  await settleByGroup(
    claims,
    ({ tableName }) => tableName,
    async (table, calls) => {
      const [queued, records] = await Promise.all([reading, readRecords(db, table, calls)]);
      const rows = new Map(queued.map((row) => [row.id, row]));
      const admitted = calls.filter((call) => isAdmitted(call, call.item.beforeWrite));
      const claimed = admitted.map(({ item }) => claimOf(item, rows, records));
      await writeClaims(db, claimed);
      for (const [index, { resolve }] of admitted.entries()) resolve(claimed[index] ?? new Map());
    },
  );
}

function claimOf(
  { ids, keepsEarlier, isForSending }: Claim,
  rows: ReadonlyMap<string, QueueRow>,
  records: ReadonlyMap<string, SqlRow>,
): ClaimedChanges {
  const changes = new Map<string, ClaimedChange>();
  for (const id of ids) {
    const row = rows.get(id);
    if (!row) continue;
    const { operation, dirtyFields, revision, sentValues: earlierSentValues } = row;
    const record = (operation !== 'delete' && records.get(row.recordId)) || null;
    const inFlightRevision = (keepsEarlier ? row.inFlightRevision : null) ?? revision;
    const sentValues = isForSending && record ? addSentValues(row, record) : earlierSentValues;
    changes.set(id, {
      operation,
      dirtyFields,
      revision,
      inFlightRevision,
      sentValues,
      earlierSentValues,
      record,
    });
  }
  return changes;
}

async function writeClaims(db: SqlRunner, claimed: readonly ClaimedChanges[]): Promise<void> {
  const given = claimed.flatMap((changes) =>
    [...changes].map(([id, { inFlightRevision, sentValues, earlierSentValues }]) =>
      sentValues === earlierSentValues ? [id, inFlightRevision] : [id, inFlightRevision, sentValues],
    ),
  );
  if (given.length === 0) return;
  await db.executeSql(
    `UPDATE __pending_changes
     SET inFlightRevision = given.value ->> 1, sentValues = COALESCE(given.value ->> 2, sentValues)
     FROM json_each(?) AS given WHERE __pending_changes.id = given.value ->> 0`,
    [JSON.stringify(given)],
  );
}

async function readRecords(
  db: SqlRunner,
  table: string,
  calls: readonly GatheredCall<Claim, unknown>[],
): Promise<Map<string, SqlRow>> {
  const records = await db.executeSql<SqlRow & { id: string }>(
    `SELECT * FROM ${quoteIdentifier(table)}
     WHERE id IN (SELECT recordId FROM __pending_changes WHERE id ${IN_ID_LIST})`,
    [idList(calls.flatMap(({ item }) => item.ids))],
  );
  return new Map(records.map((record) => [record.id, record]));
}

export interface Sending {
  /** By the changes' ids, from `addSentValues`. */
  sentValues: ReadonlyMap<string, string>;
  beforeWrite?: BeforeWrite;
}

export async function recordSentValues(
  db: SqlRunner,
  calls: readonly GatheredCall<Sending, void>[],
): Promise<void> {
  const admitted = calls.filter((call) => isAdmitted(call, call.item.beforeWrite));
  if (admitted.length === 0) return;
  const byId = admitted.flatMap(({ item }) => [...item.sentValues]);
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
  const dirty = parseDirtyFields(dirtyFields);
  const values = dirty ? pickColumns(record, dirty) : record;
  if (!sentValues) return JSON.stringify([values]);
  const earlier = new Map(parseSentValues(sentValues).map((sent) => [JSON.stringify(sent), sent]));
  // The first entry stays: the server holds a new row as it was then.
  const kept = [...earlier.values()];
  kept.splice(1, kept.length - KEPT_SENT_VALUES);
  return JSON.stringify([...kept, values]);
}

/** The letter case of a queued name may differ from the column's. */
function pickColumns(record: SqlRow, names: readonly string[]): SqlRow {
  const columns = names.every((name) => name in record)
    ? names
    : Object.keys(record).filter((column) => names.some((name) => isSameText(name, column)));
  return Object.fromEntries(columns.map((column) => [column, record[column] ?? null]));
}

const isSameText = (a: string, b: string): boolean => a.toLowerCase() === b.toLowerCase();

export function parseSentValues(stored: string | null | undefined): SqlRow[] {
  try {
    const sent: unknown = JSON.parse(stored ?? '[]');
    return Array.isArray(sent) ? sent : [];
  } catch {
    return [];
  }
}

/** Versions come first: a crash in between leaves a change that is sent again, and none that seems to conflict. */
export async function settleRows(
  db: SqlRunner,
  calls: readonly GatheredCall<SettledChanges, void>[],
): Promise<void> {
  const admitted = calls.filter((call) => isAdmitted(call, call.item.beforeWrite));
  const [, changed] = await Promise.all([writeNewVersions(db, admitted), removeUnchanged(db, admitted)]);
  for (const { item, resolve } of admitted) {
    for (const settlement of item.settlements) {
      const { id, revision, delivered } = settlement;
      if (revision === undefined || changed.has(id)) await settleChanged(db, settlement);
      if (delivered) noteDelivery(delivered.tableName, delivered.recordId);
    }
    resolve();
  }
}

/** Only for records whose change is still queued. Never rejects: a table that fails does so for its own calls alone. */
const writeNewVersions = (
  db: SqlRunner,
  calls: readonly GatheredCall<SettledChanges, void>[],
): Promise<void> =>
  settleByGroup(
    calls.filter(({ item }) => versionedIn(item).length > 0),
    (item) => versionedIn(item)[0]?.rebase?.table ?? '',
    async (tableName, members) => {
      const table = quoteIdentifier(tableName);
      const settlements = members.flatMap(({ item }) => versionedIn(item));
      const versions = settlements.map(({ id, rebase }) => [id, rebase?.version]);
      await db.executeSql(
        `UPDATE ${table} SET version = given.version
         FROM (SELECT (SELECT recordId FROM __pending_changes WHERE id = value ->> 0) AS recordId,
                      value ->> 1 AS version FROM json_each(?)) AS given
         WHERE ${table}.id = given.recordId`,
        [JSON.stringify(versions)],
      );
    },
  );

const versionedIn = ({ settlements }: SettledChanges): readonly Settlement[] =>
  settlements.filter(({ rebase }) => rebase?.version);

/** The ordinary end of a push. Gives the ids of the changes to which something newer came. */
async function removeUnchanged(
  db: SqlRunner,
  calls: readonly GatheredCall<SettledChanges, void>[],
): Promise<ReadonlySet<string>> {
  const revisions = calls
    .flatMap(({ item }) => item.settlements)
    .flatMap(({ id, revision }) => (revision === undefined ? [] : [[id, revision]]));
  if (revisions.length === 0) return new Set();
  const given = [JSON.stringify(revisions)];
  const [, changed] = await Promise.all([
    db.executeSql(
      `DELETE FROM __pending_changes
       WHERE (id, revision) IN (SELECT value ->> 0, value ->> 1 FROM json_each(?))`,
      given,
    ),
    db.executeSql<{ id: string }>(
      'SELECT id FROM __pending_changes WHERE id IN (SELECT value ->> 0 FROM json_each(?))',
      given,
    ),
  ]);
  return new Set(changed.map(({ id }) => id));
}

async function settleChanged(db: SqlRunner, settlement: Settlement): Promise<void> {
  const { id, revision, unconditional } = settlement;
  const [row] = await db.executeSql<QueueRow>(`SELECT ${QUEUE_ROW} FROM __pending_changes WHERE id = ?`, [
    id,
  ]);
  if (!row) return;
  const acknowledged = revision ?? row.inFlightRevision;
  if (unconditional || acknowledged === null || row.revision === acknowledged) {
    await db.executeSql('DELETE FROM __pending_changes WHERE id = ?', [id]);
  } else {
    await keepOwed(db, row, acknowledged, settlement);
  }
}

async function keepOwed(
  db: SqlRunner,
  row: QueueRow,
  acknowledged: number,
  { delivered, rebase }: SettleOptions,
): Promise<void> {
  const owed = stillOwed(row, delivered);
  const base = rebase?.record && { ...rebase.record, ...(rebase.version && { version: rebase.version }) };
  if (base && owed.operation === 'update')
    owed.dirtyFields = await changedSince(db, row, base, owed.dirtyFields);
  await db.executeSql(
    `UPDATE __pending_changes SET operation = ?, dirtyFields = ?, baseValues = COALESCE(?, baseValues),
       sentValues = NULL,
       inFlightRevision = CASE WHEN inFlightRevision = ? THEN NULL ELSE inFlightRevision END
     WHERE id = ?`,
    [owed.operation, owed.dirtyFields, base ? JSON.stringify(base) : null, acknowledged, row.id],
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
  { operation, dirtyFields }: QueueRow,
  delivered: Delivered | undefined,
): Pick<PendingChange, 'operation' | 'dirtyFields'> {
  if (delivered?.operation === 'insert' && operation === 'insert')
    return { operation: 'update', dirtyFields: null };
  if (delivered?.operation === 'delete' && operation === 'update')
    return { operation: 'insert', dirtyFields };
  return { operation, dirtyFields };
}

/** The changed columns that the server doesn't have yet. What others make of the rest from now on is theirs. */
async function changedSince(
  db: SqlRunner,
  { tableName, recordId }: QueuedRecord,
  delivered: SqlRow,
  dirtyFields: string | null,
): Promise<string | null> {
  const [record] = await db.executeSql<SqlRow>(`SELECT * FROM ${quoteIdentifier(tableName)} WHERE id = ?`, [
    recordId,
  ]);
  if (!record) return dirtyFields;
  const names = parseDirtyFields(dirtyFields);
  const changed = Object.keys(record).filter(
    (column) =>
      !isSameText(column, 'version') &&
      (record[column] ?? null) !== (delivered[column] ?? null) &&
      (!names || names.some((name) => isSameText(name, column))),
  );
  return JSON.stringify(changed);
}
