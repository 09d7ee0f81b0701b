// The real window: how fast the page writes and reads through its port to the database worker, against the
// bare driver doing the same work, and how soon the interface shows, against an empty window of the engine.

import { spawn } from 'node:child_process';
import { once } from 'node:events';
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import type { HostBridges } from '../../host/contract';
import { findBrowser } from '../../host/framework/engine/findBrowser.mjs';
import { openDisplay, type RunningHost, startHost } from '../support/window/desktopApp';
import { evaluateInWindow } from '../support/window/evaluateInWindow';
import { judge } from './goals';
import {
  COLUMNS,
  CREATE,
  KEY,
  measure,
  PAGE_ROWS,
  READ_PAGE,
  sampleRow,
  startBareDriver,
  TABLE,
} from './worker';

export const name = 'The application window, against the bare driver and a bare window';

/**
 * At 500 rows a page, a full run makes 100 writes and 100 full reads per round, while a quick run
 * handles a single page once.
 */
const ROWS = 50_000;
const ROUNDS = 3;
/** In percent of the bare driver's speed. */
const GOALS = { write: 80, read: 45 };
/** Times as long as a bare window takes. */
const FIRST_PAINT_GOAL = 1.25;

/**
 * The database comparison finishes and closes its window before the first paints are timed, so the
 * two don't compete for the machine. A quick run passes 0 rounds to the second one and still gets
 * a result, because the loop there counts up to and including that number.
 */
export async function run(isQuick = false) {
  const rounds = isQuick ? 1 : ROUNDS;
  return [
    ...(await compareDatabase(isQuick ? PAGE_ROWS : ROWS, rounds)),
    await compareFirstPaint(isQuick ? 0 : ROUNDS),
  ];
}

async function compareDatabase(size: number, rounds: number) {
  const dir = fs.mkdtempSync(path.join(os.tmpdir(), 'bench-'));
  const app = await startHost();
  const driver = startBareDriver(dir);
  // These rows go to the bare driver only. The page builds its own from the same sampleRow, so
  // both sides store equal data and no large argument has to travel into the window.
  const rows = Array.from({ length: size }, (_, index) => sampleRow(index));
  const best = { page: { write: 0, read: 0 }, driver: { write: 0, read: 0 } };
  try {
    for (let round = 0; round < rounds; round += 1) {
      // The two measurements are awaited one after the other and so never overlap. Each round
      // needs a new file name, because CREATE fails on a table that exists already.
      const speeds = {
        driver: await measure(await driver.openFile(`${round}.db`), rows),
        page: await measureWindow(app.debugPort, `${round}.db`, size),
      };
      for (const kind of ['page', 'driver'] as const) {
        // The fastest round counts, for writing and reading separately, so the two best figures
        // may come from different rounds. A slow round caused by other load on the machine drops
        // out.
        best[kind].write = Math.max(best[kind].write, speeds[kind].write);
        best[kind].read = Math.max(best[kind].read, speeds[kind].read);
      }
    }
  } finally {
    await app.close();
    fs.rmSync(dir, { recursive: true, force: true });
  }
  // With 40,000 rows/s in the page against 80,000 in the driver this gives 50, which meets the
  // goal for reading (45) but not the one for writing (80).
  const shareOf = (work: 'write' | 'read') => (100 * best.page[work]) / best.driver[work];
  judge('reading rows through the window, of the bare driver’s speed', shareOf('read'), {
    unit: ' %',
    least: GOALS.read,
  });
  judge('writing them', shareOf('write'), { unit: ' %', least: GOALS.write });
  return (['write', 'read'] as const).map((work) => ({
    work: `${work} ${size} rows`,
    window: `${Math.round(best.page[work])} rows/s`,
    bare: `${Math.round(best.driver[work])} rows/s`,
    ratio: `${Math.round(shareOf(work))} %`,
    goal: `${GOALS[work]} % or more`,
  }));
}

async function compareFirstPaint(rounds: number) {
  const best = { app: Number.POSITIVE_INFINITY, bare: Number.POSITIVE_INFINITY };
  // The first round also fills the profile's caches.
  const userDataDir = fs.mkdtempSync(path.join(os.tmpdir(), 'bench-'));
  // The bound is inclusive, so 3 rounds mean four starts of each window and 0 rounds mean one. The
  // slower start on empty caches loses to a later one through the minimum.
  for (let round = 0; round <= rounds; round += 1) {
    best.app = Math.min(best.app, await timeToFirstPaint(() => startHost({ userDataDir })));
    best.bare = Math.min(best.bare, await timeToFirstPaint(() => startBareWindow(userDataDir)));
  }
  fs.rmSync(userDataDir, { recursive: true, force: true });
  judge('first paint, against the bare window', best.app / best.bare, { most: FIRST_PAINT_GOAL });
  return {
    work: 'first paint after the start',
    window: `${Math.round(best.app)} ms`,
    bare: `${Math.round(best.bare)} ms`,
    ratio: `${Math.round((100 * best.app) / best.bare)} %`,
    goal: `${100 * FIRST_PAINT_GOAL} % or less`,
  };
}

/**
 * The start is read from this process's clock and the paint from the page's, which works because
 * both count milliseconds since the epoch. A start at 1,000 and a paint at 1,450 give 450 ms. Time
 * spent connecting to the page afterwards doesn't count.
 */
async function timeToFirstPaint(start: () => Promise<Pick<RunningHost, 'debugPort' | 'close'>>) {
  const startedAt = Date.now();
  const window = await start();
  // The function travels as source text, so it can use only what the page itself offers, nothing
  // from this module. The pattern accepts the application's index.html as well as the data: page
  // of the bare window.
  const paintedAt = await evaluateInWindow(window.debugPort, `(${firstPaint})()`, (url) =>
    /index\.html$|^data:/.test(url),
  );
  await window.close();
  return (paintedAt as number) - startedAt;
}

