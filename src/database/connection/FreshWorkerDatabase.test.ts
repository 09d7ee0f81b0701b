/*
 * Runs the fresh build of the worker's database file, and the ordinary open that follows it,
 * against real files in a test directory. Each test starts with its own worker and window, builds
 * a file, then spoils something between close and reopen: the key, the file's bytes, the worker's
 * answers or the active account. What counts afterwards is which error comes out and which files
 * are still on disk, since a failed open must not cost stored data. Opening a second window over
 * the same worker stands for a later start with another key.
 */
import fs from 'node:fs';
import path from 'node:path';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import type { DbWorkerOp } from '../../../host/contract';
import { installBrowserGlobals } from '../../../tests/support/browserGlobals';
import {
  DATABASE_KEY,
  type DatabaseWindow,
  openDatabaseWindow,
} from '../../../tests/support/database/databaseWindow';
import { installWorkerDb, type WorkerDb } from '../../../tests/support/database/workerDb';
import { DB_SCHEMA_VERSION } from '../migrations/MIGRATIONS';
import { CLINICAL_INDEX_STATEMENTS } from '../tables/clinicalSchema';

const page = installBrowserGlobals();
let worker: WorkerDb;
let window: DatabaseWindow;
beforeEach(async () => {
  page.reset();
  worker = installWorkerDb();
  window = await openDatabaseWindow();
});
afterEach(() => worker.dispose());

/**
 * Reads `window` on each call, so after a test has opened another window the path follows that
 * one's database name.
 */
const fileOf = (suffix = '') => path.join(worker.dbDir, window.databaseService.workerDbName() + suffix);
/**
 * The greedy match cuts each name up to its last `.db`: the database itself becomes an empty
 * string and its log `-wal`. A result of `['']` therefore means one lone database file, not an
 * empty directory.
 */
const filesOnDisk = () => fs.readdirSync(worker.dbDir).map((name) => name.replace(/^.*\.db/, ''));
/**
 * Returns at once while a connection is open, so a test has to close before it builds again. After
 * a failed build no close is needed, because the connection is adopted only at the very end.
 */
const build = () => window.databaseService.initializeFreshForClientSync();
/** Makes the worker fail every such request; gives what ends that. */
const refuse = (op: DbWorkerOp, error: { message: string; code: string }) => {
  const { core } = worker;
  const handleRequest = core.handleRequest;
  // The refusal is an ordinary answer carrying the request's own id, not a throw, so it reaches
  // the caller the way an engine error does. Other operations still go to the real handler.
  core.handleRequest = (request) =>
    request.op === op ? { id: request.id, ok: false, error } : handleRequest(request);
  return () => {
    core.handleRequest = handleRequest;
  };
};

it('builds a file on which no migration ever runs, with indexes and statistics after the load', async () => {
  const db = window.databaseService;
  await build();
  // SQLite keeps no SQL text for the indexes it makes itself for primary keys and unique columns.
  // The condition leaves those out, so only indexes from explicit statements are counted.
  const count = async (type: string) =>
    (await db.executeSql('SELECT 1 FROM sqlite_master WHERE type = ? AND sql IS NOT NULL', [type])).length;
  // Taken before the load ends: some indexes exist already, and only the growth after
  // `finalizeBulkLoad` belongs to the clinical ones.
  const indexes = await count('index');
  await db.writeColumnarRows('contact', ['id'], [['c1']]);
  await db.finalizeBulkLoad();
  await db.ensurePlannerStatistics('test');
  expect((await count('index')) - indexes).toBe(CLINICAL_INDEX_STATEMENTS.length);
  expect((await db.executeSql('SELECT * FROM sqlite_stat1')).length).toBeGreaterThan(0);
  // There are as many rows as the highest version, all sharing one `appliedAt`: the history was
  // written in one go instead of step by step.
  expect(
    await db.executeSql(
      'SELECT count(*) AS n, MAX(version) AS last, count(DISTINCT appliedAt) AS times FROM _migrations',
    ),
  ).toEqual([{ n: DB_SCHEMA_VERSION, last: DB_SCHEMA_VERSION, times: 1 }]);
  await db.close();
});

