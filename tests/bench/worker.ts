// Bulk writes and reads through the page's port to the database worker, against the bare driver doing the
// same work on an equally encrypted and tuned file.

import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { MessageChannel, type MessagePort, Worker } from 'node:worker_threads';
import Database from 'better-sqlite3-multiple-ciphers';
import type { DbRow, DbValue, DbWorkerAnswer, DbWorkerOp, DbWorkerOperations } from '../../host/contract';
import { openWritable } from '../../host/database/dbWritableOpen';
import { buildDbWorkerEntry, THREAD_PORTS } from '../support/database/dbWorkerEntry';

export const name = 'Database worker through the page protocol, against the bare driver';

/**
 * Each size gets its own files and its own lines in the results.
 */
const SIZES = [5_000, 50_000];
/** Rows of one write, and of one read, as the initial sync and the lists use them. */
export const PAGE_ROWS = 500;
const ROUNDS = 5;
export const KEY = 'bench';
export const TABLE = 'observation';
export const COLUMNS = [
  'id',
  'session_id',
  'target_id',
  'status',
  'value',
  'note',
  'is_deleted',
  'modified_on',
];
/**
 * The column order has to match COLUMNS and the values of sampleRow, because the driver's INSERT
 * names no columns and binds by position.
 */
export const CREATE = `CREATE TABLE ${TABLE} (id TEXT PRIMARY KEY, session_id TEXT, target_id TEXT, status TEXT,
  value REAL, note TEXT, is_deleted INTEGER, modified_on TEXT)`;
/**
 * One placeholder per column, eight here, so a new column in COLUMNS also needs its place in
 * CREATE and sampleRow.
 */
const INSERT = `INSERT OR REPLACE INTO ${TABLE} VALUES (${COLUMNS.map(() => '?').join(', ')})`;
/**
 * Continues after a known id instead of skipping by offset, so a late page costs about as much as
 * an early one through the primary key.
 */
export const READ_PAGE = `SELECT * FROM ${TABLE} WHERE id > ? ORDER BY id LIMIT ${PAGE_ROWS}`;

/**
 * Methods may answer directly or with a promise. The driver works synchronously and the worker
 * doesn't, and measure awaits both in the same way.
 */
interface Engine {
  openFile(name: string): Promise<OpenFile> | OpenFile;
  end(): Promise<void>;
}

interface OpenFile {
  write(rows: DbValue[][]): Promise<void> | void;
  readPage(after: string): Promise<DbRow[]> | DbRow[];
  close(): Promise<void> | void;
}

export async function run(isQuick = false) {
  const results: Record<string, string | number>[] = [];
  const dir = fs.mkdtempSync(path.join(os.tmpdir(), 'bench-'));
  const engines = { worker: startWorker(dir), driver: startBareDriver(dir) };
  try {
    for (const size of isQuick ? [PAGE_ROWS] : SIZES) {
      const rows = Array.from({ length: size }, (_, index) => sampleRow(index));
      const best = { worker: { write: 0, read: 0 }, driver: { write: 0, read: 0 } };
      // In turns, so that whatever else the machine does slows both alike.
      for (let round = 0; round < (isQuick ? 1 : ROUNDS); round += 1) {
        for (const kind of ['worker', 'driver'] as const) {
          // Both engines write into the same directory, so the name carries the engine, the size
          // and the round, as in worker-5000-0.db. The table is thus created in a new file each
          // time.
          const file = await engines[kind].openFile(`${kind}-${size}-${round}.db`);
          const speed = await measure(file, rows);
          best[kind].write = Math.max(best[kind].write, speed.write);
          best[kind].read = Math.max(best[kind].read, speed.read);
        }
      }
      // The goal for writing is only printed beside the share; nothing here compares the two.
      for (const work of ['write', 'read'] as const) {
        results.push({
          work: `${work} ${size} rows`,
          'worker rows/s': Math.round(best.worker[work]),
          'driver rows/s': Math.round(best.driver[work]),
          'worker of driver': `${Math.round((100 * best.worker[work]) / best.driver[work])} %`,
          goal: work === 'write' ? '60 %' : '',
        });
      }
    }
  } finally {
    // The worker has to end before its directory is removed, since it may still hold files there
    // open, above all after an error.
    await engines.worker.end();
    fs.rmSync(dir, { recursive: true, force: true });
  }
  return results;
}

