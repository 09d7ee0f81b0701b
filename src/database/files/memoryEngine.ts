// The in-memory SQLite engine: compiled to WebAssembly, loaded once per page from the interface's own files. It
// holds a whole database in memory and reads and writes images in the standard SQLite file format.
import type { Database, SqlValue as EngineValue, SqlJsStatic } from 'sql.js';
import { errorText } from '../../ground/logger/errorMessage';
import { DATABASE_UNREADABLE, openFailure } from '../base/openFailures';
import type { SqlRow, SqlRunner, SqlValue } from '../base/types';

const ENGINE_PATH = '/wasm/';

export interface MemoryDatabase {
  /** Runs a statement for its effect. */
  run(sql: string, params?: SqlValue[]): void;
  query<Row = SqlRow>(sql: string, params?: SqlValue[]): Row[];
  /** The database as the bytes of a SQLite file. */
  export(): Uint8Array;
  close(): void;
}

let loading: Promise<SqlJsStatic> | null = null;

/** Whoever waits for a stored database learns that it is still there. */
export function loadMemoryEngine(): Promise<SqlJsStatic> {
  loading ??= startEngine().catch((error) => {
    loading = null;
    throw openFailure(`the in-memory engine did not load (${errorText(error)})`, {
      brevanOpenFailure: DATABASE_UNREADABLE,
      brevanDataPreserved: true,
    });
  });
  return loading;
}

async function startEngine(): Promise<SqlJsStatic> {
  const { default: initSqlJs } = await import('sql.js');
  return initSqlJs({ locateFile: locateEngineFile });
}

/** Outside a page (tools and tests on Node.js) the compiled module lies beside its script. */
function locateEngineFile(file: string, scriptDirectory: string): string {
  const { process } = globalThis as { process?: { versions?: { node?: string } } };
  return process?.versions?.node ? `${scriptDirectory}${file}` : `${ENGINE_PATH}${file}`;
}

export async function createMemoryDatabase(): Promise<MemoryDatabase> {
  const engine = await loadMemoryEngine();
  return wrap(new engine.Database());
}

/** Opens the image of a SQLite file; bytes that are none fail as an open that cannot succeed. */
export async function openMemoryImage(image: Uint8Array): Promise<MemoryDatabase> {
  const engine = await loadMemoryEngine();
  let database: Database | undefined;
  try {
    database = new engine.Database(image);
    database.exec('SELECT count(*) FROM sqlite_master');
    return wrap(database);
  } catch (error) {
    closeQuietly(database);
    throw openFailure(`DATABASE_OPEN_FAILED: bytes did not parse as SQLite (${errorText(error)})`);
  }
}

/** A database in memory as somebody who only runs statements sees it. */
export const memoryRunner = (database: MemoryDatabase): SqlRunner => ({
  executeSql: async (sql, params) => database.query(sql, params),
});

function wrap(database: Database): MemoryDatabase {
  return {
    run: (sql, params = []) => {
      // Without values the engine runs every statement of the text, with values only the first.
      database.run(sql, params.length > 0 ? params.map(toEngineValue) : undefined);
    },
    query: (sql, params = []) => {
      const statement = database.prepare(sql, params.map(toEngineValue));
      try {
        const rows: unknown[] = [];
        while (statement.step()) rows.push(statement.getAsObject());
        return rows as never[];
      } finally {
        statement.free();
      }
    },
    export: () => database.export(),
    close: () => database.close(),
  };
}

/** Whole numbers are bound as 64-bit integers, as the worker does: a text column reads back "3", never "3.0". */
function toEngineValue(value: SqlValue): EngineValue {
  if (value === undefined) return null;
  if (typeof value === 'boolean') return value ? 1 : 0;
  if (Number.isSafeInteger(value)) return BigInt(value as number) as unknown as EngineValue;
  return value as EngineValue;
}

function closeQuietly(database: Database | undefined): void {
  try {
    database?.close();
  } catch {
    // The failure that led here is the one to report.
  }
}
