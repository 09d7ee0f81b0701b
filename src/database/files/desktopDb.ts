// The interface's side of the host's encrypted database worker: a connection to one account's file, and the
// operations on that file's set (the base, its sidecars, and a parked copy of them).
import type { DbCommand, DbWorkerOperations } from '../../../host/contract';
import type { SqlCommand, SqlResultSet, SqlRow, SqlValue } from '../base/types';
import { currentWorkerNumber, requestWorker } from './workerPort';

/** A worker file smaller than this is not opened as an account's database. */
export const DESKTOP_DB_MIN_BYTES = 32_768;

export type DesktopDbFile = DbWorkerOperations['exists']['result'];
export type ParkOutcome = DbWorkerOperations['park']['result'];
export type DeleteOutcome = 'deleted' | 'live-kept' | 'parked-kept';

export interface DesktopDbConnection {
  executeSql<Row = SqlRow>(sql: string, params?: SqlValue[]): Promise<[SqlResultSet<Row>]>;
  /** Runs the list as one transaction on the host: all or nothing. */
  sqlBatch(commands: DbCommand[]): Promise<void>;
  /** INSERT OR REPLACE of every row, in one transaction on the host. */
  writeColumnarRows(table: string, columns: string[], rows: SqlValue[][]): Promise<void>;
  /** Collects statements and sends them as one batch; the collected statements give no results. */
  transaction(
    collect: (tx: { executeSql(sql: string, params?: SqlValue[]): void }) => unknown,
  ): Promise<void>;
  close(): Promise<void>;
  readonly raw: null;
}

/** A young database lies in its write-ahead log, beside a base of a few pages, until a later write moves it. */
export function holdsDatabase({ exists, sizeBytes, walBytes }: DesktopDbFile): boolean {
  return exists && sizeBytes > 0 && sizeBytes + (walBytes ?? DESKTOP_DB_MIN_BYTES) >= DESKTOP_DB_MIN_BYTES;
}

/** Creates the file when it is missing. The key is proved only by the first statement that reads. */
export async function openDesktopDb(name: string, key: string): Promise<DesktopDbConnection> {
  const { handle } = await requestWorker('open', { name, key });
  const worker = currentWorkerNumber();
  const request: typeof requestWorker = async (op, args) => {
    if (worker !== currentWorkerNumber()) throw new Error(`DB_WORKER_NO_HANDLE: ${handle}`);
    return requestWorker(op, args);
  };
  const sqlBatch = async (commands: DbCommand[]) => {
    await request('batch', { handle, commands });
  };
  return {
    raw: null,
    sqlBatch,
    executeSql: async (sql, params = []) => [toResultSet(await request('exec', { handle, sql, params }))],
    writeColumnarRows: async (table, columns, rows) => {
      await request('writeColumnarRows', { handle, table, columns, rows });
    },
    transaction: async (collect) => {
      const commands: SqlCommand[] = [];
      await collect({ executeSql: (sql, params = []) => void commands.push([sql, params]) });
      if (commands.length > 0) await sqlBatch(commands);
    },
    close: async () => {
      await request('close', { handle });
    },
  };
}

function toResultSet<Row>(result: DbWorkerOperations['exec']['result']): SqlResultSet<Row> {
  const rows = (result.rows ?? []) as Row[];
  return {
    rows: { length: rows.length, item: (index) => rows[index] ?? null, raw: () => rows, _array: rows },
    rowsAffected: result.rowsAffected ?? 0,
    insertId: result.insertId,
  };
}

export function probeDesktopDbFile(name: string): Promise<DesktopDbFile> {
  return requestWorker('exists', { name });
}

/** Never fails: the outcome says what stayed on disk. */
export async function deleteDesktopDbFiles(
  name: string,
  options: { includeParked?: boolean } = {},
): Promise<DeleteOutcome> {
  try {
    const { stopped } = await requestWorker('delete', {
      name,
      includeParked: options.includeParked === true,
    });
    if (stopped === 'live') return 'live-kept';
    return stopped === 'parked' ? 'parked-kept' : 'deleted';
  } catch {
    return 'live-kept';
  }
}

/** Moves the file set aside under other names; nothing is deleted. */
export function parkDesktopDb(name: string, minBytes: number): Promise<ParkOutcome> {
  return requestWorker('park', { name, minBytes });
}
