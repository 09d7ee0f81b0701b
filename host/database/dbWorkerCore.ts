// The database engine that the worker process runs. It answers each request record with one answer
// record, owns every open connection, and never opens a clinical database without encryption.
// No answer carries a path or a file name, since a file's name tells whose data it holds.

import type * as fs from 'node:fs';
import type * as path from 'node:path';
import type Database from 'better-sqlite3-multiple-ciphers';
import type { DbWorkerAnswer, DbWorkerOp, DbWorkerOperations, DbWorkerRequest } from '../contract';
import {
  DbFileError,
  deleteFileSet,
  type FileSetFs,
  fileErrorCode,
  parkFileSet,
  probeFileSet,
} from './dbFileSets';
import { type RowPacker, replaceRows, runOne, type StatementCache } from './dbStatements';
import { DbWorkerReadOnlyError, isReadOnlyFailure, openWritable, type SqliteDriver } from './dbWritableOpen';

export interface DbWorkerCoreOptions {
  driver: SqliteDriver;
  fs: FileSetFs & Pick<typeof fs, 'mkdirSync' | 'chmodSync'>;
  path: Pick<typeof path, 'join' | 'basename'>;
  dbDir: string;
  sleep?(ms: number): void;
  /** Takes the rows of long reads; without it their JSON is read here. */
  packRows?: RowPacker | undefined;
}

export interface DbWorkerCore {
  /** Never throws: every failure becomes a failure answer. */
  handleRequest(request: DbWorkerRequest): DbWorkerAnswer;
}

interface OpenDatabase {
  connection: Database.Database;
  statements: StatementCache;
  file: string;
  key: string;
  /** Set once a reopen gave no connection that can write, so that later writes fail without its pauses. */
  reopenFailed: boolean;
}

type Operations = {
  [Op in DbWorkerOp]: (args: DbWorkerOperations[Op]['args']) => DbWorkerOperations[Op]['result'];
};

export function createDbWorkerCore(options: DbWorkerCoreOptions): DbWorkerCore {
  const { driver, fs, path, dbDir, sleep = blockThread, packRows } = options;
  const openDeps = { driver, fs, sleep };
  const databases = new Map<number, OpenDatabase>();
  let lastHandle = 0;

  const operations: Operations = {
    open({ name, key }) {
      if (typeof key !== 'string' || key.trim() === '') {
        throw new Error('DB_WORKER_KEY_REQUIRED: refusing to open a clinical database unencrypted');
      }
      const file = fileOf(name);
      createDirectory();
      const connection = openWritable(openDeps, file, key);
      lastHandle += 1;
      databases.set(lastHandle, { connection, statements: new Map(), file, key, reopenFailed: false });
      return { handle: lastHandle };
    },

    exec({ handle, sql, params }) {
      return withWritableConnection(handle, ({ connection, statements }) =>
        runOne(connection, statements, sql, params ?? [], packRows),
      );
    },

    batch({ handle, commands }) {
      return withWritableConnection(handle, ({ connection, statements }) => {
        connection.transaction(() => {
          for (const command of commands) {
            if (typeof command === 'string') runOne(connection, statements, command, []);
            else runOne(connection, statements, command[0], command[1] ?? []);
          }
        })();
        return { count: commands.length };
      });
    },

    writeColumnarRows({ handle, table, columns, rows }) {
      databaseOf(handle);
      if (rows.length === 0 || columns.length === 0) return { count: 0 };
      return withWritableConnection(handle, ({ connection, statements }) => {
        replaceRows(connection, statements, { table, columns, rows });
        return { count: rows.length };
      });
    },

    close({ handle }) {
      databases.get(handle)?.connection.close();
      databases.delete(handle);
      return {};
    },

    delete({ name, includeParked }) {
      const file = fileOf(name);
      closeHandlesOn(file);
      return deleteFileSet(fs, file, includeParked);
    },

    exists({ name }) {
      return probeFileSet(fs, fileOf(name));
    },

    park({ name }) {
      const file = fileOf(name);
      closeHandlesOn(file);
      return parkFileSet(fs, file);
    },
  };

  function handleRequest(request: DbWorkerRequest): DbWorkerAnswer {
    const id = request?.id;
    try {
      const op = request?.op;
      if (!Object.hasOwn(operations, op)) throw new Error(`DB_WORKER_BAD_OP: ${op}`);
      const operation = operations[op] as (
        args: DbWorkerRequest,
      ) => (DbWorkerAnswer & { ok: true })['result'];
      return { id, ok: true, result: operation(request) };
    } catch (error) {
      const { message, code } = (error ?? {}) as { message?: string; code?: string };
      return { id, ok: false, error: { message: message || String(error), ...(code && { code }) } };
    }
  }

  /** Runs the work; when the connection turns out to be read-only, reopens it once and runs it again. */
  function withWritableConnection<T>(handle: number, work: (database: OpenDatabase) => T): T {
    const database = databaseOf(handle);
    try {
      return work(database);
    } catch (error) {
      // A reopen inside the client's own transaction would silently drop what that already ran.
      if (!isReadOnlyFailure(error) || database.connection.inTransaction) throw error;
    }
    if (database.reopenFailed) throw writeError();
    reopen(database);
    try {
      return work(database);
    } catch (error) {
      if (!isReadOnlyFailure(error)) throw error;
      database.reopenFailed = true;
      throw writeError();
    }
  }

  /** The old connection stays in place, and goes on serving reads, until a new one has opened. */
  function reopen(database: OpenDatabase): void {
    let connection: Database.Database;
    try {
      connection = openWritable(openDeps, database.file, database.key);
    } catch {
      database.reopenFailed = true;
      throw writeError();
    }
    closeQuietly(database.connection);
    database.connection = connection;
    database.statements.clear();
  }

  function databaseOf(handle: number): OpenDatabase {
    const database = databases.get(handle);
    if (!database) throw new Error(`DB_WORKER_NO_HANDLE: ${handle}`);
    return database;
  }

  function closeHandlesOn(file: string): void {
    for (const [handle, database] of databases) {
      if (database.file !== file) continue;
      closeQuietly(database.connection);
      databases.delete(handle);
    }
  }

  /** Only the last component counts, so no name reaches outside the directory. */
  function fileOf(name: string): string {
    const base = typeof name === 'string' ? path.basename(name) : '';
    if (base === '' || base === '.' || base === '..' || base.includes('\0')) {
      throw new Error('invalid database name');
    }
    return path.join(dbDir, base);
  }

  function createDirectory(): void {
    try {
      fs.mkdirSync(dbDir, { recursive: true });
    } catch (error) {
      const code = fileErrorCode(error);
      throw new DbFileError(`the database directory cannot be created (${code})`, code);
    }
  }

  return { handleRequest };
}

function writeError(): DbWorkerReadOnlyError {
  return new DbWorkerReadOnlyError(
    'DB_WORKER_READONLY: attempt to write a readonly database, and reopening it read-write failed',
  );
}

function closeQuietly(connection: Database.Database): void {
  try {
    connection.close();
  } catch {
    // A connection that cannot close has nothing left to save: its statements were all synchronous.
  }
}

function blockThread(ms: number): void {
  Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, ms);
}
