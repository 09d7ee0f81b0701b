import { createDecipheriv, createHmac, pbkdf2Sync } from 'node:crypto';
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import Database from 'better-sqlite3-multiple-ciphers';
import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import type { DbRow, DbValue, DbWorkerOp, DbWorkerOperations, DbWorkerRequest } from '../contract';
import { createDbWorkerCore, type DbWorkerCore, type DbWorkerCoreOptions } from './dbWorkerCore';

/**
 * The quote would end a key early if it were put between single quotes unescaped, so every open
 * with this key covers that too.
 */
const KEY = "o'key";
let dbDir: string;
let core: DbWorkerCore;
let pauses: number[];

function startCore(overrides: Partial<DbWorkerCoreOptions> = {}): DbWorkerCore {
  // Starts empty with each core, so the recorded pauses belong to the latest one.
  pauses = [];
  return createDbWorkerCore({
    driver: Database,
    fs,
    path,
    dbDir,
    sleep: (ms) => void pauses.push(ms),
    ...overrides,
  });
}

beforeEach(() => {
  // Only the parent exists at first; creating `files` is left to the core, and some tests check
  // that it has not happened or cannot happen. The parent also serves as the place outside the
  // database directory.
  dbDir = path.join(fs.mkdtempSync(path.join(os.tmpdir(), 'db-core-')), 'files');
  core = startCore();
});
afterEach(() => fs.rmSync(path.dirname(dbDir), { recursive: true, force: true }));

function answer<Op extends DbWorkerOp>(op: Op, args: DbWorkerOperations[Op]['args']) {
  return core.handleRequest({ id: 7, op, ...args } as DbWorkerRequest);
}

function run<Op extends DbWorkerOp>(
  op: Op,
  args: DbWorkerOperations[Op]['args'],
): DbWorkerOperations[Op]['result'] {
  const given = answer(op, args);
  // Copies message and code onto a real Error, so that tests can match either with `toThrow`.
  if (!given.ok) throw Object.assign(new Error(given.error.message), given.error);
  return given.result as DbWorkerOperations[Op]['result'];
}

const open = (name = 'a.db', key = KEY) => run('open', { name, key }).handle;
const exec = (handle: number, sql: string, params?: DbValue[]) => run('exec', { handle, sql, params });
const rows = (handle: number, sql: string): DbRow[] => exec(handle, sql).rows;

/**
 * Opens for reading only, as SQLite does for a process that may not write a part of the file set. The
 * tests may run as the superuser, whom no permission stops.
 */
function driverObeyingPermissions(opened: string[]): DbWorkerCoreOptions['driver'] {
  // A plain function can be called with `new`, unlike an arrow function, and the Database it
  // returns then takes the place of the new object.
  return function open(file: string) {
    const parts = [file, `${file}-wal`, `${file}-shm`].filter((part) => fs.existsSync(part));
    // One existing part without the owner's write bit is enough to make the whole open read-only.
    const readonly = parts.some((part) => (fs.statSync(part).mode & 0o200) === 0);
    opened.push(readonly ? 'read-only' : 'writable');
    return new Database(file, { readonly });
  } as unknown as DbWorkerCoreOptions['driver'];
}

