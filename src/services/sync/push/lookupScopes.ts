// What the lookup checks know, kept apart for each database that they look into: the open one, forgotten when it closes,
// and old copies that are pushed beside it.

import { getAccountKey } from '../../../config/environments';
import { databaseService } from '../../../database/databaseService';
import { IN_ID_LIST, idList } from '../../../database/idList';
import { quoteIdentifier } from '../../../database/quoteIdentifier';
import type { SqlRunner } from '../../../database/types';
import { gatherCalls } from '../../../shared/gatherCalls';

/** "inactive": the server holds the row, but nothing may refer to it any more. */
export type AbsenceReason = 'absent' | 'inactive';
export type LookupVerdict = 'held' | AbsenceReason;

interface FailureCount {
  failures: number;
  /** The number of the check that counted last; overlapping checks count one failure once. */
  countedAt: number;
}

interface ExistenceQuestion {
  table: string;
  ids: readonly string[];
}

export interface LookupScope {
  /** Names the database in warnings that are given once. */
  name: string;
  db: SqlRunner;
  isOpenDatabase: boolean;
  /** Those of the ids whose rows exist, in lower case; changes that are pushed together share one read. */
  readExistingIds: (question: ExistenceQuestion) => Promise<ReadonlySet<string>>;
  /** By reference key; a promise while a check runs. "held" is never kept: the row may go. */
  verdicts: Map<string, AbsenceReason | Promise<LookupVerdict>>;
  failures: Map<string, FailureCount>;
}

let open: { generation: number; scope: LookupScope } | null = null;
const copies = new WeakMap<SqlRunner, LookupScope>();
const failuresByCopyName = new Map<string, LookupScope['failures']>();
let unnamedCopies = 0;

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
  readExistingIds: existenceReader(db),
  verdicts: new Map(),
  failures,
});

/** Every question is answered at the same time: the changes of a push go on together, and share what they do next. */
const existenceReader = (db: SqlRunner): LookupScope['readExistingIds'] =>
  gatherCalls<ExistenceQuestion, ReadonlySet<string>>(async (questions) => {
    const idsByTable = new Map<string, Set<string>>();
    for (const { item } of questions) {
      const ids = idsByTable.get(item.table) ?? new Set();
      for (const id of item.ids) ids.add(id).add(id.toLowerCase()).add(id.toUpperCase());
      idsByTable.set(item.table, ids);
    }
    const answers = new Map([...idsByTable].map(([table, ids]) => [table, readExistingIds(db, table, ids)]));
    await Promise.allSettled(answers.values());
    for (const { item, resolve, reject } of questions) answers.get(item.table)?.then(resolve, reject);
  });

async function readExistingIds(
  db: SqlRunner,
  table: string,
  ids: ReadonlySet<string>,
): Promise<ReadonlySet<string>> {
  const rows = await db.executeSql<{ id: string }>(
    `SELECT id FROM main.${quoteIdentifier(table)} WHERE id ${IN_ID_LIST}`,
    [idList(ids)],
  );
  return new Set(rows.map(({ id }) => id.toLowerCase()));
}
