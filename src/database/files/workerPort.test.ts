/*
 * Runs the desktop database client against an installed worker to check how the shared port is
 * obtained, lost and replaced. Requests that wait on a port or an answer must fail with a known
 * message when the worker goes or no port comes, and the next request must get through on a new
 * port.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { installWorkerDb, type WorkerDb } from '../../../tests/support/database/workerDb';

let worker: WorkerDb;
let desktopDb: typeof import('./desktopDb');
beforeEach(async () => {
  worker = installWorkerDb();
  // The port, the waiting requests and the worker number live in module variables, so the client
  // is imported afresh for each test.
  vi.resetModules();
  desktopDb = await import('./desktopDb');
});
afterEach(() => {
  vi.useRealTimers();
  worker.dispose();
});

it('shares one port, and asks for a new one after the worker is gone', async () => {
  const requestPort = vi.spyOn(worker.bridge, 'requestPort');
  const [connection] = await Promise.all([
    desktopDb.openDesktopDb('a.db', 'key'),
    desktopDb.probeDesktopDbFile('b.db'),
  ]);
  expect(requestPort).toHaveBeenCalledTimes(1);

  const lost = [connection.executeSql('SELECT 1'), desktopDb.probeDesktopDbFile('a.db')];
  // Handlers are attached before the crash, so that the rejections do not surface as unhandled.
  const outcomes = Promise.allSettled(lost);
  worker.crash();
  for (const outcome of await outcomes) {
    expect(outcome).toMatchObject({ status: 'rejected', reason: { message: 'DESKTOP_DB_WORKER_GONE' } });
  }
  // The new worker numbers its handles from the start again.
  const other = await desktopDb.openDesktopDb('b.db', 'key');
  await other.executeSql('CREATE TABLE of_another_account (id TEXT)');
  const { isDatabaseClosedError } = await import('../base/openFailures');
  // The old handle's number may now belong to b.db, where this table exists: sent to the new
  // worker, the query could succeed on the wrong file.
  const stale = await connection.executeSql('SELECT * FROM of_another_account').catch((error) => error);
  expect([isDatabaseClosedError(stale), requestPort.mock.calls.length]).toEqual([true, 2]);
});

it('takes only the worker’s port, and gives up after a while', async () => {
  vi.useFakeTimers();
  // Neither message may count: the first has the wrong type, the second the right type but no
  // port.
  const requestPort = vi.spyOn(worker.bridge, 'requestPort').mockImplementation(() => {
    for (const data of [{ type: 'another' }, { type: 'brevan-db-port' }]) {
      window.dispatchEvent(Object.assign(new Event('message'), { source: window, data, ports: [] }));
    }
  });
  const waiting = [desktopDb.probeDesktopDbFile('a.db'), desktopDb.probeDesktopDbFile('b.db')];
  const outcomes = Promise.allSettled(waiting);
  // Both probes wait on one port promise, so a single 15-second timer fails them together.
  await vi.advanceTimersByTimeAsync(15_000);
  for (const outcome of await outcomes) {
    expect(outcome).toMatchObject({ reason: { message: 'DESKTOP_DB_PORT_TIMEOUT' } });
  }
  vi.useRealTimers();
  requestPort.mockRestore();
  // The timeout cleared the port promise, so this probe asks the bridge again.
  expect(await desktopDb.probeDesktopDbFile('a.db')).toMatchObject({ exists: false });
});

it('passes on the worker’s message and code', async () => {
  const connection = await desktopDb.openDesktopDb('a.db', 'key');
  await connection.executeSql('CREATE TABLE t (id TEXT PRIMARY KEY)');
  await connection.close();
  // Opening with the wrong key succeeds; the error shows only at the first query.
  const wrong = await desktopDb.openDesktopDb('a.db', 'another key');
  await expect(wrong.executeSql('SELECT * FROM t')).rejects.toMatchObject({ code: 'SQLITE_NOTADB' });
});