describe('opening', () => {
  it.each(['   ', '', null])('refuses the key %j and creates nothing', (key) => {
    expect(() => open('a.db', key as string)).toThrow(
      'DB_WORKER_KEY_REQUIRED: refusing to open a clinical database unencrypted',
    );
    // The refusal has to come before the directory is created, not just before the file is.
    expect(fs.existsSync(dbDir)).toBe(false);
  });

  it('keeps every name inside the directory', () => {
    open('../../elsewhere/b.db');
    expect(fs.readdirSync(dbDir)).toContain('b.db');
    // `x/..` still ends in `..` after its leading directory is cut off, so taking the last part of
    // a name is not enough by itself.
    for (const name of ['..', '', 'x/..', 'a\0b']) {
      expect(answer('delete', { name, includeParked: true })).toMatchObject({ ok: false });
      expect(answer('open', { name, key: KEY })).toMatchObject({ ok: false });
    }
  });

  it('writes nothing readable to disk, and reports a wrong key with the first statement', () => {
    const handle = open();
    exec(handle, 'CREATE TABLE learner (name TEXT)');
    exec(handle, 'INSERT INTO learner VALUES (?)', ['Ada Example']);
    // Closing the only connection moves the log into `a.db`; without it the bytes read next might
    // lack the table and prove little.
    run('close', { handle });
    const bytes = fs.readFileSync(path.join(dbDir, 'a.db')).toString('latin1');
    expect(bytes).not.toMatch(/SQLite format|learner|Ada Example/);

    // Opening with the wrong key succeeds, because the key is put to the test only when a page is
    // read.
    const wrong = open('a.db', 'other');
    expect(answer('exec', { handle: wrong, sql: 'SELECT * FROM learner' })).toMatchObject({
      id: 7,
      ok: false,
      error: { code: 'SQLITE_NOTADB' },
    });
    expect(rows(open(), 'SELECT name FROM learner')).toEqual([{ name: 'Ada Example' }]);
  });

  it('writes pages that every other version can read', () => {
    run('close', { handle: open() });
    // The 4096 bytes hold 16 of salt, 4000 of encrypted content, 16 of initialization vector and
    // 64 of authentication code.
    const page = fs.readFileSync(path.join(dbDir, 'a.db')).subarray(0, 4096);
    const salt = page.subarray(0, 16);
    const key = pbkdf2Sync(KEY, salt, 256_000, 32, 'sha512');
    // The authentication key is derived from the cipher key with an altered salt, in which a byte
    // 0x00, for example, becomes 0x3a.
    const macSalt = salt.map((byte) => byte ^ 0x3a);
    const macKey = pbkdf2Sync(key, macSalt, 2, 32, 'sha512');
    // The page number, 1 as four little-endian bytes, is authenticated together with the content
    // and the initialization vector.
    const pageNumber = Buffer.from([1, 0, 0, 0]);
    const mac = createHmac('sha512', macKey).update(page.subarray(16, 4032)).update(pageNumber);
    expect(mac.digest()).toEqual(page.subarray(4032));
    // The decipher is never finalized: pages carry no padding, which `final` would look for, and
    // the first bytes are all that is needed.
    const decipher = createDecipheriv('aes-256-cbc', key, page.subarray(4016, 4032));
    // SQLite's header after its first 16 bytes, where the salt lies: page size, journal, reserved bytes, fractions.
    const header = decipher.update(page.subarray(16, 4016)).subarray(0, 8);
    // 0x1000 is a page size of 4096, 02 02 stands for the write-ahead log, and 0x50 reserves 80
    // bytes, the 16 and 64 at the end of the page.
    expect(header.toString('hex')).toBe('1000020250402020');
  });

  it('names no path when the directory cannot be created', () => {
    // A plain file where the directory should be makes its creation fail with EEXIST.
    fs.writeFileSync(dbDir, '');
    const given = answer('open', { name: 'a.db', key: KEY });
    expect(given).toMatchObject({ ok: false, error: { code: 'EEXIST' } });
    expect(JSON.stringify(given)).not.toContain(path.dirname(dbDir));
  });
});

