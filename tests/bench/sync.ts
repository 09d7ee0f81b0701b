// The sync engine beside the bare work: the same stream read, parsed and written with the driver alone, and the same
// changes read, sent and settled. Also how long the engine keeps its thread from anything else, and what memory it takes.

import { randomUUID } from 'node:crypto';
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import v8 from 'node:v8';
import Database from 'better-sqlite3-multiple-ciphers';
import { openWritable } from '../../host/database/dbWritableOpen';
import { PracticeDevice } from '../../practice-server/PracticeDevice';
import type { SeedSize } from '../../practice-server/seed/loadSeed';
import { startPracticeServer } from '../../practice-server/startPracticeServer';
import { installBrowserGlobals } from '../support/browserGlobals';
import { installRemoteWorkerDb } from '../support/database/remoteWorkerDb';
import { type ReplayServer, startReplayServer } from '../support/database/replayServer';
import { installHostBridges } from '../support/hostBridges';
import { judge } from './goals';

/**
 * Records one pull per caseload, then lets a replay server give the same bytes to the engine and
 * to a plain loop over the driver. The engine goes first through build, pull and push; its
 * database file is then emptied and takes the same three steps from `pullBare` and `pushBare`.
 * `measure` times all six, and `compare` sets each pair side by side. The steps build on each
 * other: a pull changes rows that the build wrote, and a push sends rows that the pull left.
 */
export const name = 'The sync engine, against the bare work';

/**
 * The engine encrypts its file with this key and `openBare` opens the same file, so both must use
 * one value.
 */
const KEY = 'bench';
/**
 * A quick run lowers this, which is why the statement below is a function: it takes the number at
 * the time of the call.
 */
let changedRows = 10_000;
const CHANGED_TABLE = 'msemr_observationcomponent';
/** In the order in which the rows were written, as a device queues them. */
const queueChanges = () => `
  INSERT INTO __pending_changes (id, tableName, recordId, operation, createdAt, dirtyFields)
  SELECT printf('bench-%08d', rowid), '${CHANGED_TABLE}', id, 'update', datetime('now'), '["msemr_valuestring"]'
  FROM ${CHANGED_TABLE} ORDER BY rowid LIMIT ${changedRows}`;
/**
 * A line is also one transaction in `pullBare`: 10,000 rows make 40 lines.
 */
const ROWS_PER_LINE = 250;
/**
 * 10,000 changes make 50 requests of the bare push, each settled before the next is sent.
 */
const CHANGES_PER_REQUEST = 200;
const RATIO_GOAL = 2;
/** What takes less is mostly the engine's start: its requests, and the tables' own order. */
const LEAST_COMPARED_MS = 100;
const BLOCK_GOAL_MS = 50;

interface Measure {
  ms: number;
  longestBlockMs: number;
  /** Above what was in use before. */
  peakMb: number;
}

/**
 * `changedRows` must be set before the streams and queues are made from it.
 */