it('leaves a file that was there before with the migrations that it still needs', async () => {
  const db = window.databaseService;
  await build();
  // Makes the file look like one from before version 57. The second build runs over this existing
  // file and must not mark the removed versions as applied, or the next open would skip them.
  await db.executeSql('DELETE FROM _migrations WHERE version >= 57');
  await db.close();
  await build();
  await db.close();
  await db.initializeFromDownload();
  // This entry is owed only because the missing migrations really ran on the open, and the version
  // check below shows that they ran to the end.
  expect(await window.owedRepulls()).toContainEqual({
    table: 'msemr_encounter',
    awaitedColumn: 'kvt_utcoffset',
  });
  expect(await db.executeSql('SELECT MAX(version) AS last FROM _migrations')).toEqual([
    { last: DB_SCHEMA_VERSION },
  ]);
  await db.close();
});

// Covers both ways in which a log can lack its database: no base file at all, and a base of zero
// bytes. The guard looks at the size, so the two count alike.
it('refuses to build beside a write-ahead log without its database', async () => {
  fs.mkdirSync(worker.dbDir, { recursive: true });
  fs.writeFileSync(fileOf('-wal'), 'pages');
  await expect(build()).rejects.toMatchObject({
    site: 'client-sync orphaned sidecar',
    brevanDataPreserved: true,
  });
  expect(filesOnDisk()).toEqual(['-wal']);

  fs.writeFileSync(fileOf(''), '');
  fs.writeFileSync(fileOf('-wal'), 'pages'.repeat(10_000));
  // An ordinary open must fail here as well, and without touching the log: an engine that opened
  // the empty base could drop it.
  await expect(window.databaseService.initializeFromDownload({ requireOpenKey: true })).rejects.toThrow();
  await expect(build()).rejects.toMatchObject({ site: 'client-sync orphaned sidecar' });
  // Five characters written 10,000 times make 50,000 bytes, so the log has lost nothing to either
  // attempt.
  expect(fs.statSync(fileOf('-wal')).size).toBe(50_000);
});

it('starts over after a device that was full', async () => {
  // Only batches are refused, so the file opens and the build breaks at its first table
  // statements. The half-built worker has to be closed and not adopted; otherwise the second build
  // would take it for ready and never create `contact`.
  const works = refuse('batch', { message: 'database or disk is full', code: 'SQLITE_FULL' });
  await expect(build()).rejects.toThrow('disk is full');
  works();
  await build();
  expect(await window.databaseService.executeSql('SELECT id FROM contact')).toEqual([]);
});

describe('an open', () => {
  it('gives no empty database while the file can’t be looked for', async () => {
    await build();
    await window.databaseService.close();
    // A failed look is not the same as a missing file. Taken for one, it would lead to an empty
    // database in place of the account's data.
    const works = refuse('exists', { message: 'exists probe failed: EIO', code: 'EIO' });
    await expect(window.databaseService.initializeFromDownload()).rejects.toMatchObject({
      brevanOpenFailure: 'DATABASE_UNREADABLE',
      brevanDataPreserved: true,
    });
    expect(window.databaseService.isReady()).toBe(false);
    works();
    await window.databaseService.initializeFromDownload();
    expect(await window.databaseService.executeSql('SELECT id FROM contact')).toEqual([]);
  });

  // The mark separates trouble with the device or the lock, where the data may be fine, from
  // content that is no database. The last row expects no mark at all.
  it.each([
    ['exec', 'disk I/O error', 'SQLITE_IOERR_SHMSIZE', 'DATABASE_STORAGE'],
    ['exec', 'database is locked', 'SQLITE_BUSY', 'DATABASE_UNREADABLE'],
    ['open', 'DB_WORKER_READONLY', 'SQLITE_READONLY', 'DATABASE_UNREADABLE'],
    ['exec', 'file is not a database', 'SQLITE_NOTADB', undefined],
  ] as const)('whose %s fails with "%s" (%s) is marked %s', async (op, message, code, mark) => {
    await build();
    await window.databaseService.close();
    // The refusal is never lifted, as the next test gets a worker of its own.
    refuse(op, { message, code });
    const error = await window.databaseService.initializeFromDownload().catch((thrown) => thrown);
    // `mark && true` gives `true` for a marked error and `undefined` for the unmarked one, so a
    // single line states both expectations.
    expect([error.brevanOpenFailure, error.brevanDataPreserved]).toEqual([mark, mark && true]);
  });

  it('keeps no connection to a worker that ended meanwhile', async () => {
    await build();
    await window.databaseService.close();
    const { core } = worker;
    const handle = core.handleRequest;
    vi.spyOn(core, 'handleRequest').mockImplementation((request) => {
      if ('sql' in request && request.sql === 'PRAGMA synchronous = NORMAL') worker.crash();
      return handle(request);
    });
    await expect(window.databaseService.initializeFromDownload()).rejects.toMatchObject({
      brevanOpenFailure: 'DATABASE_UNREADABLE',
      brevanDataPreserved: true,
    });
    await window.databaseService.initializeFromDownload();
    expect(await window.databaseService.executeSql('SELECT id FROM contact')).toEqual([]);
  });

  it('needs no browser storage, which a full disk keeps shut', async () => {
    await build();
    await window.databaseService.close();
    const shut = new Error('Encountered full disk while opening backing store for indexedDB.open.');
    // Both ways of reading the slot store fail from here on, so an open that consulted it would
    // fail too.
    vi.spyOn(window.slotStore, 'read').mockRejectedValue(shut);
    vi.spyOn(window.slotStore, 'readBytes').mockRejectedValue(shut);
    await window.databaseService.initializeFromDownload({ allowDeleteOnFailure: false });
    expect(await window.databaseService.executeSql('SELECT id FROM contact')).toEqual([]);
  });

  it('ends closed when the account is switched meanwhile', async () => {
    await build();
    await window.databaseService.close();
    window.connect({
      databaseKeys: {
        // The switch happens while the open waits for its key. The key itself is the right one, so
        // the changed account is the only reason left to refuse.
        getOpenKeyOrThrow: async () => {
          window.setActiveAccount('qa', 'qa~other');
          return DATABASE_KEY;
        },
        clearMemory: () => undefined,
      },
    });
    await expect(window.databaseService.initializeFromDownload()).rejects.toMatchObject({
      brevanDataPreserved: true,
    });
    expect(window.databaseService.isReady()).toBe(false);
  });
});

