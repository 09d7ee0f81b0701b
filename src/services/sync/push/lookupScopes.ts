// What the lookup checks know, kept apart for each database that they look into: the open one, forgotten when it closes,
// and old copies that are pushed beside it.

import { getAccountKey } from '../../../config/environments';
import { databaseService } from '../../../database/databaseService';
import type { SqlRunner } from '../../../database/types';

/** "inactive": the server holds the row, but nothing may refer to it any more. */
export type AbsenceReason = 'absent' | 'inactive';
export type LookupVerdict = 'held' | AbsenceReason;

interface FailureCount {
  failures: number;
  /** The number of the check that counted last; overlapping checks count one failure once. */
  countedAt: number;
}

export interface LookupScope {
  /** Names the database in warnings that are given once. */
  name: string;
  db: SqlRunner;
  isOpenDatabase: boolean;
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
): LookupScope => ({ name, db, isOpenDatabase, verdicts: new Map(), failures });
