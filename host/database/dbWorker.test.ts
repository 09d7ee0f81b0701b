// The worker process itself: what it has acknowledged survives its violent death.

import { type ChildProcess, fork } from 'node:child_process';
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { MessageChannel, type MessagePort, Worker } from 'node:worker_threads';
import Database from 'better-sqlite3-multiple-ciphers';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import {
  buildDbWorkerEntry,
  PROCESS_CHANNEL_AS_PORT,
  THREAD_PORTS,
} from '../../tests/support/database/dbWorkerEntry';
import type { DbWorkerAnswer } from '../contract';
import { createDbWorkerCore } from './dbWorkerCore';

let entry: ReturnType<typeof buildDbWorkerEntry>;
let dataDir: string;

beforeAll(() => {
  dataDir = fs.mkdtempSync(path.join(os.tmpdir(), 'db-worker-'));
  entry = buildDbWorkerEntry(PROCESS_CHANNEL_AS_PORT);
});
afterAll(() => {
  entry.remove();
  fs.rmSync(dataDir, { recursive: true, force: true });
});

/**
 * Must be called before the process can end, or the exit goes unheard and the promise never
 * resolves.
 */
const exitOf = (worker: ChildProcess) => new Promise((resolve) => worker.once('exit', resolve));

it('keeps every acknowledged write when it is killed in the middle of a burst', async () => {
  const dbDir = path.join(dataDir, 'brevan-db');
  const worker = fork(entry.file, { env: { ...process.env, BREVAN_DB_DIR: dbDir } });
  const exited = exitOf(worker);
  // After the kill the channel is closed and nothing more is sent; the empty callback takes the
  // error of a send that the kill overtakes, which would otherwise be emitted as an `error` event.
  const send = (request: object) => worker.connected && worker.send(request, () => {});
  const acknowledged = new Set<number>();
  worker.on('message', ({ id, ok }: DbWorkerAnswer) => {
    // Ids below 10 belong to the setup. From 10 on the request id is also the row id, so an answer
    // names the row it vouches for.
    if (!ok || id < 10) return;
    acknowledged.add(id);
    if (acknowledged.size === 500) worker.kill('SIGKILL');
  });
  send({ id: 1, op: 'open', name: 'a.db', key: 'k' });
  send({ id: 2, op: 'exec', handle: 1, sql: 'CREATE TABLE trial (id INTEGER PRIMARY KEY, note TEXT)' });
  // All inserts are queued without waiting, so the kill at the 500th answer falls among thousands
  // of unanswered writes.
  for (let id = 10; id < 5000; id += 1) {
    const sql = 'INSERT INTO trial VALUES (?, ?)';
    send({ id, op: 'exec', handle: 1, sql, params: [id, 'x'.repeat(200)] });
  }
  await exited;

  // Reads the files that the dead process left, through a core of its own in the test process.
  const core = createDbWorkerCore({ driver: Database, fs, path, dbDir });
  core.handleRequest({ id: 1, op: 'open', name: 'a.db', key: 'k' });
  const query = (sql: string) => {
    const answer = core.handleRequest({ id: 2, op: 'exec', handle: 1, sql });
    return answer.ok && 'rows' in answer.result ? answer.result.rows : [];
  };
  const stored = new Set(query('SELECT id FROM trial').map((row) => row.id));
  expect(acknowledged.size).toBeGreaterThanOrEqual(500);
  // Checked in one direction only: a row may have been stored without its answer getting through.
  expect([...acknowledged].filter((id) => !stored.has(id))).toEqual([]);
  expect(query('PRAGMA integrity_check')).toEqual([{ integrity_check: 'ok' }]);
});

it('closes what a page that is gone had open: the next one can write, and the last one leaves no log', async () => {
  const threadEntry = buildDbWorkerEntry(THREAD_PORTS);
  const dbDir = path.join(dataDir, 'pages');
  const worker = new Worker(threadEntry.file, { env: { ...process.env, BREVAN_DB_DIR: dbDir } });
  // Each call stands for a page: the worker receives one end of the channel, the test keeps the
  // other.
  const openPage = () => {
    const { port1, port2 } = new MessageChannel();
    worker.postMessage(port2, [port2]);
    return port1;
  };
  // The next message on the port is taken for the answer, so requests on one port must be awaited
  // in turn.
  const ask = (port: MessagePort, request: object) =>
    new Promise<DbWorkerAnswer>((resolve) => {
      port.once('message', resolve);
      port.postMessage({ id: 1, ...request });
    });
  const exec = (port: MessagePort, handle: number, sql: string) => ask(port, { op: 'exec', handle, sql });
  try {
    const first = openPage();
    await ask(first, { op: 'open', name: 'a.db', key: 'k' });
    await exec(first, 1, 'CREATE TABLE trial (note TEXT)');
    // This transaction is never ended and holds the write lock until the worker closes the
    // connection.
    await exec(first, 1, 'BEGIN');
    await exec(first, 1, "INSERT INTO trial VALUES ('half')");
    first.close();

    const second = openPage();
    // Handles are numbered across all ports of the worker, so this one is 2.
    await ask(second, { op: 'open', name: 'a.db', key: 'k' });
    // Ports keep no order among each other: the worker may hear of the first one's end later.
    await vi.waitFor(async () =>
      expect(await exec(second, 2, "INSERT INTO trial VALUES ('whole')")).toMatchObject({ ok: true }),
    );
    const answer = await exec(second, 2, 'SELECT note FROM trial');
    // `half` was never committed and has to vanish with its connection.
    expect(answer).toMatchObject({ result: { rows: [{ note: 'whole' }] } });
    second.close();
    // SQLite removes the `-wal` and `-shm` files when the last connection closes, which needs both
    // ports' handles closed.
    await vi.waitFor(() => expect(fs.readdirSync(dbDir)).toEqual(['a.db']));
  } finally {
    await worker.terminate();
    threadEntry.remove();
  }
});

it('ends at once without a directory', async () => {
  // Passing PATH alone keeps out a directory set in the environment of the tests; `silent` pipes
  // stderr so that it can be read here.
  const worker = fork(entry.file, { env: { PATH: process.env.PATH }, silent: true });
  let errors = '';
  worker.stderr?.on('data', (chunk) => {
    errors += chunk;
  });
  expect(await exitOf(worker)).not.toBe(0);
  expect(errors).toContain('dbWorker: BREVAN_DB_DIR not set');
});
