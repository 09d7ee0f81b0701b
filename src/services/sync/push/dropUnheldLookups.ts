// Leaves lookups to rows that neither this device nor the organisation holds out of a push: the server would refuse the
// whole change for them. When it can't be told, the change waits.

import { databaseService } from '../../../database/databaseService';
import { NAV_PROPERTY_BINDINGS } from '../../../database/navPropertyBindings';
import { SYNCED_TABLES } from '../../../database/syncedTables';
import type { SqlRunner } from '../../../database/types';
import { isGuid } from '../../../shared/ids';
import { SyncCancelledError } from '../../../shared/SyncCancelledError';
import { logger } from '../../logger/logger';
import { LookupCheckUnavailable } from './LookupCheckUnavailable';
import { copyScope, type LookupScope, type LookupVerdict, openDatabaseScope } from './lookupScopes';
import {
  type KeepServerRow,
  keepsFailing,
  type LookupReference,
  lookupKey,
  readPresentKeys,
  referencedId,
  resolveLookups,
} from './resolveLookups';
import { warnOnce } from './warnOnce';

type Row = Record<string, unknown>;

export interface LookupOptions {
  /** An old copy to look into instead of the open database, and the copy's id. */
  db?: SqlRunner;
  /**
   * Without it the copy's scope is named by a running number, and its failure counts are not
   * shared with another handle of the same copy.
   */
  dbId?: string;
  /** Uses only what earlier checks found out: reads and asks nothing. */
  knownOnly?: boolean;
  /**
   * Handed on to resolveLookups; the knownOnly path returns before it is used.
   */
  keep?: KeepServerRow;
}

const log = logger.child('Sync');

/**
 * Returns the record itself when nothing is dropped, otherwise a shallow copy without the dropped
 * columns; the input is not changed. A check that can't be finished throws LookupCheckUnavailable,
 * so no half-checked record comes back.
 */
export async function dropUnheldLookups<T extends Row>(
  table: string,
  record: T,
  { db, dbId, knownOnly = false, keep }: LookupOptions = {},
): Promise<T> {
  const references = referencesOf(table, record);
  if (references.length === 0) return record;
  const scope = db ? copyScope(db, dbId) : openDatabaseScope();
  if (knownOnly) {
    // A string is a settled absence, since "held" is never stored. A promise is a check still
    // running, so that lookup stays in.
    const known = references.filter(({ key }) => typeof scope.verdicts.get(key) === 'string');
    return without(record, known);
  }

  // Taken before the first await, so that a database switch during any later step is noticed.
  const isStale = staleness();
  const verdicts = await resolveLookups(references, { scope, keep, isStale });
  const reasons = new Map<LookupReference, LookupVerdict>();
  for (const reference of references) {
    const known = verdicts.get(reference.key);
    // A verdict may still be a running check. If it rejects, the error leaves this function and
    // the whole change waits, even when other lookups are settled.
    const verdict = typeof known === 'object' ? await settledVerdict(scope, reference, known) : known;
    // A reference without a verdict counts as held; only "absent" and "inactive" go on.
    if (verdict && verdict !== 'held') reasons.set(reference, verdict);
  }
  const dropped = await stillAbsent(scope, [...reasons.keys()], isStale);
  // Checked after the last await: verdicts reached across a database switch must neither drop
  // columns nor be logged.
  if (isStale()) throw new LookupCheckUnavailable(table);
  for (const reference of dropped) {
    const { column, key } = reference;
    // The key leaves out the record id, so ten records that miss the same row through the same
    // column share one warning.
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

/** Null when it can't be told. */
export async function isReferencedRowHeld(table: string, id: string): Promise<boolean | null> {
  // An id that is no GUID can't be looked up; referencesOf passes over such values too.
  if (!isGuid(id)) return true;
  const isStale = staleness();
  const scope = openDatabaseScope();
  const reference: LookupReference = { column: '', table, id, key: lookupKey(table, id) };
  let isHeld: boolean | null;
  try {
    // The inner await gives the map, the outer one the verdict, which may itself be a promise.
    const verdict = await (await resolveLookups([reference], { scope, isStale })).get(reference.key);
    isHeld = !verdict || verdict === 'held' || (await stillAbsent(scope, [reference], isStale)).length === 0;
  } catch (error) {
    // Only an unavailable check becomes null; every other error goes to the caller.
    if (!(error instanceof LookupCheckUnavailable)) throw error;
    isHeld = null;
  }
  // Comes after the catch, so that neither an answer nor a null from a replaced connection is
  // returned.
  if (isStale()) throw new SyncCancelledError();
  return isHeld;
}

function referencesOf(table: string, record: Row): LookupReference[] {
  const bindings = NAV_PROPERTY_BINDINGS[table];
  if (!bindings) return [];
  // Bindings are looked up by lower-case name, but the reference keeps the record's own spelling,
  // which without() compares exactly.
  return Object.keys(record).flatMap((column) => {
    const binding = bindings[column.toLowerCase()];
    const id = record[column];
    // A null lookup is no reference, so a cleared field stays in the record.
    if (!binding || !SYNCED_TABLES.includes(binding.table) || typeof id !== 'string' || !isGuid(id))
      return [];
    return [{ column, table: binding.table, id, key: lookupKey(binding.table, id) }];
  });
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
    // Thrown anew to name the referenced table and to say whether this key keeps failing.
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
    const { table, id, key } = reference;
    const present = await readPresentKeys(table, [id], { scope, isStale, number: Number.POSITIVE_INFINITY });
    // Forgetting the verdict makes the next check start afresh instead of dropping a lookup whose
    // row has arrived. When the read gives no answer, the reference stays absent.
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

/**
 * Compares against the connection generation at the time of the call, so each check needs its own.
 */
function staleness(): () => boolean {
  const generation = databaseService.connectionGeneration;
  return () => databaseService.connectionGeneration !== generation;
}
