// What the lookup checks know, kept apart for each database that they look into: the open one, forgotten when it closes,
// and old copies that are pushed beside it.

import { IN_ID_LIST, idList } from '../../../../database/base/idList';
import { quoteIdentifier } from '../../../../database/base/quoteIdentifier';
import type { SqlRunner } from '../../../../database/base/types';
import { databaseService } from '../../../../database/databaseService';
import { getAccountKey } from '../../../../ground/environment/environments';
import { gatherCalls } from '../../../../shared/calls/gatherCalls';

/** "inactive": the server holds the row, but nothing may refer to it any more. */
export type AbsenceReason = 'absent' | 'inactive';
export type LookupVerdict = 'held' | AbsenceReason;

interface FailureCount {
  failures: number;
  /** The number of the check that counted last; overlapping checks count one failure once. */
  countedAt: number;
}

export interface LookupReference {
  column: string;
  table: string;
  id: string;
  /** The same for the same row, however its id is spelled. */
  key: string;
}

export interface LookupScope {
  /** Names the database in warnings that are given once. */
  name: string;
  db: SqlRunner;
  isOpenDatabase: boolean;
  /** The keys of those of the references whose rows exist; changes that are pushed together share one read. */
  readHeldKeys: (references: readonly LookupReference[]) => Promise<ReadonlySet<string>>;
  /** By reference key; a promise while a check runs. "held" is never kept: the row may go. */
  verdicts: Map<string, AbsenceReason | Promise<LookupVerdict>>;
  failures: Map<string, FailureCount>;
}

let open: { generation: number; scope: LookupScope } | null = null;
const copies = new WeakMap<SqlRunner, LookupScope>();
const failuresByCopyName = new Map<string, LookupScope['failures']>();
let unnamedCopies = 0;

export const lookupKey = (table: string, id: string): string => `${table}:${id.toLowerCase()}`;

export function openDatabaseScope(): LookupScope {
  const generation = databaseService.connectionGeneration;
  if (open?.generation !== generation) {
    open = { generation, scope: createScope('active', databaseService, true, new Map()) };
  }
  return open.scope;
}

export function copyScope(db: SqlRunner, dbId?: string): LookupScope {
  const known = copies.get(db);
  if (known) return known;
  const name = dbId
    ? `copy:${getAccountKey()}:${dbId}`
    : `copy:unnamed:${getAccountKey()}:${++unnamedCopies}`;
  const failures = failuresByCopyName.get(name) ?? new Map();
  if (dbId) failuresByCopyName.set(name, failures);
  const scope = createScope(name, db, false, failures);
  copies.set(db, scope);
  return scope;
}

const createScope = (
  name: string,
  db: SqlRunner,
  isOpenDatabase: boolean,
  failures: LookupScope['failures'],
): LookupScope => ({
  name,
  db,
  isOpenDatabase,
  readHeldKeys: heldKeysReader(db),
  verdicts: new Map(),
  failures,
});

/**
 * Every question is answered at the same time: the changes of a push go on together, and share what they do next. The
 * keys that a question gets may be those of all.
 */
const heldKeysReader = (db: SqlRunner): LookupScope['readHeldKeys'] =>
  gatherCalls<readonly LookupReference[], ReadonlySet<string>>(async (questions) => {
    const idsByTable = new Map<string, Set<string>>();
    for (const { item: references } of questions) {
      for (const { table, id } of references) {
        const ids = idsByTable.get(table);
        if (ids) ids.add(id);
        else idsByTable.set(table, new Set([id]));
      }
    }
    const held = new Set<string>();
    const failures = new Map<string, unknown>();
    await Promise.all(
      [...idsByTable].map(([table, ids]) =>
        readHeldKeys(db, table, ids, held).catch((error) => failures.set(table, error)),
      ),
    );
    for (const { item: references, resolve, reject } of questions) {
      const failed = failures.size > 0 && references.find(({ table }) => failures.has(table));
      if (failed) reject(failures.get(failed.table));
      else resolve(held);
    }
  });

async function readHeldKeys(
  db: SqlRunner,
  table: string,
  ids: ReadonlySet<string>,
  held: Set<string>,
): Promise<void> {
  const rows = await db.executeSql<{ id: string }>(
    `SELECT id FROM main.${quoteIdentifier(table)} WHERE id ${IN_ID_LIST}`,
    [idList(inEachCase(ids))],
  );
  for (const { id } of rows) held.add(lookupKey(table, id));
}

function* inEachCase(ids: Iterable<string>): Iterable<string> {
  for (const id of ids) {
    const lower = id.toLowerCase();
    yield lower;
    yield id.toUpperCase();
    if (id !== lower) yield id;
  }
}
