// Writes of a synchronized table together with their queue entry: both commit or neither does, so that no change
// is shown on this device that would never reach the server.

import { quoteIdentifier } from '../base/quoteIdentifier';
import type { LockingSqlExecutor, SqlCommand, SqlRow, SqlRunner, SqlValue } from '../base/types';
import { PUSH_ORDERED_TABLES } from '../tables/syncedTables';
import type { BeforeWrite } from './settlePendingChange';

export type RecordFields = Record<string, SqlValue>;

export interface RecordToUpsert {
  table: string;
  recordId: string;
  /** The whole row: columns left out become null. */
  allFields: RecordFields;
}

export interface UpdateOptions {
  enqueue?: boolean;
  coerceBooleans?: boolean;
  quoteTable?: boolean;
  beforeWrite?: BeforeWrite;
  /** Runs an update that isn't queued, instead of the service. */
  db?: SqlRunner;
}

export async function upsertRecords(
  db: LockingSqlExecutor,
  items: readonly RecordToUpsert[],
  beforeWrite?: BeforeWrite,
): Promise<void> {
  await db.transaction(async (tx) => {
    beforeWrite?.();
    for (const { table, recordId, allFields } of items) {
      await tx.executeSql(...insertOrReplace(table, allFields));
      await tx.enqueueChange(table, recordId, 'insert');
    }
  });
}

export async function updateRecordFields(
  db: LockingSqlExecutor,
  table: string,
  recordId: string,
  fields: RecordFields,
  options: UpdateOptions = {},
): Promise<void> {
  const names = Object.keys(fields);
  if (names.length === 0) return;
  const [sql, params] = updateById(table, recordId, fields, options);
  if (!options.enqueue) {
    options.beforeWrite?.();
    await (options.db ?? db).executeSql(sql, params);
    return;
  }
  await db.transaction(async (tx) => {
    options.beforeWrite?.();
    // A pull may change the row at any moment before.
    const base = await captureConflictBase(tx, table, recordId);
    await tx.executeSql(sql, params);
    await tx.enqueueChange(table, recordId, 'update', names, base);
  });
}

/** The record as it stands before a change, for a merge should the server's copy have changed too. */
export async function captureConflictBase(
  db: SqlRunner,
  table: string,
  recordId: string,
): Promise<string | null> {
  if (!PUSH_ORDERED_TABLES.has(table)) return null;
  try {
    const [record] = await db.executeSql<SqlRow>(`SELECT * FROM ${quoteIdentifier(table)} WHERE id = ?`, [
      recordId,
    ]);
    return record ? JSON.stringify(record) : null;
  } catch {
    // Without a base the merge treats the change as based on an unknown row.
    return null;
  }
}

function insertOrReplace(table: string, fields: RecordFields): SqlCommand {
  const columns = Object.keys(fields);
  return [
    `INSERT OR REPLACE INTO ${quoteIdentifier(table)} (${columns.map(quoteIdentifier).join(', ')})
     VALUES (${columns.map(() => '?').join(', ')})`,
    Object.values(fields).map(storedForm),
  ];
}

function updateById(
  table: string,
  recordId: string,
  fields: RecordFields,
  { coerceBooleans, quoteTable }: UpdateOptions,
): SqlCommand {
  const assignments = Object.keys(fields).map((column) => `${quoteIdentifier(column)} = ?`);
  const values = Object.values(fields).map((value) => (coerceBooleans ? storedForm(value) : (value ?? null)));
  return [
    `UPDATE ${quoteTable ? quoteIdentifier(table) : table} SET ${assignments.join(', ')} WHERE id = ?`,
    [...values, recordId],
  ];
}

const storedForm = (value: SqlValue): SqlValue =>
  typeof value === 'boolean' ? Number(value) : (value ?? null);
