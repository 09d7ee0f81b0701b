// Starts the real application window for a journey, with a user-data directory of its own, and gives the
// journey its page. Where there is no display, the window runs on a virtual one.

import { type ChildProcess, spawn } from 'node:child_process';
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join, resolve } from 'node:path';
import { type Browser, chromium, type Page } from 'playwright-core';
import type { PracticeServer } from '../../practice-server/startPracticeServer';

const ROOT = resolve(import.meta.dirname, '../..');
const START_TIMEOUT_MS = 60_000;
const POLL_MS = 25;

export interface DesktopAppOptions {
  /** Where the window's servers are; without one, nothing answers. */
  practiceServer?: Pick<PracticeServer, 'url'>;
  /** Taken over from an earlier run; removed by whoever made it. */
  userDataDir?: string;
  env?: Record<string, string>;
  /** Directory of the build; 'dist' unless `VIMA_DIST` names another. */
  dist?: string;
}

export interface DesktopApp {
  page: Page;
  /** Every page of the application, sign-in popups included, and its storage. */
  browser: Browser;
  userDataDir: string;
  process: ChildProcess;
  /** Everything that the host has written so far. */
  output(): string;
  waitForOutput(text: string | RegExp): Promise<void>;
  /** Saved as screenshots/<name>.png. */
  screenshot(name: string): Promise<string>;
  /** Closes the window as the user does and gives the exit code of the application. */
  close(): Promise<number | null>;
}

export async function launchDesktopApp(options: DesktopAppOptions = {}): Promise<DesktopApp> {
  const userDataDir = options.userDataDir ?? mkdtempSync(join(tmpdir(), 'vima-'));
  const display = await openDisplay();
  const portFile = join(userDataDir, 'DevToolsActivePort');
  rmSync(portFile, { force: true });
  const child = startHost({
    ...options,
    userDataDir,
    env: { VIMA_DEBUG_PORT: '0', ...display.env, ...options.env },
  });
  let text = '';
  for (const stream of [child.stdout, child.stderr]) {
    stream?.setEncoding('utf8').on('data', (chunk: string) => {
      text += chunk;
    });
  }
  const ended = new Promise<number | null>((settle) => child.once('exit', settle));

  const waitFor = async <Value>(
    what: string,
    read: () => Value | null | undefined | false,
  ): Promise<Value> => {
    for (const start = Date.now(); Date.now() - start < START_TIMEOUT_MS; ) {
      const value = read();
      if (value) return value;
      if (child.exitCode !== null) break;
      await new Promise((settle) => setTimeout(settle, POLL_MS));
    }
    throw new Error(`The application gave no ${what}. It wrote:\n${text}`);
  };

  const port = await waitFor(
    'debugging port',
    () => existsSync(portFile) && readFileSync(portFile, 'utf8').split('\n')[0],
  );
  const browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`);
  const page = await waitFor('window', () => browser.contexts()[0]?.pages()[0]);
  // Without a listener the test driver would answer the closing window's question itself.
  page.on('dialog', () => {});
  await page.waitForURL((url) => !url.pathname.startsWith('/.host/'));
  await page.waitForLoadState();

  return {
    page,
    browser,
    userDataDir,
    process: child,
    output: () => text,
    async waitForOutput(wanted) {
      await waitFor(`line "${wanted}"`, () =>
        typeof wanted === 'string' ? text.includes(wanted) : wanted.test(text),
      );
    },
    async screenshot(name) {
      const path = join(ROOT, 'screenshots', `${name}.png`);
      mkdirSync(dirname(path), { recursive: true });
      await page.screenshot({ path });
      return path;
    },
    async close() {
      if (child.exitCode === null) child.kill('SIGTERM');
      const code = await ended;
      display.close();
      if (!options.userDataDir) rmSync(userDataDir, { recursive: true, force: true });
      return code;
    },
  };
}

/** One launch of the application's host process, as the command line starts it. */
export function startHost(options: DesktopAppOptions & { userDataDir: string }): ChildProcess {
  const main = resolve(ROOT, options.dist ?? process.env.VIMA_DIST ?? 'dist', 'host', 'main.js');
  return spawn(process.execPath, [main, `--user-data-dir=${options.userDataDir}`], {
    cwd: ROOT,
    env: {
      ...process.env,
      VIMA_PREVIEW: '1',
      ...(options.practiceServer && { VIMA_PRACTICE_PORT: new URL(options.practiceServer.url).port }),
      ...options.env,
    },
    stdio: ['ignore', 'pipe', 'pipe'],
  });
}

async function openDisplay(): Promise<{ env: Record<string, string>; close(): void }> {
  if (process.platform !== 'linux' || process.env.DISPLAY) return { env: {}, close: () => {} };
  // The server picks a free display and writes its number.
  const server = spawn('Xvfb', ['-displayfd', '3', '-screen', '0', '1600x1000x24', '-nolisten', 'tcp'], {
    stdio: ['ignore', 'ignore', 'ignore', 'pipe'],
  });
  const number = await new Promise<string>((settle, reject) => {
    server.once('error', reject);
    server.stdio[3]?.once('data', (data: Buffer) => settle(data.toString().trim()));
  });
  return { env: { DISPLAY: `:${number}` }, close: () => void server.kill() };
}