export async function run(isQuick = false) {
  if (isQuick) changedRows = 500;
  const sizes: readonly SeedSize[] = isQuick ? ['normal'] : ['normal', 'large'];
  const folder = fs.mkdtempSync(path.join(os.tmpdir(), 'bench-sync-'));
  const streams = new Map<SeedSize, string>();
  // Each practice server has stopped again before anything is measured, so it takes no time from
  // the engine.
  for (const size of sizes) streams.set(size, await recordPull(folder, size));
  installBrowserGlobals();
  installHostBridges({ database: false });
  const worker = installRemoteWorkerDb('thread');
  const server = await startReplayServer();
  Object.assign(globalThis, { __SETTINGS_OVERRIDES__: { brevanApiBaseUrl: server.url } });
  // Imported here and not at the top, because static imports run first: the engine's modules would
  // load before the globals, the bridges and the server's address are in place.
  const engine = await import('../support/database/benchEngine');
  const results: Record<string, string>[] = [];
  try {
    for (const [size, stream] of streams) {
      const changes = writeChanges(stream);
      await engine.openAccount(size, KEY);
      server.answerPullsWith(stream);
      // Each answer is set before the step that fetches it, and the queue is filled outside
      // `measure`, so neither preparation counts.
      const built = await measure(engine.build);
      server.answerPullsWith(changes);
      const pulled = await measure(engine.pull);
      await engine.queueChanges(queueChanges());
      const pushed = await measure(engine.push);
      // The engine lets go of the file before the driver opens it.
      await engine.close();

      const bare = openBare(path.join(worker.dbDir, engine.databaseName()));
      server.answerPullsWith(stream);
      // `measure` runs inside `withoutIndexes`, so the time covers the rows but neither the
      // dropping nor the making of the indexes. The pull after it finds them in place again.
      const loaded = await bare.withoutIndexes(() => measure(() => pullBare(server, bare.database)));
      server.answerPullsWith(changes);
      const updated = await measure(() => pullBare(server, bare.database));
      bare.database.exec(queueChanges());
      const sent = await measure(() => pushBare(server, bare.database));
      bare.database.close();
      // Tighter than `RATIO_GOAL`: 800 ms against 500 ms is 1.6, which the table calls met and
      // this figure missed.
      judge(`push of ${changedRows} rows against the bare work, ${size} caseload`, pushed.ms / sent.ms, {
        most: 1.3,
      });
      results.push(
        compare(`first build, ${size} caseload`, built, loaded),
        compare(`pull of ${changedRows} rows, ${size} caseload`, pulled, updated),
        compare(`push of ${changedRows} rows, ${size} caseload`, pushed, sent),
      );
    }
  } finally {
    await server.stop();
    await worker.dispose();
    fs.rmSync(folder, { recursive: true, force: true });
  }
  return results;
}

/**
 * Verdicts use the exact values and the text the rounded ones: 1,020 ms against 500 ms is 2.04,
 * shown as 2.0 and still missed. Below `LEAST_COMPARED_MS` of bare work the ratio stands without a
 * verdict.
 */
function compare(work: string, engine: Measure, bare: Measure): Record<string, string> {
  const ratio = engine.ms / bare.ms;
  const verdict = ratio <= RATIO_GOAL ? 'met' : 'MISSED';
  return {
    work,
    engine: `${Math.round(engine.ms)} ms`,
    bare: `${Math.round(bare.ms)} ms`,
    ratio: `${ratio.toFixed(1)}${bare.ms < LEAST_COMPARED_MS ? '' : `, goal ${RATIO_GOAL}: ${verdict}`}`,
    'longest block': `${Math.round(engine.longestBlockMs)} ms, goal ${BLOCK_GOAL_MS}: ${
      engine.longestBlockMs <= BLOCK_GOAL_MS ? 'met' : 'MISSED'
    }`,
    memory: `${Math.round(engine.peakMb)} MB`,
  };
}

/** `process.memoryUsage` costs enough to show in the measure. */
const usedHeap = () => v8.getHeapStatistics().used_heap_size;

/**
 * Watches from the thread that runs `work`, with a timer that can't fire while that thread is
 * busy. The heap is that of this thread alone, not of the worker with the database.
 */
async function measure(work: () => Promise<void>): Promise<Measure> {
  // Exists only when Node runs with `--expose-gc`; without it the starting level may include old
  // garbage.
  globalThis.gc?.();
  const before = usedHeap();
  let peak = before;
  let longestBlockMs = 0;
  let last = performance.now();
  const watch = setInterval(() => {
    const now = performance.now();
    // A tick is due after 1 ms, so a gap of 31 ms counts as a block of 30.
    longestBlockMs = Math.max(longestBlockMs, now - last - 1);
    last = now;
    peak = Math.max(peak, usedHeap());
  }, 1);
  const startedAt = performance.now();
  await work();
  const ms = performance.now() - startedAt;
  clearInterval(watch);
  return { ms, longestBlockMs, peakMb: (peak - before) / 2 ** 20 };
}

