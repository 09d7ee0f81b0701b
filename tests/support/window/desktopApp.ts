// Starts the real application window for a journey, with a user-data directory of its own, and gives the
// journey its page. Where there is no display, the window runs on a virtual one.

import { type ChildProcess, spawn } from 'node:child_process';
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join, resolve } from 'node:path';
import { type Browser, chromium, type Page } from 'playwright-core';
import type { PracticeServer } from '../../../practice-server/startPracticeServer';
import { openUnpackedDevTools } from './unpackedDevTools';

const ROOT = resolve(import.meta.dirname, '../../..');
const START_TIMEOUT_MS = 60_000;
const POLL_MS = 25;
/** For one step of a journey, on a machine that has much else to do. */
const WAIT_MS = 60_000;

export interface DesktopAppOptions {
  /** Where the window's servers are; without one, nothing answers. */
  practiceServer?: Pick<PracticeServer, 'url'>;
  /** Taken over from an earlier run; removed by whoever made it. */
  userDataDir?: string;
  env?: Record<string, string>;
  /** Folder of another build than the one that `VIMA_DIST` names, or dist/. */
  build?: string;
  /** Program that starts it instead, as one does that was installed. */
  starter?: string;
}

/** The application's process on a display, before anybody has looked at its window. */
export interface RunningHost {
  process: ChildProcess;
  userDataDir: string;
  /** Port on which the window can be driven. */
  debugPort: string;
  /** Everything that the host has written so far. */
  output(): string;
  /** Waits until the reader gives something; fails when the application ends first. */
  waitFor<Value>(what: string, read: () => Value | null | undefined | false): Promise<Value>;
  /** Another launch on the same data and display; gives its exit code. */
  launchAgain(): Promise<number | null>;
  /** Ends the application in order and gives its exit code. */
  close(): Promise<number | null>;
}

export interface DesktopApp extends RunningHost {
  page: Page;
  /** Every page of the application, sign-in popups included, and its storage. */
  browser: Browser;
  /** Saved as screenshots/<name>.png. */
  screenshot(name: string): Promise<string>;
}

export async function launchDesktopApp(options: DesktopAppOptions = {}): Promise<DesktopApp> {
  const host = await startHost(options);
  try {
    return { ...host, ...(await connect(host)) };
  } catch (error) {
    await host.close();
    throw error;
  }
}

async function connect(host: RunningHost): Promise<Omit<DesktopApp, keyof RunningHost>> {
  const devTools = await openUnpackedDevTools(host.debugPort);
  const browser = await chromium.connectOverCDP(`http://127.0.0.1:${devTools}`);
  const page = await host.waitFor('window', () => browser.contexts()[0]?.pages()[0]);
  // Without a listener the test driver would answer the closing window's question itself.
  page.on('dialog', () => {});
  page.context().setDefaultTimeout(WAIT_MS);
  await slowDown(page, Number(process.env.VIMA_SLOWDOWN ?? 1));
  await page.waitForURL((url) => !url.pathname.startsWith('/.host/'));
  await page.waitForLoadState();
  return {
    page,
    browser,
    async screenshot(name) {
      const path = join(ROOT, 'screenshots', `${name}.png`);
      mkdirSync(dirname(path), { recursive: true });
      await page.screenshot({ path });
      return path;
    },
  };
}

/** How many times slower the page computes, as on an old computer or a busy one. */
async function slowDown(page: Page, rate: number): Promise<void> {
  if (rate <= 1) return;
  const tools = await page.context().newCDPSession(page);
  await tools.send('Emulation.setCPUThrottlingRate', { rate });
}

/** The host as the command line starts it. */
export async function startHost(options: DesktopAppOptions = {}): Promise<RunningHost> {
  const userDataDir = options.userDataDir ?? mkdtempSync(join(tmpdir(), 'vima-'));
  const display = await openDisplay();
  const portFile = join(userDataDir, 'DevToolsActivePort');
  rmSync(portFile, { force: true });
  const main = resolve(ROOT, options.build ?? process.env.VIMA_DIST ?? 'dist', 'host', 'main.js');
  const [program, ...first] = options.starter ? [options.starter] : [process.execPath, main];
  const spawnHost = () =>
    spawn(program, [...first, `--user-data-dir=${userDataDir}`], {
      cwd: ROOT,
      env: {
        ...process.env,
        ...display.env,
        VIMA_PREVIEW: '1',
        VIMA_DEBUG_PORT: '0',
        // Each journey would leave a key in the keyring of whoever runs them.
        DBUS_SESSION_BUS_ADDRESS: 'disabled:',
        ...(options.practiceServer && { VIMA_PRACTICE_PORT: new URL(options.practiceServer.url).port }),
        ...options.env,
      },
      stdio: ['ignore', 'pipe', 'pipe'],
    });

  const child = spawnHost();
  const ended = exitOf(child);
  let text = '';
  for (const stream of [child.stdout, child.stderr]) {
    stream.setEncoding('utf8').on('data', (chunk: string) => {
      text += chunk;
    });
  }

  const waitFor: RunningHost['waitFor'] = async (what, read) => {
    for (const start = Date.now(); Date.now() - start < START_TIMEOUT_MS; ) {
      const value = read();
      if (value) return value;
      if (child.exitCode !== null) break;
      await new Promise((settle) => setTimeout(settle, POLL_MS));
    }
    throw new Error(`The application gave no ${what}. It wrote:\n${text}`);
  };

  return {
    process: child,
    userDataDir,
    debugPort: await waitFor(
      'debugging port',
      () => existsSync(portFile) && readFileSync(portFile, 'utf8').split('\n')[0],
    ),
    output: () => text,
    waitFor,
    launchAgain: () => exitOf(spawnHost()),
    async close() {
      if (child.exitCode === null) child.kill('SIGTERM');
      const code = await ended;
      display.close();
      if (!options.userDataDir) rmSync(userDataDir, { recursive: true, force: true, maxRetries: 5 });
      return code;
    },
  };
}

function exitOf(child: ChildProcess): Promise<number | null> {
  return new Promise((settle) => child.once('exit', settle));
}

export async function openDisplay(): Promise<{ env: Record<string, string>; close(): void }> {
  if (process.platform !== 'linux' || process.env.DISPLAY) return { env: {}, close: () => {} };
  // The server picks a free display and writes its number.
  const server = spawn(
    'Xvfb',
    ['-displayfd', '3', '-screen', '0', '1600x1000x24', '-nolisten', 'tcp', '-terminate', '5'],
    {
      stdio: ['ignore', 'ignore', 'ignore', 'pipe'],
    },
  );
  const number = await new Promise<string>((settle, reject) => {
    server.once('error', reject);
    server.stdio[3]?.once('data', (data: Buffer) => settle(data.toString().trim()));
  });
  return { env: { DISPLAY: `:${number}` }, close: () => void server.kill() };
}