describe('statements', () => {
  // Each row gives the value sent, what a TEXT column returns and what an untyped column returns.
  // 119650000 is bound as an integer and stays as it is; 2 ** 53 is just past the safe integers,
  // stays a double and reads as text with `.0`.
  it.each<[DbValue, unknown, unknown]>([
    [119650000, '119650000', 119650000],
    [true, '1', 1],
    [undefined, null, null],
    [3.5, '3.5', 3.5],
    [2 ** 53, '9007199254740992.0', 2 ** 53],
    ['x', 'x', 'x'],
    [new Uint8Array([1, 2]), Buffer.from([1, 2]), Buffer.from([1, 2])],
  ])('stores %o as the server sent it', (value, asText, untyped) => {
    const handle = open();
    exec(handle, 'CREATE TABLE t (a TEXT, b)');
    exec(handle, 'INSERT INTO t VALUES (?, ?)', [value, value]);
    // Sends the same value by the columnar route, which must convert it just as `exec` does.
    run('writeColumnarRows', { handle, table: 't', columns: ['a', 'b'], rows: [[value, value]] });
    expect(rows(handle, 'SELECT a, b FROM t')).toEqual([
      { a: asText, b: untyped },
      { a: asText, b: untyped },
    ]);
  });

  it('answers rows, changes and the last row id as the kind of statement asks', () => {
    const handle = open();
    // A script cannot be prepared and runs whole, which reports no counts although two rows are
    // inserted.
    expect(exec(handle, 'CREATE TABLE t (a); INSERT INTO t VALUES (1); INSERT INTO t VALUES (2)')).toEqual({
      rows: [],
      rowsAffected: 0,
    });
    // An update leaves SQLite's last row id alone, so the 2 still comes from the script's second
    // insert.
    expect(exec(handle, 'UPDATE t SET a = a + 1')).toEqual({ rows: [], rowsAffected: 2, insertId: 2 });
    expect(exec(handle, 'INSERT INTO t VALUES (?) RETURNING a', [9])).toEqual({
      rows: [{ a: 9 }],
      rowsAffected: 0,
    });
    // The leading blank and the lower case must not hide the keyword; the statement runs directly,
    // and its parameter is ignored.
    expect(exec(handle, ' begin', [1])).toEqual({ rows: [], rowsAffected: 0 });
    exec(handle, 'DELETE FROM t');
    exec(handle, 'rollback');
    expect(rows(handle, 'SELECT count(*) AS n FROM t')).toEqual([{ n: 3 }]);
    // With parameters the error of preparing is passed on, since a script run whole could not bind
    // them.
    expect(() => exec(handle, 'SELECT 1; SELECT 2', [1])).toThrow('more than one statement');
  });

  // The cases put the keyword where a simple check would miss it: behind a byte order mark and
  // comments, after a text with a doubled quote and `--`, or after a bracketed name holding a lone
  // quote.
  it.each([
    (file: string) => `ATTACH DATABASE '${file}' AS other KEY ''`,
    (file: string) => `\uFEFF -- only a comment\n/* ; */ attach '${file}' AS other`,
    (file: string) =>
      `SELECT 'it''s; -- '; ATTACH '${file}' AS other; CREATE TABLE other.t AS SELECT * FROM t`,
    (file: string) => `VACUUM "main" INTO '${file}'`,
    (file: string) => `CREATE TABLE [u'] (a);/**/VACUUM/**/INTO '${file}'`,
  ])('writes no file of another place: %s', (statement) => {
    const handle = open();
    exec(handle, 'CREATE TABLE t (a)');
    const file = path.join(path.dirname(dbDir), 'elsewhere.db');
    const sql = statement(file);
    for (const given of [answer('exec', { handle, sql }), answer('batch', { handle, commands: [sql] })]) {
      expect(given).toMatchObject({
        ok: false,
        error: { message: expect.stringMatching(/^DB_WORKER_FILE/) },
      });
    }
    expect(fs.existsSync(file)).toBe(false);
  });

  it('takes words for what they are in texts, names and comments', () => {
    const handle = open();
    // The keywords stand in names, a comment and texts here, all of which are blanked out before
    // the check.
    exec(handle, `CREATE TABLE "attach" (attached, "vacuum; into"); -- ; ATTACH 'x' AS y`);
    exec(handle, `INSERT INTO "attach" VALUES ('; ATTACH it', 'VACUUM; vacuum into')`);
    exec(handle, 'VACUUM');
    expect(rows(handle, 'SELECT attached AS said FROM "attach"')).toEqual([{ said: '; ATTACH it' }]);
  });

  it('sees a column that a migration added to a table whose query is cached', () => {
    const handle = open();
    exec(handle, 'CREATE TABLE t (a); INSERT INTO t VALUES (1)');
    expect(rows(handle, 'SELECT * FROM t')).toEqual([{ a: 1 }]);
    exec(handle, 'ALTER TABLE t ADD COLUMN b DEFAULT 2');
    // The same text finds the statement prepared before the migration, which must now give the new
    // column as well.
    expect(rows(handle, 'SELECT * FROM t')).toEqual([{ a: 1, b: 2 }]);
  });

  it('reads and writes hundreds of rows as it does one', () => {
    const handle = open();
    exec(handle, 'CREATE TABLE t (a TEXT PRIMARY KEY, b)');
    // Every seventh value is null, beginning with index 0, so row `007` starts out without one.
    const values = Array.from({ length: 120 }, (_, index) => [
      `${index}`.padStart(3, '0'),
      index % 7 || null,
    ]);
    const write = (rows: DbValue[][]) =>
      answer('writeColumnarRows', { handle, table: 't', columns: ['a', 'b'], rows });
    // 121 rows make two inserts of 50 and 21 single ones. The last row replaces the earlier `007`,
    // so 121 are counted but 120 remain.
    expect(write([...values, ['007', 'again']])).toMatchObject({ result: { count: 121 } });
    // One value for two columns fails the whole write; the reads below then find the table
    // unchanged.
    expect(write([['short'], ...values.slice(1, 50), ['x', 1, 2]])).toMatchObject({ ok: false });

    const expected: DbRow[] = values.map(([a, b]) => ({ a, b }) as DbRow);
    expected[7] = { a: '007', b: 'again' };
    const read = (limit: number) =>
      exec(handle, 'SELECT * FROM t WHERE a <> ? ORDER BY a LIMIT ?', ['x', limit]).rows;
    // The first read gives 120 rows, enough to prepare the JSON form, which the later reads use,
    // the one limited to 2 rows included.
    for (const limit of [200, 200, 2, 200]) expect(read(limit)).toEqual(expected.slice(0, limit));
    exec(handle, 'ALTER TABLE t ADD COLUMN c DEFAULT 2');
    // The changed schema version discards the JSON form, whose column names would lack `c`.
    expect(read(200)).toEqual(expected.map((row) => ({ ...row, c: 2 })));
  });

  it('reads long lists as it reads short ones, whatever the values', () => {
    const handle = open();
    exec(handle, 'CREATE TABLE t (id INTEGER PRIMARY KEY, v)');
    // Texts that JSON must escape or that look like JSON or numbers, then numbers at the edges of
    // what a double can hold.
    const values: DbValue[] = [
      ...[null, '', 'a\u0000"\\/\n\u2028é😀', '\ud800', '[1]', '1.0'],
      ...[
        0.1 + 0.2,
        1 / 7,
        5e-324,
        1e21,
        -Number.MAX_VALUE,
        Number.POSITIVE_INFINITY,
        Number.MAX_SAFE_INTEGER,
      ],
    ];
    const ids = Array.from({ length: 50 }, (_, index) => 50 - index);
    for (const id of ids)
      exec(handle, 'INSERT INTO t VALUES (?, ?)', [id, values[id % values.length] ?? null]);
    // The largest 64-bit integer exceeds what a double holds exactly, so both ways of reading must
    // round it alike.
    exec(handle, 'INSERT INTO t VALUES (51, 9223372036854775807)');
    // The first read takes records and, with at least 32 rows, prepares the JSON form; the second
    // uses that form where the statement allows it. Both must agree strictly.
    const readTwice = (sql: string) => {
      const first = rows(handle, sql);
      expect(first.length).toBeGreaterThan(32);
      expect(rows(handle, sql)).toStrictEqual(first);
      return first;
    };
    // The trailing semicolon has to go before the query is wrapped in another, and the order must
    // survive the wrapping.
    expect(readTwice('SELECT v, id FROM t ORDER BY id DESC; ').at(-1)?.id).toBe(1);
    // Nested into the list, this JSON would come back as an object instead of text, so such
    // statements keep being read as records.
    expect(readTwice("SELECT json_object('id', id) AS made FROM t")[0]).toEqual({ made: '{"id":1}' });
    // The closing parenthesis goes on a new line, or the comment would swallow it. Numbered
    // columns keep the two `id` values apart until the last one wins.
    expect(readTwice('SELECT id, -id AS id FROM t -- the last one counts')[0]).toEqual({ id: -1 });
    readTwice('SELECT * FROM t');
    exec(handle, 'ALTER TABLE t RENAME COLUMN v TO w');
    expect(readTwice('SELECT * FROM t')[0]).toHaveProperty('w');
    // A blob has no JSON form, so the prepared JSON read fails and the rows are read as records
    // again.
    exec(handle, "UPDATE t SET w = x'00ff' WHERE id = 2");
    expect(Array.from(readTwice('SELECT * FROM t')[1]?.w as Uint8Array)).toEqual([0, 255]);
  });

  it('hands long reads on as JSON, also those of rows that a list names', () => {
    // This packer gives one row holding the raw JSON, which reveals whether a read went through
    // JSON at all.
    core = startCore({ packRows: (_, json) => [{ json: new TextDecoder().decode(json) }] });
    const handle = open();
    exec(handle, 'CREATE TABLE t (id)');
    const ids = JSON.stringify(Array.from({ length: 40 }, (_, index) => index));
    exec(handle, 'INSERT INTO t SELECT value FROM json_each(?)', [ids]);
    const readTwice = (sql: string) => [exec(handle, sql, [ids]), exec(handle, sql, [ids])][1]?.rows;
    // A list of ids that is only looked through does not rule out JSON. The replacement turns
    // `[0,1]` into `[[0],[1]]`, one list per row.
    expect(readTwice('SELECT id FROM t WHERE id IN (SELECT value FROM json_each(?)) ORDER BY id')).toEqual([
      { json: ids.replace(/\d+/g, '[$&]') },
    ]);
    // Here `json_each` supplies the rows themselves, so even the second read gives 40 records and
    // not the packer's single row.
    expect(readTwice('SELECT value FROM json_each(?)')).toHaveLength(40);
  });

  it('leaves nothing of a batch or a columnar write that fails half-way', () => {
    const handle = open();
    exec(handle, 'CREATE TABLE t (a NOT NULL)');
    const commands = [
      'INSERT INTO t VALUES (1)',
      ['INSERT INTO t VALUES (?)', [2]],
      ['INSERT INTO t VALUES (?)', null],
    ];
    expect(answer('batch', { handle, commands: commands as never })).toMatchObject({ ok: false });
    expect(
      answer('writeColumnarRows', { handle, table: 't', columns: ['a'], rows: [[1], [null]] }),
    ).toMatchObject({ ok: false, error: { code: 'SQLITE_CONSTRAINT_NOTNULL' } });
    // Rows 1 and 2 of the batch and row 1 of the columnar write had succeeded before the failures
    // and must be undone.
    expect(rows(handle, 'SELECT * FROM t')).toEqual([]);
    expect(run('batch', { handle, commands: commands.slice(0, 2) as never })).toEqual({ count: 2 });
  });

  it('answers every malformed or stale request', () => {
    const handle = open();
    // Table `t` does not exist, but without rows no statement is prepared that could notice.
    expect(run('writeColumnarRows', { handle, table: 't', columns: ['a'], rows: [] })).toEqual({ count: 0 });
    expect(run('close', { handle })).toEqual({});
    // Closing twice must do no harm: when its port closes, the worker closes every handle opened
    // there, those already closed included.
    expect(run('close', { handle })).toEqual({});
    // A number is not given out again, so a stale handle cannot reach a database opened later.
    expect(open()).toBe(handle + 1);
    expect(() => run('writeColumnarRows', { handle, table: 't', columns: ['a'], rows: [] })).toThrow(
      `DB_WORKER_NO_HANDLE: ${handle}`,
    );
    // Every plain object inherits `toString`, so a bare lookup of the operation by name would find
    // a function.
    for (const op of ['toString', undefined]) {
      expect(core.handleRequest({ id: 3, op } as never)).toEqual({
        id: 3,
        ok: false,
        error: { message: `DB_WORKER_BAD_OP: ${op}` },
      });
    }
    // The worker calls the handler without catching anything, so even a request without fields
    // needs an answer instead of an exception.
    expect(core.handleRequest(null as never)).toMatchObject({ ok: false });
  });
});

