// Runs SQL on one connection for the database worker: binds values so that SQLite stores them in the
// form the server sent, and keeps prepared statements by their exact text.

import type Database from 'better-sqlite3-multiple-ciphers';
import type { DbRow, DbValue } from '../contract';

/** Statements that steer the connection itself; preparing and caching them gains nothing. */
const RUN_DIRECTLY = /^\s*(?:BEGIN|COMMIT|ROLLBACK|END|VACUUM|DETACH)\b/i;

/** What can hold any word without meaning it: comments, texts and quoted names. */
const UNREAD_PARTS = /--[^\n]*|\/\*[\s\S]*?(?:\*\/|$)|'[^']*'|"[^"]*"|`[^`]*`|\[[^\]]*\]/g;
const REACHES_FILES = /(?:^|;)\s*(?:EXPLAIN\s+)?(?:ATTACH\b|VACUUM\b[^;]*\bINTO\b)/i;

export type StatementCache = Map<string, Database.Statement<unknown[]>>;

export interface StatementResult {
  rows: DbRow[];
  rowsAffected: number;
  insertId?: number;
}

export function runOne(
  connection: Database.Database,
  statements: StatementCache,
  sql: string,
  params: readonly DbValue[],
): StatementResult {
  let statement = statements.get(sql);
  if (!statement) {
    refuseOtherFiles(sql);
    if (RUN_DIRECTLY.test(sql)) return runDirectly(connection, sql);
    try {
      statement = prepareCached(connection, statements, sql);
    } catch (error) {
      // A script of several statements cannot be prepared, but runs whole.
      if (params.length === 0) return runDirectly(connection, sql);
      throw error;
    }
  }
  const values = params.map(normalizeParam);
  if (statement.reader) return { rows: statement.all(values) as DbRow[], rowsAffected: 0 };
  const { changes, lastInsertRowid } = statement.run(values);
  return { rows: [], rowsAffected: changes, insertId: Number(lastInsertRowid) };
}

export function prepareCached(
  connection: Database.Database,
  statements: StatementCache,
  sql: string,
): Database.Statement<unknown[]> {
  let statement = statements.get(sql);
  if (!statement) {
    statement = connection.prepare(sql);
    statements.set(sql, statement);
  }
  return statement;
}

/** A script that got into the page could otherwise write any file of the user's, a key for a remote login included. */
function refuseOtherFiles(sql: string): void {
  if (REACHES_FILES.test(sql.replace(UNREAD_PARTS, ' '))) {
    throw new Error('DB_WORKER_FILE_REFUSED: a statement reaches no file but its own database');
  }
}

/**
 * The driver binds every JavaScript number as a double, and a double stored in a TEXT column reads
 * back as "119650000.0", a code that the server refuses. Whole numbers are therefore bound as integers.
 */
export function normalizeParam(value: DbValue): unknown {
  if (typeof value === 'number') return Number.isSafeInteger(value) ? BigInt(value) : value;
  if (typeof value === 'boolean') return value ? 1n : 0n;
  return value ?? null;
}

function runDirectly(connection: Database.Database, sql: string): StatementResult {
  connection.exec(sql);
  return { rows: [], rowsAffected: 0 };
}
