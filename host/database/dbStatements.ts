// Runs SQL on one connection for the database worker: binds values so that SQLite stores them in the
// form the server sent, and keeps prepared statements by their exact text.

import type Database from 'better-sqlite3-multiple-ciphers';
import type { DbRow, DbValue } from '../contract';

/** Statements that steer the connection itself; preparing and caching them gains nothing. */
const RUN_DIRECTLY = /^\s*(?:BEGIN|COMMIT|ROLLBACK|END|VACUUM|DETACH)\b/i;

/** What can hold any word without meaning it: comments, texts and quoted names. */
const UNREAD_PARTS = /--[^\n]*|\/\*[\s\S]*?(?:\*\/|$)|'[^']*'|"[^"]*"|`[^`]*`|\[[^\]]*\]/g;
const REACHES_FILES = /(?:^|;)\s*(?:EXPLAIN\s+)?(?:ATTACH\b|VACUUM\b[^;]*\bINTO\b)/i;

/** Statements that once read so many rows read them as JSON from then on. */
const MANY_ROWS = 32;
/** What these make, SQLite would nest into the JSON in place of its text. A list of ids that is only looked through makes none. */
const MAKES_JSON = /(?<!\bIN \(SELECT value FROM )\bjson|->/i;

/** A statement for several rows writes each of them faster; above this it gains nothing more. */
const ROWS_PER_INSERT = 50;

export type StatementCache = Map<string, Database.Statement<unknown[]>>;

/** Takes the rows of one read: the names of their columns, and a JSON list of each row's values, in UTF-8. */
export type RowPacker = (names: string[], json: Uint8Array) => DbRow[];

/** The same rows as one JSON text, which SQLite writes in a third of the time that the driver takes for records. */
interface JsonRead {
  names: string[];
  statement: Database.Statement<unknown[], [json: Uint8Array, schemaVersion: number]>;
  schemaVersion: number;
}

/** Null for what can't be read so. */
const jsonReads = new WeakMap<Database.Statement<unknown[]>, JsonRead | null>();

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
  packRows: RowPacker = parseRows,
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
  if (statement.reader) return { rows: readRows(connection, statement, values, packRows), rowsAffected: 0 };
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

function readRows(
  connection: Database.Database,
  statement: Database.Statement<unknown[]>,
  values: unknown[],
  packRows: RowPacker,
): DbRow[] {
  const jsonRead = jsonReads.get(statement);
  if (jsonRead) {
    try {
      const [json, schemaVersion] = jsonRead.statement.get(values) ?? [];
      if (json && schemaVersion === jsonRead.schemaVersion) return packRows(jsonRead.names, json);
      jsonReads.delete(statement);
    } catch {
      // Bytes have no JSON form. Any other failure comes again where the rows are read as they are.
      jsonReads.set(statement, null);
    }
  }
  const rows = statement.all(values) as DbRow[];
  // What a transaction has done to the tables may yet be undone.
  if (rows.length >= MANY_ROWS && !jsonReads.has(statement) && !connection.inTransaction)
    jsonReads.set(statement, prepareJsonRead(connection, statement));
  return rows;
}

function prepareJsonRead(
  connection: Database.Database,
  statement: Database.Statement<unknown[]>,
): JsonRead | null {
  const names = statement.columns().map(({ name }) => name);
  const isUtf8 = connection.pragma('encoding', { simple: true }) === 'UTF-8';
  if (!isUtf8 || MAKES_JSON.test(statement.source)) return null;
  const columns = names.map((_, index) => `c${index}`).join(', ');
  const query = statement.source.replace(/;\s*$/, '');
  try {
    return {
      names,
      statement: connection
        .prepare<unknown[], [Uint8Array, number]>(
          `WITH read(${columns}) AS (${query}\n)
          SELECT CAST(json_group_array(json_array(${columns})) AS BLOB),
            (SELECT schema_version FROM pragma_schema_version) FROM read`,
        )
        .raw(true),
      schemaVersion: connection.pragma('schema_version', { simple: true }) as number,
    };
  } catch {
    // Not every statement that gives rows is a query.
    return null;
  }
}

function parseRows(names: string[], json: Uint8Array): DbRow[] {
  const lists: DbRow[string][][] = JSON.parse(new TextDecoder().decode(json));
  return lists.map((values) => {
    const row: DbRow = {};
    for (let index = 0; index < names.length; index++) row[names[index] as string] = values[index] ?? null;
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