describe('a database that opens read-only', () => {
  it('gets the write permission of a sidecar back and opens writable', () => {
    // Stays open so that the `-shm` file exists and can lose its write permission.
    const holder = open();
    exec(holder, 'CREATE TABLE t (a)');
    fs.chmodSync(path.join(dbDir, 'a.db-shm'), 0o444);

    const opened: string[] = [];
    core = startCore({ driver: driverObeyingPermissions(opened) });
    exec(open(), 'INSERT INTO t VALUES (1)');
    expect(opened).toEqual(['read-only', 'writable']);
    expect(pauses).toEqual([250]);
  });

  it('gives up after three opens when the permission cannot be restored', () => {
    run('close', { handle: open() });
    fs.chmodSync(path.join(dbDir, 'a.db'), 0o444);
    const opened: string[] = [];
    // With the permission beyond repair, each of the three opens is read-only, and the two pauses
    // fall between them.
    const chmodSync = () => {
      throw new Error('not the owner');
    };
    core = startCore({ driver: driverObeyingPermissions(opened), fs: { ...fs, chmodSync } });
    expect(answer('open', { name: 'a.db', key: KEY })).toEqual({
      id: 7,
      ok: false,
      error: {
        message: 'DB_WORKER_READONLY: the database opened read-only and could not be made writable',
        code: 'SQLITE_READONLY',
      },
    });
    expect(opened).toHaveLength(3);
    expect(pauses).toEqual([250, 250]);
  });

  it('reopens a connection that turned read-only and repeats the whole write once', () => {
    const handle = open();
    exec(handle, 'CREATE TABLE t (a)');
    // Makes this connection refuse writes without touching the files; a new connection starts
    // without the setting.
    exec(handle, 'PRAGMA query_only = 1');
    expect(
      run('batch', { handle, commands: ['INSERT INTO t VALUES (1)', 'INSERT INTO t VALUES (2)'] }),
    ).toEqual({
      count: 2,
    });
    // Exactly 2 rows show that the batch was repeated as a whole, with nothing left over from the
    // refused attempt.
    expect(rows(handle, 'SELECT count(*) AS n FROM t')).toEqual([{ n: 2 }]);
  });

  it("never reopens inside the client's own transaction", () => {
    const handle = open();
    exec(handle, 'CREATE TABLE t (a)');
    exec(handle, 'BEGIN');
    exec(handle, 'INSERT INTO t VALUES (1)');
    exec(handle, 'PRAGMA query_only = 1');
    // A reopen would silently drop the transaction with its first insert. The anchored pattern
    // checks that SQLite's own message comes through without a prefix.
    expect(() => exec(handle, 'INSERT INTO t VALUES (2)')).toThrow(/^attempt to write a readonly database$/);
    exec(handle, 'COMMIT');
    expect(rows(handle, 'SELECT a FROM t')).toEqual([{ a: 1 }]);
  });

  it('fails later writes at once when the reopen did not help, still reads, and tries again at a new open', () => {
    const handle = open();
    exec(handle, 'CREATE TABLE t (a)');
    // The driver reads this at every open, so the test can break and mend later opens while
    // connections already open stay as they are.
    let broken = false;
    let opens = 0;
    const driver = function openMaybeBroken(file: string) {
      opens += 1;
      return new Database(file, { readonly: broken });
    } as unknown as DbWorkerCoreOptions['driver'];
    core = startCore({ driver });
    const stuck = open();
    exec(stuck, 'PRAGMA query_only = 1');
    broken = true;
    const failure =
      'DB_WORKER_READONLY: attempt to write a readonly database, and reopening it read-write failed';
    // Counts from here on, leaving out the open that produced `stuck`.
    opens = 0;
    expect(() => exec(stuck, 'INSERT INTO t VALUES (1)')).toThrow(failure);
    expect(opens).toBe(3);
    expect(() => exec(stuck, 'INSERT INTO t VALUES (1)')).toThrow(failure);
    // The failed reopen is remembered: the second write is refused without another round of opens
    // and pauses.
    expect(opens).toBe(3);
    expect(rows(stuck, 'SELECT * FROM t')).toEqual([]);
    broken = false;
    expect(exec(open(), 'INSERT INTO t VALUES (1)').rowsAffected).toBe(1);
  });
});
