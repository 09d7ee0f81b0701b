// What happens when a process of the application dies: the page gets a new database worker, and the next
// run tells the page what was lost.

import { execFileSync } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { chromium } from 'playwright-core';
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import type { HostBridges } from '../../host/contract';
import { findBrowser } from '../../host/framework/engine/findBrowser.mjs';
import { launchDesktopApp, type RunningHost } from '../support/window/desktopApp';

/**
 * Starts real hosts, ends some or all of their processes, and checks what the page or a later run
 * makes of it. The victims are picked from the output of ps by parent or command line, except for
 * a page, which is crashed through the debugging protocol, and an engine that ends by itself. The
 * host launched last sits in one shared variable, so the hook after each test closes it even when
 * an expectation fails.
 */
let running: RunningHost | undefined;

afterEach(() => running?.close());

test('a killed database worker is replaced, and its death reported by the next run', async () => {
  const userDataDir = mkdtempSync(join(tmpdir(), 'vima-'));
  // Runs after the hook that closes the host, so the directory goes last. The retries cover
  // processes that still write into it while they end.
  onTestFinished(() => rmSync(userDataDir, { recursive: true, force: true, maxRetries: 5 }));
  const first = await launchDesktopApp({ userDataDir });
  running = first;
  // Listens before the script starts, or the line could be printed unheard.
  const opened = first.page.waitForEvent('console', (message) => message.text() === 'opened');
  // Not awaited here: the script finishes only after the worker is killed further down, so waiting
  // now would never end.
  const handles = first.page.evaluate(async () => {
    const { __desktopDb } = globalThis as unknown as HostBridges;
    const openDatabase = async (): Promise<{ port: MessagePort; handle: number }> => {
      const port = await new Promise<MessagePort>((resolve) => {
        addEventListener('message', ({ ports: [given] }) => given && resolve(given));
        __desktopDb.requestPort();
      });
      // The interface asks for ports too, and may be using this one.
      const id = 1_000_000;
      // Null stands for a port that closed before it answered; the caller then asks for another
      // one.
      const answer = new Promise<number | null>((resolve) => {
        port.addEventListener('message', ({ data }) => data.id === id && resolve(data.result.handle));
        port.addEventListener('close', () => resolve(null));
      });
      port.postMessage({ id, op: 'open', name: 'journey.db', key: 'key' });
      const handle = await answer;
      // The host may not have heard of the worker's end yet.
      return handle === null ? openDatabase() : { port, handle };
    };
    const before = await openDatabase();
    // Has to be registered before the line is printed, since that line sets off the kill.
    const closed = new Promise((resolve) => before.port.addEventListener('close', resolve));
    console.log('opened');
    await closed;
    return [before.handle, (await openDatabase()).handle];
  });
  await opened;
  process.kill(workerOf(first), 'SIGKILL');
  expect(await handles).toEqual([expect.any(Number), expect.any(Number)]);
  await first.close();

  const pendingFile = join(userDataDir, 'process-gone-pending.json');
  // The exit code is the number of SIGKILL. The list must hold exactly this one entry, though the
  // entry may have further members.
  expect(JSON.parse(readFileSync(pendingFile, 'utf8'))).toMatchObject([
    { kind: 'child', reason: 'killed', exitCode: 9, serviceName: 'brevan-db' },
  ]);
  const second = await launchDesktopApp({ userDataDir });
  running = second;
  await second.waitFor('report of the death', () => !existsSync(pendingFile));
});

test('a page whose process dies is loaded again by itself', async () => {
  const app = await launchDesktopApp();
  running = app;
  await app.page.getByText('Sign In', { exact: true }).waitFor();
  const tools = await app.page.context().newCDPSession(app.page);
  const died = app.page.waitForEvent('crash');
  // The command kills the page that should answer it, so its outcome is ignored and the crash
  // event is awaited instead.
  tools.send('Page.crash').catch(() => {});
  await died;
  // A driver has no use for a page that it saw die, and finds none while it is dead.
  const findPage = async () => {
    const browser = await chromium.connectOverCDP(`http://127.0.0.1:${app.debugPort}`);
    return browser.contexts()[0]?.pages()[0] ?? Promise.reject(new Error('No page lives'));
  };
  // Each try connects anew and fails while there is no page, which makes for at most some 40
  // tries.
  const page = await vi.waitFor(findPage, { timeout: 20_000, interval: 500 });
  await page.getByText('Sign In', { exact: true }).waitFor();
});

