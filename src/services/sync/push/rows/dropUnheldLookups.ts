// Leaves lookups to rows that neither this device nor the organisation holds out of a push: the server would refuse the
// whole change for them. When it can't be told, the change waits.

import type { SqlRunner } from '../../../../database/base/types';
import { databaseService } from '../../../../database/databaseService';
import { isGuid } from '../../../../ground/ids/ids';
import { logger } from '../../../../ground/logger/logger';
import { SyncCancelledError } from '../../../../shared/calls/SyncCancelledError';
import { warnOnce } from '../refusals/warnOnce';
import { LookupCheckUnavailable } from './LookupCheckUnavailable';
import {
  copyScope,
  type LookupReference,
  type LookupScope,
  type LookupVerdict,
  lookupKey,
  openDatabaseScope,
} from './lookupScopes';
import { pushedColumnOf } from './pushedColumnOf';
import {
  type KeepServerRow,
  keepsFailing,
  readPresentKeys,
  referencedId,
  resolveLookups,
} from './resolveLookups';

type Row = Record<string, unknown>;

export interface LookupOptions {
  /** An old copy to look into instead of the open database, and the copy's id. */
  db?: SqlRunner;
  dbId?: string;
  /** Uses only what earlier checks found out: reads and asks nothing. */
  knownOnly?: boolean;
  keep?: KeepServerRow;
}

const log = logger.child('Sync');

export async function dropUnheldLookups<T extends Row>(
  table: string,
  record: T,
  { db, dbId, knownOnly = false, keep }: LookupOptions = {},
): Promise<T> {
  const references = referencesOf(table, record);
  if (references.length === 0) return record;
  const scope = db ? copyScope(db, dbId) : openDatabaseScope();
  if (knownOnly) {
    const known = references.filter(({ key }) => typeof scope.verdicts.get(key) === 'string');
    return without(record, known);
  }

  const isStale = staleness();
  if (await areHeldHere(scope, references)) {
    if (isStale()) throw new LookupCheckUnavailable(table);
    return record;
  }
  const verdicts = await resolveLookups(references, { scope, keep, isStale });
  const reasons = new Map<LookupReference, LookupVerdict>();
  for (const reference of references) {
    const known = verdicts.get(reference.key);
    const verdict = typeof known === 'object' ? await settledVerdict(scope, reference, known) : known;
    if (verdict && verdict !== 'held') reasons.set(reference, verdict);
  }
  const dropped = await stillAbsent(scope, [...reasons.keys()], isStale);
  if (isStale()) throw new LookupCheckUnavailable(table);
  for (const reference of dropped) {
    const { column, key } = reference;
    warnOnce(
      log,
      `${scope.name} ${table} ${column} ${key}`,
      '[sync] leaving out a lookup to a row this organization does not have',
      {
        table,
        record: record.id,
        field: column,
        referencedTable: reference.table,
        ...referencedId(reference.table, key),
        reason: reasons.get(reference),
      },
    );
  }
  return without(record, dropped);
}

/** Those of a table's records that refer only to rows of this device: nothing has to be left out of them. */
export async function recordsWithHeldLookups<T extends Row>(
  table: string,
  records: readonly T[],
): Promise<ReadonlySet<T>> {
  // The rows of a table all have the same columns.
  const columns = Object.keys(records[0] ?? {}).filter((column) => pushedColumnOf(table, column).lookupTable);
  const references = records.map((record) => referencesOf(table, record, columns));
  try {
    const held = await openDatabaseScope().readHeldKeys(references.flat());
    return new Set(records.filter((_, index) => references[index]?.every(({ key }) => held.has(key))));
  } catch {
    // The check of the single record reads again, and counts and reports what fails.
    return new Set();
  }
}

/** Null when it can't be told. */
export async function isReferencedRowHeld(table: string, id: string): Promise<boolean | null> {
  if (!isGuid(id)) return true;
  const isStale = staleness();
  const scope = openDatabaseScope();
  const reference: LookupReference = { column: '', table, id, key: lookupKey(table, id) };
  let isHeld: boolean | null;
  try {
    const verdict = await (await resolveLookups([reference], { scope, isStale })).get(reference.key);
    isHeld = !verdict || verdict === 'held' || (await stillAbsent(scope, [reference], isStale)).length === 0;
  } catch (error) {
    if (!(error instanceof LookupCheckUnavailable)) throw error;
    isHeld = null;
  }
  if (isStale()) throw new SyncCancelledError();
  return isHeld;
}

/** The ordinary case, found out with little work: a long push asks it for every row. */
async function areHeldHere(scope: LookupScope, references: readonly LookupReference[]): Promise<boolean> {
  try {
    const held = await scope.readHeldKeys(references);
    return references.every(({ key }) => held.has(key));
  } catch {
    // The full check reads again, and counts and reports what fails.
    return false;
  }
}

function referencesOf(table: string, record: Row, columns = Object.keys(record)): LookupReference[] {
  const references: LookupReference[] = [];
  for (const column of columns) {
    const referenced = pushedColumnOf(table, column).lookupTable;
    const id = record[column];
    if (referenced === undefined || typeof id !== 'string' || !isGuid(id)) continue;
    references.push({ column, table: referenced, id, key: lookupKey(referenced, id) });
  }
  return references;
}

async function settledVerdict(
  scope: LookupScope,
  { table, key }: LookupReference,
  verdict: Promise<LookupVerdict>,
): Promise<LookupVerdict> {
  try {
    return await verdict;
  } catch (error) {
    if (!(error instanceof LookupCheckUnavailable)) throw error;
    throw new LookupCheckUnavailable(table, keepsFailing(scope, key));
  }
}

/** A pull may have brought the row while the check ran. */
async function stillAbsent(
  scope: LookupScope,
  references: readonly LookupReference[],
  isStale: () => boolean,
): Promise<LookupReference[]> {
  const absent: LookupReference[] = [];
  for (const reference of references) {
    const { table, key } = reference;
    const check = { scope, isStale, number: Number.POSITIVE_INFINITY };
    const present = await readPresentKeys(table, [reference], check);
    if (present?.has(key)) scope.verdicts.delete(key);
    else absent.push(reference);
  }
  return absent;
}

function without<T extends Row>(record: T, references: readonly LookupReference[]): T {
  if (references.length === 0) return record;
  const columns = references.map(({ column }) => column);
  return Object.fromEntries(Object.entries(record).filter(([column]) => !columns.includes(column))) as T;
}

function staleness(): () => boolean {
  const generation = databaseService.connectionGeneration;
  return () => databaseService.connectionGeneration !== generation;
}