it('sets a file aside that does not open, once, and only when no work can be in it', async () => {
  await build();
  await window.databaseService.close();
  window = await openDatabaseWindow({ databaseKey: 'a rotated key' });
  // Without a way to count the work inside a file that does not open, the build cannot prove it
  // empty. The file stays under its own name.
  await expect(build()).rejects.toMatchObject({ name: 'UnsyncedWorkKeptError', reason: 'uncounted' });
  expect(filesOnDisk()).toEqual(['']);

  // A count of zero is the proof that lets the file be set aside and a new one be built under the
  // second key.
  window.connect({ countUnsyncedWorkInFile: async () => 0 });
  await build();
  expect(filesOnDisk()).toContain('.pre-redownload.bak');
  await window.databaseService.close();

  window = await openDatabaseWindow({ databaseKey: 'a third key' });
  window.connect({ countUnsyncedWorkInFile: async () => 0 });
  // The third key does not fit the rebuilt file either, but the place for a set-aside file is
  // taken. Parking again would cost the first copy, so the build stops, even with a count of zero.
  await expect(build()).rejects.toMatchObject({ detail: 'an earlier .pre-redownload.bak exists' });
});

it('opens a file by its size, and never falls back when the key does not fit', async () => {
  await build();
  await window.databaseService.close();
  window = await openDatabaseWindow({ databaseKey: 'wrong' });
  await expect(window.databaseService.initializeFromDownload()).rejects.toThrow(
    'DATABASE_OPEN_FAILED: worker DB did not decrypt',
  );
  // One byte short of 32 KiB. At that size the file is no longer held to be a database that the
  // key must fit: the same wrong key now opens it, and there is no `contact` table inside.
  fs.truncateSync(fileOf(), 32_767);
  await window.databaseService.initializeFromDownload();
  expect(
    await window.databaseService.executeSql("SELECT name FROM sqlite_master WHERE name = 'contact'"),
  ).toEqual([]);
  // Deleting needs the same proof as setting aside. The refusal must also leave the connection
  // open.
  await expect(window.databaseService.deleteDatabase()).rejects.toMatchObject({ reason: 'uncounted' });
  expect(window.databaseService.isReady()).toBe(true);

  // A stated reason for discarding takes the place of the count, and every file goes, side files
  // included.
  await window.databaseService.deleteDatabase({ discardUnsyncedWork: 'remote-wipe' });
  expect(filesOnDisk()).toEqual([]);
});