test('the window works on after the system has ended the network process of its engine', async () => {
  const app = await launchDesktopApp();
  running = app;
  for (let time = 0; time < 3; time += 1) {
    // Looked up again in every round, because each kill leaves a process with another number.
    const ended = networkProcessOf(app);
    process.kill(ended, 'SIGKILL');
    // A page that is loaded before the engine has noticed it fails.
    await vi.waitFor(() => expect(networkProcessOf(app)).not.toBe(ended), { timeout: 20_000 });
    await app.page.reload();
    await app.page.getByText('Sign In', { exact: true }).waitFor();
  }
});

test('the window opens also when the browser engine ends at once, as beside one that a crash has left', async () => {
  const dir = mkdtempSync(join(tmpdir(), 'vima-engine-'));
  onTestFinished(() => rmSync(dir, { recursive: true, force: true }));
  const browser = join(dir, 'browser');
  // Making the directory is test and mark in one step: it succeeds at the first start, which then
  // exits, and fails at every later one, which goes on to the real browser.
  const script = `#!/bin/sh\nmkdir "${dir}/started" && exit 0\nexec "${findBrowser()}" "$@"\n`;
  writeFileSync(browser, script, { mode: 0o755 });
  const app = await launchDesktopApp({ env: { VIMA_BROWSER: browser } });
  running = app;
  await app.page.getByText('Sign In', { exact: true }).waitFor();
});

test('what the page stored a moment ago is there after every process was killed at once', async () => {
  const userDataDir = mkdtempSync(join(tmpdir(), 'vima-'));
  onTestFinished(() => rmSync(userDataDir, { recursive: true, force: true, maxRetries: 5 }));
  const first = await launchDesktopApp({ userDataDir });
  running = first;
  await first.page.evaluate(() => localStorage.setItem('draft', 'typed'));
  // SIGKILL leaves nobody time to write, so the entry must reach the disk within these 2.5
  // seconds.
  await new Promise((done) => setTimeout(done, 2500));
  const ended = once(first.process, 'exit');
  for (const { pid, args } of processes()) if (args.includes(userDataDir)) process.kill(pid, 'SIGKILL');
  await ended;

  const second = await launchDesktopApp({ userDataDir });
  running = second;
  expect(await second.page.evaluate(() => localStorage.getItem('draft'))).toBe('typed');
});

const workerOf = ({ process: host }: RunningHost): number =>
  findProcess(({ parent, args }) => parent === host.pid && args.includes('dbWorker'));

const networkProcessOf = ({ userDataDir }: RunningHost): number =>
  findProcess(({ args }) => args.includes(userDataDir) && args.includes('network.mojom.NetworkService'));

/**
 * Throws instead of returning nothing, so that a wait around it tries again until the process is
 * there.
 */
function findProcess(isWanted: (candidate: RunningProcess) => boolean): number {
  const found = processes().find(isWanted);
  if (!found) throw new Error('The process does not run');
  return found.pid;
}

interface RunningProcess {
  pid: number;
  parent: number;
  args: string;
}

function processes(): RunningProcess[] {
  const lines = execFileSync('ps', ['-eo', 'pid=,ppid=,args='], { encoding: 'utf8' }).trim().split('\n');
  return lines.map((line) => {
    // A line "812 640 node dbWorker.js" gives pid 812, parent 640 and the rest joined again by
    // single spaces.
    const [pid, parent, ...args] = line.trim().split(/\s+/);
    return { pid: Number(pid), parent: Number(parent), args: args.join(' ') };
  });
}