// --- What is pulled -----------------------------------------------------------------------------

async function recordPull(folder: string, size: SeedSize): Promise<string> {
  const server = await startPracticeServer({ port: 0, size });
  const device = await PracticeDevice.signIn(server.url);
  const answer = await device.platform('/api/v1/pull?monthsOfData=6&includeDeleted=false', {
    headers: { Accept: 'application/x-ndjson' },
  });
  const file = path.join(folder, `${size}.ndjson`);
  // The body is read to its end before the server stops.
  fs.writeFileSync(file, await answer.text());
  await server.stop();
  return file;
}

/** A stream that changes the rows of one table, and adds copies of them where the caseload has too few. */
function writeChanges(stream: string): string {
  // Needs at least one row of the table in the stream: with none to copy, `with` throws.
  const lines = readLines(stream).filter(({ t }) => t === CHANGED_TABLE);
  const columns = lines.find(({ c }) => c)?.c ?? [];
  const held = lines.flatMap(({ v }) => v ?? []);
  const changed = Array.from({ length: changedRows }, (_, index) => {
    const row = held[index % held.length] ?? [];
    // With 3,000 rows held and 10,000 wanted, the first 3,000 keep their ids and replace what is
    // stored, and 7,000 copies get new ids and are added. `with` returns a new array, so the
    // original row stays as it was.
    return index < held.length ? row : row.with(columns.indexOf('id'), randomUUID());
  });
  const file = `${stream}.changes`;
  const pages: object[] = [];
  for (let start = 0; start < changed.length; start += ROWS_PER_LINE) {
    pages.push({ t: CHANGED_TABLE, v: changed.slice(start, start + ROWS_PER_LINE) });
  }
  // The header goes first, because readers need the columns before they can place the values.
  const all = [{ t: CHANGED_TABLE, c: columns }, ...pages, { t: CHANGED_TABLE, done: true }];
  fs.writeFileSync(file, all.map((line) => JSON.stringify(line)).join('\n'));
  return file;
}

/**
 * `c` names the columns of table `t`, and each row in `v` holds its values in that order.
 */
interface StreamLine {
  t: string;
  c?: string[];
  v?: unknown[][];
}

const readLines = (file: string): StreamLine[] =>
  fs
    .readFileSync(file, 'utf8')
    .split('\n')
    .filter((line) => line !== '')
    .map((line) => JSON.parse(line));

// --- The bare work ------------------------------------------------------------------------------

/** The engine's own file without its rows, so that the driver writes into the same tables. */
function openBare(file: string) {
  const database = openWritable({ driver: Database, fs, sleep() {} }, file, KEY);
  // Indexes that SQLite makes itself for keys have no `sql` and stay out of the list, as they
  // can't be dropped.
  const list = (type: 'table' | 'index') =>
    database
      .prepare(
        "SELECT name, sql FROM sqlite_master WHERE type = ? AND sql IS NOT NULL AND name NOT LIKE 'sqlite_%'",
      )
      .all(type) as { name: string; sql: string }[];
  // The queue of changes is emptied too, so the bare push later finds just what is queued for it.
  for (const { name: table } of list('table')) database.prepare(`DELETE FROM "${table}"`).run();
  return {
    database,
    /** As a build loads its rows: the indexes come afterwards. */
    async withoutIndexes<T>(work: () => Promise<T>): Promise<T> {
      // The statements are read before the drop, since they vanish from `sqlite_master` with the
      // indexes.
      const indexes = list('index');
      for (const { name: index } of indexes) database.prepare(`DROP INDEX "${index}"`).run();
      const result = await work();
      for (const { sql } of indexes) database.prepare(sql).run();
      return result;
    },
  };
}

/**
 * Writes the stream while it arrives, holding back only the piece of a line that is not yet
 * complete.
 */
