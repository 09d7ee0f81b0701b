/*
 * Drives the database worker through its message port alone, as a page does: open, execute, crash,
 * ask again. The crash must close the old port, and a port requested afterwards must reach an
 * engine that no longer knows handle 1.
 */
import type { MessagePort } from 'node:worker_threads';
import { afterEach, expect, it } from 'vitest';
import type { DbWorkerAnswer, HostBridges } from '../../../host/contract';
import { installWorkerDb, type WorkerDb } from './workerDb';

/**
 * Kept outside the test so that the directory is removed even when an expectation fails.
 */
let workerDb: WorkerDb | undefined;
afterEach(() => workerDb?.dispose());

function nextPort(): Promise<MessagePort> {
  return new Promise((resolve) => {
    // Listens before asking, and once only, so that each call takes the port of its own request.
    window.addEventListener('message', (event) => resolve(event.ports[0] as unknown as MessagePort), {
      once: true,
    });
    (globalThis as Partial<HostBridges>).__desktopDb?.requestPort();
  });
}

/**
 * Takes the next message as the answer without comparing ids, so requests on one port must go one
 * at a time.
 */
const ask = (port: MessagePort, request: object) =>
  new Promise<DbWorkerAnswer>((resolve) => {
    port.once('message', resolve);
    port.postMessage(request);
  });

it('serves the page protocol from an encrypted file, and closes its ports when the worker crashes', async () => {
  workerDb = installWorkerDb();
  const port = await nextPort();
  const opened = await ask(port, { id: 1, op: 'open', name: 'a.db', key: 'k' });
  expect(opened).toEqual({ id: 1, ok: true, result: { handle: 1 } });
  await ask(port, { id: 2, op: 'exec', handle: 1, sql: 'CREATE TABLE t (a)' });

  // The listener has to be in place before the crash, or the close event could pass unheard.
  const closed = new Promise((resolve) => port.once('close', () => resolve('closed')));
  workerDb.crash();
  expect(await closed).toBe('closed');

  const second = await nextPort();
  expect(await ask(second, { id: 3, op: 'exec', handle: 1, sql: 'SELECT 1' })).toEqual({
    id: 3,
    ok: false,
    error: { message: 'DB_WORKER_NO_HANDLE: 1' },
  });
});