/** Rows per second into a fresh file, and out of it again. */
export async function measure(file: OpenFile, rows: DbValue[][]): Promise<{ write: number; read: number }> {
  // Opening the file and creating the table happened before this call, and closing comes after the
  // last reading of the clock, so neither counts.
  const writing = performance.now();
  for (let first = 0; first < rows.length; first += PAGE_ROWS) {
    // One batch at a time: the next is sent only after the answer to this one. The measurement
    // inside the window keeps two under way instead.
    await file.write(rows.slice(first, first + PAGE_ROWS));
  }
  const reading = performance.now();
  let read = 0;
  for (let page = await file.readPage(''); page.length > 0; ) {
    read += page.length;
    // The last id of a page is its greatest, because the query sorts by id, so the next page
    // neither repeats nor misses a row.
    page = await file.readPage(String(page.at(-1)?.id));
  }
  const done = performance.now();
  await file.close();
  // Guards the figures: rows lost in writing or skipped between pages would otherwise pass as
  // speed.
  if (read !== rows.length) throw new Error(`read ${read} of ${rows.length} rows`);
  return { write: (1000 * rows.length) / (reading - writing), read: (1000 * rows.length) / (done - reading) };
}

export function startBareDriver(dir: string): Engine {
  return {
    openFile(name) {
      const database = openWritable({ driver: Database, fs, sleep() {} }, path.join(dir, name), KEY);
      database.exec(CREATE);
      const insert = database.prepare(INSERT);
      const read = database.prepare<[string], DbRow>(READ_PAGE);
      // Puts a whole batch into one transaction. Without it each insert would commit by itself,
      // and the comparison would measure commits rather than rows.
      const write = database.transaction((rows: DbValue[][]) => {
        for (const row of rows) insert.run(row);
      });
      return { write, readPage: (after) => read.all(after), close: () => void database.close() };
    },
    end: async () => {},
  };
}

function startWorker(dir: string): Engine {
  const entry = buildDbWorkerEntry(THREAD_PORTS);
  // An env given to a Worker replaces the inherited one, so the present variables are spread in
  // before the directory is added.
  const worker = new Worker(entry.file, { env: { ...process.env, BREVAN_DB_DIR: dir } });
  const { port1: page, port2 } = new MessageChannel();
  // A port can only be posted if it is also in the transfer list. From here on port2 belongs to
  // the worker, and this side keeps the other end.
  worker.postMessage(port2, [port2]);
  const ask = askOn(page);
  return {
    async openFile(name) {
      const { handle } = await ask('open', { name, key: KEY });
      await ask('exec', { handle, sql: CREATE });
      return {
        write: async (rows) =>
          void (await ask('writeColumnarRows', { handle, table: TABLE, columns: COLUMNS, rows })),
        readPage: async (after) => (await ask('exec', { handle, sql: READ_PAGE, params: [after] })).rows,
        close: async () => void (await ask('close', { handle })),
      };
    },
    async end() {
      await worker.terminate();
      page.close();
      entry.remove();
    },
  };
}

/** The page's side of the protocol: numbered requests, answers matched by number. */
function askOn(port: MessagePort) {
  // Requests under way, by number. Several can wait at once and be answered in any order; an
  // answer with an unknown number is ignored.
  const waiting = new Map<number, (answer: DbWorkerAnswer) => void>();
  let lastId = 0;
  port.on('message', (answer: DbWorkerAnswer) => waiting.get(answer.id)?.(answer));
  return async <Op extends DbWorkerOp>(op: Op, args: DbWorkerOperations[Op]['args']) => {
    lastId += 1;
    const id = lastId;
    const answer = await new Promise<DbWorkerAnswer>((resolve) => {
      // Registered before the request is posted, so the answer finds its receiver.
      waiting.set(id, resolve);
      port.postMessage({ id, op, ...args });
    });
    waiting.delete(id);
    // A failed operation arrives as an ordinary answer and turns into an exception here, after its
    // entry has left the map.
    if (!answer.ok) throw new Error(answer.error.message);
    return answer.result as DbWorkerOperations[Op]['result'];
  };
}

/**
 * The window benchmark sends this function into the page as source text, so it must not use
 * anything from outside its body. Index 400 gives an id starting with 00000190, a session starting
 * with 00000000 (400 % 400), a target starting with 00000028 (400 % 90 = 40), the status
 * 119650004, no note and a set is_deleted.
 */
export function sampleRow(index: number): DbValue[] {
  // Eight padded hex digits make the text order of the ids equal to the numeric one. Unpadded, 10
  // would sort before 9 and the rows would not be read back in the order they were written.
  const id = index.toString(16).padStart(8, '0');
  return [
    `${id}-7c1e-4a52-9d3b-2f6a8e0c4b17`,
    `${(index % 400).toString(16).padStart(8, '0')}-31f0-4c6e-8a27-5b9d1e7f3a60`,
    `${(index % 90).toString(16).padStart(8, '0')}-b4d8-47a1-9c05-e2f36a8d7b14`,
    119650000 + (index % 6),
    index / 7,
    index % 5 === 0 ? null : `Prompted on trial ${index}, independent afterwards`,
    index % 50 === 0 ? 1 : 0,
    '2026-02-11T14:20:31Z',
  ];
}