/** Runs in the page; gives the time of day in milliseconds. */
function firstPaint(): Promise<number> {
  return new Promise((resolve) => {
    // The paint has often happened before this runs. With buffered set, the observer is also
    // handed entries recorded earlier; without it the promise could stay open for good.
    new PerformanceObserver((list) => {
      const paint = list.getEntriesByName('first-paint')[0];
      if (paint) resolve(performance.timeOrigin + paint.startTime);
    }).observe({ type: 'paint', buffered: true });
  });
}

/** The engine alone, with an all but empty page. */
async function startBareWindow(profile: string): Promise<Pick<RunningHost, 'debugPort' | 'close'>> {
  // A profile of its own, beside the application's. Its path is the same in each round, so the
  // bare window gets warm caches too.
  const userDataDir = `${profile}-bare`;
  const portFile = path.join(userDataDir, 'DevToolsActivePort');
  // A file left by the previous round would be taken for this one's, and the caller would connect
  // to a port that is gone.
  fs.rmSync(portFile, { force: true });
  const display = await openDisplay();
  const browser = spawn(
    findBrowser() ?? '',
    [
      `--user-data-dir=${userDataDir}`,
      '--remote-debugging-port=0',
      '--no-first-run',
      '--window-size=1280,820',
      ...(process.getuid?.() === 0 ? ['--no-sandbox', '--test-type'] : []),
      '--app=data:text/html,.',
    ],
    { stdio: 'ignore', env: { ...process.env, ...display.env } },
  );
  // Asked for port 0, the engine picks a free one and writes it on the first line of this file. A
  // missing or still empty file gives an empty string, which keeps the loop below waiting.
  const readPort = () => (fs.existsSync(portFile) ? fs.readFileSync(portFile, 'utf8').split('\n')[0] : '');
  while (!readPort()) await new Promise((settle) => setTimeout(settle, 10));
  return {
    debugPort: readPort() ?? '',
    async close() {
      // The listener is in place before the kill, so the exit can't slip by unnoticed. The display
      // closes only once the browser has ended, as the browser draws on it.
      const ended = once(browser, 'exit');
      browser.kill();
      await ended;
      display.close();
      return 0;
    },
  };
}

async function measureWindow(
  debugPort: string,
  file: string,
  size: number,
): Promise<{ write: number; read: number }> {
  // JSON is also a valid JavaScript expression, so the text can stand as an argument in the call
  // that the page evaluates.
  const work = JSON.stringify({ file, size, ...WORK });
  const speeds = await evaluateInWindow(debugPort, `(${measureInPage})(${work}, ${sampleRow})`);
  return speeds as { write: number; read: number };
}

/**
 * Constants of the worker benchmark that the page can't import. They are handed over as data, so
 * both sides use the same statements and page size.
 */
const WORK = {
  pageRows: PAGE_ROWS,
  key: KEY,
  create: CREATE,
  table: TABLE,
  columns: COLUMNS,
  read: READ_PAGE,
};

/** Runs in the page. It writes as a first download does, two batches under way, and reads page after page. */
async function measureInPage(work: typeof WORK & { size: number; file: string }, makeRow: typeof sampleRow) {
  // Built before the clock starts, so that making the rows doesn't count as writing.
  const allRows = Array.from({ length: work.size }, (_, index) => makeRow(index));
  // The listener is added before the port is requested, or the answer could arrive unheard.
  // Messages that carry no port are passed over.
  const port = await new Promise<MessagePort>((resolve) => {
    addEventListener('message', ({ ports: [given] }) => given && resolve(given));
    (globalThis as unknown as HostBridges).__desktopDb.requestPort();
  });
  // The interface asks for ports too, and may be using this one.
  let lastId = 1_000_000;
  const ask = (op: string, args: object) =>
    // biome-ignore lint/suspicious/noExplicitAny: the answers of four operations
    new Promise<any>((resolve, reject) => {
      lastId += 1;
      const id = lastId;
      const onAnswer = ({ data }: MessageEvent) => {
        // Other requests may be answered on the same port, so each listener waits for its own
        // number and then removes itself.
        if (data.id !== id) return;
        port.removeEventListener('message', onAnswer);
        if (data.ok) resolve(data.result);
        else reject(new Error(data.error.message));
      };
      port.addEventListener('message', onAnswer);
      port.postMessage({ id, op, ...args });
    });
  const { handle } = await ask('open', { name: work.file, key: work.key });
  await ask('exec', { handle, sql: work.create });
  const writing = performance.now();
  // Holds the newest write. Each turn sends a batch and then waits for the one before it. With
  // 1,500 rows the first is sent, the second goes out while the first is under way, and the third
  // follows once the first has been answered.
  let last = Promise.resolve();
  for (let first = 0; first < allRows.length; first += work.pageRows) {
    const rows = allRows.slice(first, first + work.pageRows);
    const before = last;
    last = ask('writeColumnarRows', { handle, table: work.table, columns: work.columns, rows });
    await before;
  }
  // The loop leaves the final batch unanswered. Without this wait its time would fall into the
  // reading.
  await last;
  const reading = performance.now();
  // Each page starts after the last id of the one before. The empty string sorts before every id,
  // and an empty page ends the loop, so 50,000 rows take 101 requests.
  for (let after = ''; ; ) {
    const { rows } = await ask('exec', { handle, sql: work.read, params: [after] });
    if (rows.length === 0) break;
    after = rows.at(-1).id;
  }
  const done = performance.now();
  await ask('close', { handle });
  port.close();
  const perSecond = (ms: number) => (1000 * allRows.length) / ms;
  return { write: perSecond(reading - writing), read: perSecond(done - reading) };
}
