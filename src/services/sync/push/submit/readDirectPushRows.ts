// Reads local rows in the form in which a direct push sends them. Whoever reads them again later sees from the same form
// whether they changed.
import { IN_ID_LIST, idList } from '../../../../database/base/idList';
import { quoteIdentifier } from '../../../../database/base/quoteIdentifier';
import type { SqlRow, SqlRunner } from '../../../../database/base/types';
import { cleanRecordForPush, hasUnknownOption } from '../rows/cleanRecordForPush';
import { dropUnheldLookups } from '../rows/dropUnheldLookups';
import { rowContentKey } from '../rows/sentRows';

export interface DirectPushRow {
  readonly id: string;
  readonly columns: Readonly<Record<string, unknown>>;
  /** Something of the row stays out: a reference to a row that the organisation lacks, or a value without a code. */
  readonly isMissingValue: boolean;
  readonly version: SqlRow[string];
  /** The local row. */
  readonly record: SqlRow;
  /** The local row's `rowContentKey`. */
  readonly content: string;
}

export interface RowReadOptions {
  readonly usesPlatform: boolean;
  isInsert(id: string): boolean;
  /** Names in lower case; null when the queue doesn't name them. */
  changedColumns?(id: string): ReadonlySet<string> | null;
}

/** Rows that are gone are left out. Throws `LookupCheckUnavailable` when it can't be told which references hold. */
export async function readDirectPushRows(
  db: SqlRunner,
  table: string,
  ids: Iterable<string>,
  options: RowReadOptions,
): Promise<DirectPushRow[]> {
  const rows = await selectRows(db, table, ids);
  return Promise.all(
    rows.map(async (row) => {
      const record = await dropUnheldLookups(table, row);
      return toDirectPushRow(table, row, record, options);
    }),
  );
}

/** The rows as they stand now, cleaned as they were when they were sent; asks nobody. */
export async function readSentRowsAgain(
  db: SqlRunner,
  table: string,
  sent: ReadonlyMap<string, DirectPushRow>,
  options: RowReadOptions,
): Promise<Map<string, DirectPushRow>> {
  const again = new Map<string, DirectPushRow>();
  for (const stored of await selectRows(db, table, sent.keys())) {
    const id = String(stored.id);
    const row: SqlRow = { ...stored, version: sent.get(id)?.version ?? null };
    const record = await dropUnheldLookups(table, row, { knownOnly: true });
    again.set(id, toDirectPushRow(table, row, record, options));
  }
  return again;
}

const selectRows = (db: SqlRunner, table: string, ids: Iterable<string>): Promise<SqlRow[]> =>
  db.executeSql(`SELECT * FROM ${quoteIdentifier(table)} WHERE id ${IN_ID_LIST}`, [idList(ids)]);

function toDirectPushRow(
  table: string,
  row: SqlRow,
  record: SqlRow,
  { usesPlatform, isInsert, changedColumns }: RowReadOptions,
): DirectPushRow {
  const id = String(row.id);
  const hasLostLookup = Object.entries(row).some(([name, value]) => value !== null && !(name in record));
  const form = usesPlatform ? 'POST' : 'BATCH';
  const body = cleanRecordForPush(record, form, table, isInsert(id), changedColumns?.(id));
  const { id: _id, version: _version, ...columns } = body;
  return {
    id,
    columns,
    isMissingValue: hasLostLookup || hasUnknownOption(table, record),
    version: row.version ?? null,
    record: row,
    content: rowContentKey(row),
  };
}
