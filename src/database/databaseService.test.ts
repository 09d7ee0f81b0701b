/*
 * Runs one set of behaviour tests of the database service against two engines, a worker and an
 * in-memory one. Each test starts from reset browser globals, a newly opened window and a new
 * database with a small note table. Tests reach the service through db, which a test may point at
 * a second window to stand for a reload, so the closing step acts on whichever is current. Some
 * tests take the write lock by hand or leave a write unawaited, to fix where it waits while they
 * read or close.
 */
import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import { installBrowserGlobals } from '../../tests/support/browserGlobals';
import { type DatabaseWindow, openDatabaseWindow } from '../../tests/support/database/databaseWindow';
import { installWorkerDb, type WorkerDb } from '../../tests/support/database/workerDb';
import { clinicalTableStatements } from './tables/clinicalSchema';

const page = installBrowserGlobals();
/**
 * Errors are matched by name alone, so no error class has to be imported to compare against.
 */
const CANCELLED = { name: 'SyncCancelledError' };
const REFUSED = { name: 'CommandAdmissionClosedError' };

describe.each(['worker', 'memory'] as const)('on the %s engine', (engine) => {
  let worker: WorkerDb | null = null;
  let window: DatabaseWindow;
  let db: DatabaseWindow['databaseService'];

  beforeEach(async () => {
    page.reset();
    // The worker has to be in place before the window opens. On the memory engine it stays null
    // and there is nothing to dispose of.
    if (engine === 'worker') worker = installWorkerDb();
    window = await openDatabaseWindow();
    db = window.databaseService;
    await openNewDatabase();
    await db.executeSql('CREATE TABLE note (id TEXT PRIMARY KEY, body TEXT)');
  });

  afterEach(async () => {
    // The database closes while its worker still exists. Some tests have closed it already, so
    // this also relies on a second close doing no harm.
    await db.close();
    worker?.dispose();
    worker = null;
  });

  // The worker engine goes through the bulk load route and the memory engine through the ordinary
  // open, which gets the clinical tables added here. The session test below needs those tables on
  // both engines.
  async function openNewDatabase() {
    if (engine === 'worker') {
      await db.initializeFreshForClientSync();
      await db.finalizeBulkLoad();
    } else {
      await db.initializeFromDownload();
      await db.executeBatch(clinicalTableStatements());
    }
  }

  // Hands back the promise, so a test can start a write and leave it waiting behind the lock.
  const insert = (id: string) => db.executeSql('INSERT INTO note (id) VALUES (?)', [id]);
  // The default is evaluated at each call, so it follows db when a test reassigns it. Sorting
  // makes the lists comparable.
  const ids = async (from = db) =>
    (await from.executeSql<{ id: string }>('SELECT id FROM note ORDER BY id')).map(({ id }) => id);

  it('holds after a reload what was written before it closed, with its queue', async () => {
    await insert('n1');
    // Not awaited on purpose: closing has to wait for this entry, or the reopened database would
    // lack it.
    void db.enqueueChange('note', 'n1', 'insert');
    await db.close();

    db = (await openDatabaseWindow()).databaseService;
    await db.initializeFromDownload();
    expect(await ids()).toEqual(['n1']);
    expect(await db.getPendingChanges()).toMatchObject([{ recordId: 'n1', operation: 'insert' }]);
  });

  it('stores whole numbers, booleans, missing values and bytes alike', async () => {
    // The columns are TEXT, so SQLite turns numbers into text on storing. A whole number bound as
    // a float would come back as '3.0' instead of '3'.
    const values = [1_700_000_000_000, 3, true, undefined, 2.5, new Uint8Array([1, 2])];
    await db.executeSql('CREATE TABLE kept (a TEXT, b TEXT, c TEXT, d TEXT, e TEXT, f BLOB)');
    await db.executeSql('INSERT INTO kept VALUES (?, ?, ?, ?, ?, ?)', values);
    const [row] = await db.executeSql('SELECT * FROM kept');
    expect({ ...row, f: Array.from(row?.f as Uint8Array) }).toEqual({
      a: '1700000000000',
      b: '3',
      c: '1',
      d: null,
      e: '2.5',
      f: [1, 2],
    });
  });

  it('lets reads pass a transaction, which leaves nothing behind when it fails', async () => {
    // The read inside the transaction goes through db, not tx. It returns ['n1'] without waiting
    // for the lock; if it waited, the transaction would wait for itself.
    const seen: string[][] = [];
    const failing = db.transaction(async (tx) => {
      await tx.executeSql('INSERT INTO note (id) VALUES (?)', ['n1']);
      await tx.enqueueChange('note', 'n1', 'insert');
      seen.push(await ids());
      throw new Error('changed my mind');
    });
    // Started while the transaction runs, so it has to wait and must not be undone with it. In the
    // end n2 is there, n1 is gone, and so is the queue entry made through tx.
    const waiting = insert('n2');
    await expect(failing).rejects.toThrow('changed my mind');
    await waiting;
    expect([seen, await ids(), await db.getPendingChangeCount()]).toEqual([[['n1']], ['n2'], 0]);
  });

  it('writes batches and columns whole or not at all', async () => {
    // The id n1 comes twice: the later row replaces the earlier one, leaving body 'b'.
    await db.writeColumnarRows(
      'note',
      ['id', 'body'],
      [
        ['n1', 'a'],
        ['n1', 'b'],
        ['n2', null],
      ],
    );
    // The DELETE would succeed by itself. That both rows are still there afterwards shows it was
    // undone when the second statement failed.
    await expect(
      db.executeBatch([
        ['DELETE FROM note', []],
        ['INSERT INTO nowhere VALUES (1)', []],
      ]),
    ).rejects.toThrow('no such table');
    expect(await db.executeSql('SELECT * FROM note')).toEqual([
      { id: 'n1', body: 'b' },
      { id: 'n2', body: null },
    ]);
  });

  it('writes batches of rows in their order, two at a time, and has none under way after a failure', async () => {
    const written: string[] = [];
    // Gives a supplier that hands out one batch per call and null at the end. The batches all
    // write the id n1 with their own index as body, so the body left over tells which was written
    // last.
    const batchesOf = (...tables: string[]) => {
      const batches = tables.map((table, index) => ({
        table,
        columns: ['id', 'body'],
        rows: [['n1', `${index}`]],
        onWritten: () => void written.push(`${index}`),
      }));
      return () => batches.shift() ?? null;
    };
    await db.writeColumnarBatches(batchesOf('note', 'note', 'note'));
    expect(written).toEqual(['0', '1', '2']);
    expect(await db.executeSql('SELECT body FROM note')).toEqual([{ body: '2' }]);

    const rest = batchesOf('note', 'nowhere', 'note', 'note');
    await expect(db.writeColumnarBatches(rest)).rejects.toThrow('no such table');
    // Four batches were on offer and the second fails, so at least one must never have been asked
    // for.
    expect(rest()).not.toBeNull();
    const seen = written.length;
    // This insert takes its turn after writes already under way. A batch still running would have
    // raised the count by then.
    await insert('n3');
    expect(written).toHaveLength(seen);
  });

  it('tells who read while a bulk write waited that the data has changed since', async () => {
    const { getAppDataWriteEpoch } = await import('./base/appDataWriteEpoch');
    const release = await db.acquireWriteLock();
    const writing = [
      db.executeBatch([["INSERT INTO note (id) VALUES ('n1')", []]]),
      db.writeColumnarRows('note', ['id'], [['n2']]),
    ];
    // Both writes are still waiting for the lock. Had they been counted when called, the
    // difference below would be 0 and not 2, and a reader could take old rows for current ones.
    const readAt = getAppDataWriteEpoch();
    expect(await ids()).toEqual([]);
    release();
    await Promise.all(writing);
    expect(getAppDataWriteEpoch()).toBe(readAt + 2);
  });

  it('refuses data writes, and nothing else, while the account closes', async () => {
    const { runRefusingDataWrites } = await import('../ground/platform/commandGate');
    await runRefusingDataWrites(async () => {
      await db.executeSql('CREATE TABLE later (id TEXT)');
      // Here REPLACE is a text function in a statement that only reads, so looking for the bare
      // word would refuse too much.
      await db.executeSql("WITH a AS (SELECT REPLACE('x', 'x', 'y') AS b) SELECT b FROM a");
      await expect(insert('n1')).rejects.toMatchObject(REFUSED);
      // A transaction is refused as a whole, even when its body only reads.
      await expect(db.transaction(async (tx) => tx.executeSql('SELECT 1'))).rejects.toMatchObject(REFUSED);
    });
    expect(await ids()).toEqual([]);
  });

  it('cancels the work of a connection that closes, and never lets it write into the next one', async () => {
    const guard = window.generations.guardCurrentConnectionGeneration();
    const release = await db.acquireWriteLock();
    // All five wait for the lock held above: a plain write, a transaction, a read under the lock
    // and two changes to the queue.
    const waiting = [
      insert('late'),
      db.transaction((tx) => tx.executeSql('DELETE FROM note')),
      db.readUnderWriteLock(ids),
      db.claimPendingChange({ id: 'late', tableName: 'note' }),
      db.removePendingChange('late'),
    ];
    // Collected before the close begins, so that no rejection goes unhandled.
    const outcomes = Promise.allSettled(waiting);
    const closing = db.closeConnection();
    // The close has not been awaited yet: the generation must change at once, before the lock is
    // released and the waiting work wakes up.
    expect(guard).toThrow('Sync cancelled');
    await Promise.resolve();
    release();
    await closing;

    window.setActiveAccount('qa', 'qa~other');
    await openNewDatabase();
    await db.executeSql('CREATE TABLE IF NOT EXISTS note (id TEXT PRIMARY KEY)');
    for (const outcome of await outcomes)
      expect(outcome).toMatchObject({ status: 'rejected', reason: CANCELLED });
    expect(await ids()).toEqual([]);
    // The old guard keeps failing although a connection is open again; one taken now passes.
    expect(guard).toThrow('Sync cancelled');
    window.generations.guardCurrentConnectionGeneration()();
  });

  it('stores what was saved behind a sync before it closes, has it counted, and refuses what comes after', async () => {
    const syncing = db.transaction(async (tx) => {
      for (let row = 0; row < 50; row += 1)
        await tx.executeSql('INSERT INTO note (id) VALUES (?)', [`s${row}`]);
    });
    // Waits behind the 50 rows of the sync, so 51 are counted before the database closes.
    const saving = insert('saved');
    let counted = 0;
    let late: unknown;
    await db.close({
      whileOpen: async () => {
        counted = (await ids()).length;
        // Reads still work in whileOpen, but a new write is refused rather than left waiting for a
        // database that is closing.
        [late] = await Promise.allSettled([insert('late')]);
      },
    });
    await Promise.all([syncing, saving]);
    expect([counted, late]).toMatchObject([51, { status: 'rejected', reason: REFUSED }]);

    await db.initializeFromDownload();
    expect(await ids()).toHaveLength(51);
  });

  it('tells who listens when it opens and closes', async () => {
    const states: boolean[] = [];
    // Subscribed first, so its failure would keep the next listener from hearing if it were not
    // caught.
    db.subscribeReady(() => {
      throw new Error('a listener that fails');
    });
    const stop = db.subscribeReady(() => states.push(db.isReady()));
    await db.close();
    expect(await db.waitUntilReady(0)).toBe(false);
    await expect(db.executeSql('SELECT 1')).rejects.toThrow('Database not initialized');
    // On a closed database a batch ends quietly, where the single statement above fails.
    await db.executeBatch([['DELETE FROM note', []]]);
    await db.initializeFromDownload();
    // Unsubscribed before the last close, so states ends at [false, true] with no third entry.
    stop();
    await db.close();
    expect(states).toEqual([false, true]);
  });

  it('keeps which session runs on this device, as long as it is in progress', async () => {
    await db.executeBatch([
      ["INSERT INTO msemr_encounter (id) VALUES ('e1')", []],
      [
        "INSERT INTO kvt_encounterassignment (id, kvt_encounter_id, statuscode) VALUES ('s1', 'e1', 'INPROGRESS')",
        [],
      ],
    ]);
    await db.setInProgressSessionId('s1');
    // Clearing names the session it means; another id leaves s1 in place.
    await db.clearInProgressSessionId('another');
    expect(await db.getInProgressSessionId()).toBe('s1');
    await db.executeSql("UPDATE kvt_encounterassignment SET statuscode = 'Completed'");
    expect(await db.getInProgressSessionId()).toBe('');
    // Nothing on this device has marked this session as its own. It is found through its
    // practitioner, and its status is spelled in another case than that of s1.
    await db.executeSql(
      `INSERT INTO kvt_encounterassignment (id, kvt_encounter_id, statuscode, kvt_encounterpractitioner_id, kvt_periodstart)
       VALUES ('started elsewhere', 'e1', 'InProgress', 'p1', ?)`,
      [new Date().toISOString()],
    );
    expect(await db.getInProgressSessionId('p1')).toBe('started elsewhere');
  });
});
