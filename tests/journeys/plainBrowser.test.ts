// The interface without the desktop around it: any server of files, any browser.
import { readFile } from 'node:fs/promises';
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { extname, join, resolve } from 'node:path';
import { type Browser, chromium } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { findBrowser } from '../../host/framework/engine/findBrowser.mjs';
import { expectAccessible } from '../support/practiceUser';

/**
 * Serves the built web folder from a bare HTTP server and opens it in a browser without the
 * desktop host. The server listens before the browser starts, and the test then expects the
 * sign-in button, the sentence on what isn't possible there, and no error thrown in the page.
 * `VIMA_DIST` names another build, relative to the folder two levels up or absolute.
 */
const FILES = resolve(import.meta.dirname, '../..', process.env.VIMA_DIST ?? 'dist', 'web');
/**
 * Browsers refuse module scripts without a JavaScript type and streamed WebAssembly without its
 * own.
 */
const TYPES: Record<string, string> = {
  '.html': 'text/html',
  '.js': 'text/javascript',
  '.css': 'text/css',
  '.wasm': 'application/wasm',
};

let files: Server;
let browser: Browser;

beforeAll(async () => {
  files = createServer(async ({ url = '/' }, response) => {
    const { pathname } = new URL(url, 'http://localhost');
    const name = pathname === '/' ? 'index.html' : pathname;
    // A file that can't be read becomes null and so a 404; an empty one is still a buffer and
    // gives 200.
    const content = await readFile(join(FILES, name)).catch(() => null);
    const type = TYPES[extname(name)] ?? 'application/octet-stream';
    response.writeHead(content ? 200 : 404, { 'content-type': type }).end(content);
  });
  // Port 0 lets the system choose, so the address is known once listening has begun.
  await new Promise<void>((done) => files.listen(0, '127.0.0.1', done));
  browser = await chromium.launch({ executablePath: findBrowser() ?? undefined, args: ['--no-sandbox'] });
});
afterAll(async () => {
  await browser?.close();
  files?.close();
});

test('starts, and says in words what it cannot do there', async () => {
  const page = await browser.newPage();
  const failures: Error[] = [];
  // Attached before the page loads, or errors during its start would be missed.
  page.on('pageerror', (error) => failures.push(error));
  await page.goto(`http://localhost:${(files.address() as AddressInfo).port}/`);
  await page.getByTestId('login-auth0-button').waitFor();
  await page
    .getByText(
      'A browser can’t keep your learners’ data safely. To work with it, sign in with the Vima desktop app.',
    )
    .waitFor();
  await expectAccessible(page);
  await page.screenshot({ path: 'screenshots/first-light/11-browser.png' });
  expect(failures).toEqual([]);
});
