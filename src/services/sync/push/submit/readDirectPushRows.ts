// Gives the rows of a direct push the form in which they are sent. Whoever reads them again later sees from the same form
// whether they changed.
import { IN_ID_LIST, idList } from '../../../../database/base/idList';
import { quoteIdentifier } from '../../../../database/base/quoteIdentifier';
import type { SqlRow, SqlRunner } from '../../../../database/base/types';
import { cleanRecordForPush, hasUnknownOption } from '../rows/cleanRecordForPush';
import { dropUnheldLookups } from '../rows/dropUnheldLookups';
import type { RowAttempt } from '../rows/RowAttempt';
import { unsentColumnsOf } from '../rows/rowChanges';

export interface DirectPushRow {
  readonly id: string;
  readonly attempt: RowAttempt;
  readonly columns: Readonly<Record<string, unknown>>;
  /** Something of the row stays out: a reference to a row that the organisation lacks, or a value without a code. */
  readonly isMissingValue: boolean;
}

/** Rows that are gone are left out. Throws `LookupCheckUnavailable` when it can't be told which references hold. */
export async function readDirectPushRows(
  attempts: readonly RowAttempt[],
  usesPlatform: boolean,
): Promise<DirectPushRow[]> {
  const rows = attempts.map(async (attempt) => {
    const { change, content: row } = attempt;
    if (!row) return [];
    const record = await dropUnheldLookups(change.tableName, row);
    return [toDirectPushRow(attempt, row, record, usesPlatform)];
  });
  return (await Promise.all(rows)).flat();
}

/** The rows as they stand now, cleaned as they were when they were sent; asks nobody. */
export async function readSentRowsAgain(
  db: SqlRunner,
  table: string,
  sent: ReadonlyMap<string, DirectPushRow>,
  usesPlatform: boolean,
): Promise<Map<string, DirectPushRow>> {
  const again = new Map<string, DirectPushRow>();
  for (const stored of await selectRows(db, table, sent.keys())) {
    const id = String(stored.id);
    const attempt = sent.get(id)?.attempt;
    if (!attempt) continue;
    const row: SqlRow = { ...stored, version: attempt.content?.version ?? null };
    const record = await dropUnheldLookups(table, row, { knownOnly: true });
    again.set(id, toDirectPushRow(attempt, row, record, usesPlatform));
  }
  return again;
}

export const selectRows = (db: SqlRunner, table: string, ids: Iterable<string>): Promise<SqlRow[]> =>
  db.executeSql(`SELECT * FROM ${quoteIdentifier(table)} WHERE id ${IN_ID_LIST}`, [idList(ids)]);

function toDirectPushRow(
  attempt: RowAttempt,
  row: SqlRow,
  record: SqlRow,
  usesPlatform: boolean,
): DirectPushRow {
  const { tableName: table, operation } = attempt.change;
  const isInsert = operation === 'insert';
  const changed = unsentColumnsOf(attempt.change, row);
  const hasLostLookup = Object.entries(row).some(([name, value]) => value !== null && !(name in record));
  const form = usesPlatform ? 'POST' : 'BATCH';
  // An earlier request, whose answer was lost, may have created the row: then what was emptied since has to be told.
  const mayExist = isInsert && Boolean(changed?.size);
  const known = mayExist ? { ...record, version: '*' } : record;
  const body = cleanRecordForPush(known, form, table, isInsert, changed);
  const { id: _id, version: _version, ...columns } = body;
  return {
    id: String(row.id),
    attempt,
    columns,
    isMissingValue: hasLostLookup || hasUnknownOption(table, record),
  };
}