async function pullBare(server: ReplayServer, database: Database.Database): Promise<void> {
  const answer = await fetch(`${server.url}/api/v1/pull`);
  const decoder = new TextDecoder();
  const inserts = new Map<string, { statement: Database.Statement; positions: number[] }>();
  let unfinished = '';
  const take = (text: string) => {
    const line: StreamLine = JSON.parse(text);
    if (line.c) {
      // A table that the database doesn't have gets no entry, and its rows are passed over below.
      const insert = prepareInsert(database, line.t, line.c);
      if (insert) inserts.set(line.t, insert);
    }
    const insert = inserts.get(line.t);
    if (!line.v || !insert) return;
    const rows = line.v;
    // One commit for the line instead of one for each row.
    database.transaction(() => {
      for (const row of rows) insert.statement.run(insert.positions.map((position) => stored(row[position])));
    })();
  };
  for await (const piece of answer.body ?? []) {
    // A piece may end within a line or even a character. The decoder keeps the cut character, and
    // `pop` the cut line, for the next piece.
    const lines = (unfinished + decoder.decode(piece, { stream: true })).split('\n');
    unfinished = lines.pop() ?? '';
    for (const line of lines) if (line) take(line);
  }
  // `writeChanges` puts no line break at the end, so its last line is taken here.
  if (unfinished) take(unfinished);
}

/**
 * Takes the columns that both sides know, in any case of letters: a header of id, extra and
 * version on a table without extra gives positions 0 and 2. An unknown table has no columns and
 * gives null.
 */
function prepareInsert(database: Database.Database, table: string, header: readonly string[]) {
  const known = new Set(
    (database.pragma(`table_info("${table}")`) as { name: string }[]).map((column) =>
      column.name.toLowerCase(),
    ),
  );
  const positions = header.flatMap((column, position) => (known.has(column.toLowerCase()) ? [position] : []));
  if (positions.length === 0) return null;
  const columns = positions.map((position) => `"${header[position]}"`).join(', ');
  const marks = positions.map(() => '?').join(', ');
  return {
    positions,
    statement: database.prepare(`INSERT OR REPLACE INTO "${table}" (${columns}) VALUES (${marks})`),
  };
}

/**
 * The driver refuses to bind booleans and undefined: true becomes 1, undefined becomes null.
 */
const stored = (value: unknown) => (typeof value === 'boolean' ? Number(value) : (value ?? null));

/**
 * Reads the queued rows in full, sends them in batches and settles each answer. With an empty
 * queue no request is made.
 */
async function pushBare(server: ReplayServer, database: Database.Database): Promise<void> {
  const rows = database
    .prepare(
      `SELECT changed.* FROM __pending_changes JOIN ${CHANGED_TABLE} AS changed ON changed.id = recordId
       ORDER BY __pending_changes.createdAt`,
    )
    .all() as { id: string }[];
  const settle = database.prepare(`UPDATE ${CHANGED_TABLE} SET version = ? WHERE id = ?`);
  const forget = database.prepare('DELETE FROM __pending_changes WHERE tableName = ? AND recordId = ?');
  for (let start = 0; start < rows.length; start += CHANGES_PER_REQUEST) {
    const lines = rows
      .slice(start, start + CHANGES_PER_REQUEST)
      .map(({ id, ...row }) => JSON.stringify({ t: CHANGED_TABLE, op: 'upsert', id, base: null, row }));
    const answer = await fetch(`${server.url}/api/v1/push`, { method: 'POST', body: lines.join('\n') });
    const results = (await answer.text()).split('\n').map((line) => JSON.parse(line));
    // The new version and the end of the queue entry are committed together, so a row can't be
    // settled and still queued. Results without an id are skipped.
    database.transaction(() => {
      for (const { id, version } of results) {
        if (!id) continue;
        settle.run(version, id);
        forget.run(CHANGED_TABLE, id);
      }
    })();
  }
}
