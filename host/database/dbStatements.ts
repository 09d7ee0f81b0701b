// Runs SQL on one connection for the database worker: binds values so that SQLite stores them in the
// form the server sent, and keeps prepared statements by their exact text.

import type Database from 'better-sqlite3-multiple-ciphers';
import type { DbRow, DbValue } from '../contract';

/** Statements that steer the connection itself; preparing and caching them gains nothing. */
const RUN_DIRECTLY = /^\s*(?:BEGIN|COMMIT|ROLLBACK|END|VACUUM|DETACH)\b/i;

/** What can hold any word without meaning it: comments, texts and quoted names. */
const UNREAD_PARTS = /--[^\n]*|\/\*[\s\S]*?(?:\*\/|$)|'[^']*'|"[^"]*"|`[^`]*`|\[[^\]]*\]/g;
const REACHES_FILES = /(?:^|;)\s*(?:EXPLAIN\s+)?(?:ATTACH\b|VACUUM\b[^;]*\bINTO\b)/i;

/** From so many rows on, the driver is faster with lists of values than with records. */
const MANY_ROWS = 32;
/** Statements that read many rows the last time; the driver gives their rows as lists. */
const longReads = new WeakSet<Database.Statement<unknown[]>>();

/** A statement for several rows writes each of them faster; above this it gains nothing more. */
const ROWS_PER_INSERT = 50;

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
  if (statement.reader) return { rows: readRows(statement, values), rowsAffected: 0 };
  const { changes, lastInsertRowid } = statement.run(values);
  return { rows: [], rowsAffected: changes, insertId: Number(lastInsertRowid) };
}

function prepareCached(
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

/** INSERT OR REPLACE of every row, in one transaction. */
export function replaceRows(
  connection: Database.Database,
  statements: StatementCache,
  { table, columns, rows }: { table: string; columns: readonly string[]; rows: readonly DbValue[][] },
): void {
  const names = columns.map((column) => `"${column}"`).join(', ');
  const marks = `(${columns.map(() => '?').join(', ')})`;
  const insertOf = (count: number) =>
    prepareCached(
      connection,
      statements,
      `INSERT OR REPLACE INTO "${table}" (${names}) VALUES ${Array(count).fill(marks).join(', ')}`,
    );
  connection.transaction(() => {
    const together = rows.length - (rows.length % ROWS_PER_INSERT);
    for (let first = 0; first < together; first += ROWS_PER_INSERT) {
      const values: unknown[] = [];
      for (const row of rows.slice(first, first + ROWS_PER_INSERT)) {
        // Counted together, a short row would take the next one's values.
        if (row.length !== columns.length)
          throw new RangeError(`${row.length} values for ${columns.length} columns`);
        for (const value of row) values.push(normalizeParam(value));
      }
      insertOf(ROWS_PER_INSERT).run(values);
    }
    for (const row of rows.slice(together)) insertOf(1).run(row.map(normalizeParam));
  })();
}

function readRows(statement: Database.Statement<unknown[]>, values: unknown[]): DbRow[] {
  const answer = statement.all(values);
  const isLong = answer.length >= MANY_ROWS;
  if (!longReads.has(statement)) {
    if (isLong) {
      longReads.add(statement);
      statement.raw(true);
    }
    return answer as DbRow[];
  }
  // Asked each time: the table may have got another column since.
  const names = statement.columns().map(({ name }) => name);
  if (!isLong) {
    longReads.delete(statement);
    statement.raw(false);
  }
  return (answer as DbRow[string][][]).map((list) => {
    const row: DbRow = {};
    for (let index = 0; index < names.length; index++) row[names[index] as string] = list[index] ?? null;
    return row;
  });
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
function normalizeParam(value: DbValue): unknown {
  if (typeof value === 'number') return Number.isSafeInteger(value) ? BigInt(value) : value;
  if (typeof value === 'boolean') return value ? 1n : 0n;
  return value ?? null;
}

function runDirectly(connection: Database.Database, sql: string): StatementResult {
  connection.exec(sql);
  return { rows: [], rowsAffected: 0 };
}
