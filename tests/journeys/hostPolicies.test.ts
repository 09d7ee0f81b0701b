// What the window lets its page do, and what it keeps from everybody else: where it may go, what it may
// open and be granted, which servers it may call, and who gets to the bridges.

import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { HostBridges } from '../../host/contract';
import { type PracticeServer, startPracticeServer } from '../../practice-server/startPracticeServer';
import { type DesktopApp, launchDesktopApp } from '../support/window/desktopApp';

let practice: PracticeServer;
let app: DesktopApp;
let refusing: Server;
let refusingUrl: string;
let systemDir: string;

/** What the application has handed to the operating system to open. */
function openedOutside(): string[] {
  const record = join(systemDir, 'opened');
  return existsSync(record) ? readFileSync(record, 'utf8').trim().split('\n') : [];
}

beforeAll(async () => {
  practice = await startPracticeServer({ port: 0 });
  systemDir = mkdtempSync(join(tmpdir(), 'vima-system-'));
  const opener = `#!/bin/sh\necho "$1" >> "${systemDir}/opened"\n`;
  writeFileSync(join(systemDir, 'xdg-open'), opener, { mode: 0o755 });
  const env = { PATH: systemDir + delimiter + process.env.PATH };
  app = await launchDesktopApp({ practiceServer: practice, env });
  // Like the maker's servers: no cross-origin headers, and preflights refused.
  refusing = createServer((request, response) => {
    response.writeHead(request.method === 'OPTIONS' ? 400 : 200).end('answered');
  });
  await new Promise<void>((done) => refusing.listen(0, '127.0.0.1', done));
  refusingUrl = `http://127.0.0.1:${(refusing.address() as AddressInfo).port}/`;
});

afterAll(async () => {
  refusing?.close();
  await app?.close();
  await practice?.stop();
  rmSync(systemDir, { recursive: true, force: true });
});

test('the page stays where it is when a foreign address is followed or opened', async () => {
  const { page } = app;
  const address = page.url();
  // Before the links: they would use up the click that the engine asks for.
  const outside = ['https://example.com/opened', 'mailto:parent@example.com'];
  for (const url of outside) expect(await page.evaluate((given) => window.open(given), url)).toBeNull();
  await expect.poll(openedOutside).toEqual(outside);

  await page.evaluate(async (url) => {
    const foreign = [
      `${url}followed`,
      // The path that a new window starts on, at somebody else's place.
      `${url}?/.host/start/1`,
      'mailto:somebody@example.com',
      'about:blank',
      URL.createObjectURL(new Blob(['<h1>Not the application</h1>'], { type: 'text/html' })),
    ];
    for (const target of foreign) {
      const link = document.createElement('a');
      link.href = target;
      document.body.append(link);
      link.click();
      link.dispatchEvent(new MouseEvent('auxclick', { button: 1, bubbles: true, cancelable: true }));
      await new Promise((done) => setTimeout(done, 200));
    }
  }, refusingUrl);
  expect(await page.evaluate(() => location.href)).toBe(address);
  expect(app.browser.contexts()[0]?.pages()).toHaveLength(1);
});

test('a page that is its own address finds no bridge', async () => {
  const { page } = app;
  const address = page.url();
  const session = await page.context().newCDPSession(page);
  const hasBridge = () => page.evaluate(() => '__electronSecure' in window);
  await session.send('Page.navigate', { url: 'data:text/html,text' });
  await page.waitForURL('data:**');
  expect(await hasBridge()).toBe(false);
  await session.send('Page.navigate', { url: address });
  await page.waitForURL(address);
  expect(await hasBridge()).toBe(true);
});

/** Answers nobody, and writes down who is asked for. */
async function startRecordingProxy() {
  const asked: string[] = [];
  const proxy = createServer((request, response) => {
    asked.push(request.url ?? '');
    response.writeHead(502).end();
  });
  proxy.on('connect', (request, socket) => {
    asked.push(request.url ?? '');
    socket.end();
  });
  await new Promise<void>((done) => proxy.listen(0, '127.0.0.1', done));
  const address = `http://127.0.0.1:${(proxy.address() as AddressInfo).port}`;
  return { asked, env: { http_proxy: address, https_proxy: address }, close: () => proxy.close() };
}

test('the browser engine calls nobody by itself, and the location service for the place of a visit', async () => {
  const { asked, env, close } = await startRecordingProxy();
  const host = await launchDesktopApp({ env });
  // Its calls come before the first page has drawn itself.
  await host.page.getByText('Sign In', { exact: true }).waitFor();
  expect(asked).toEqual([]);
  // A page that may look for its place, as far as it knows, is no proof that the engine does.
  await host.page.evaluate(() => navigator.geolocation.getCurrentPosition(() => {}));
  await expect.poll(() => asked).toContain('www.googleapis.com:443');
  await host.close();
  close();
});

test("the engine's own windows stay away", async () => {
  const { page } = app;
  await page.evaluate(() => {
    const refused: string[] = [];
    addEventListener('keydown', (event) => event.defaultPrevented && refused.push(event.key));
    Object.assign(globalThis, { refused });
  });
  for (const keys of ['Control+n', 'Control+c', 'Control+h', 'Control+Shift+Delete', 'F7', 'a', 'Escape']) {
    await page.keyboard.press(keys);
  }
  expect(await page.evaluate('refused')).toEqual(['n', 'h', 'Delete', 'F7']);

  // One that opens all the same, as from a page that hangs.
  const session = await app.browser.newBrowserCDPSession();
  const { targetId } = await session.send('Target.createTarget', { url: 'https://example.com/' });
  const isOpen = async () => {
    const { targetInfos } = await session.send('Target.getTargets');
    return targetInfos.some((target) => target.targetId === targetId);
  };
  await expect.poll(isOpen).toBe(false);
});

test('the sign-in popup reaches its opener but neither the bridges nor the location', async () => {
  const { page } = app;
  const opening = page.waitForEvent('popup');
  await page.evaluate(() => {
    const popup = window.open('about:blank', 'sign-in', 'width=400,height=600');
    if (popup) popup.location.href = 'https://localhost:8443/authorize?code=secret';
  });
  const popup = await opening;
  await popup.waitForURL('**/authorize*');
  const seen = () =>
    Promise.all([
      navigator.permissions.query({ name: 'geolocation' }).then(({ state }) => state),
      window.opener !== null,
      '__electronSecure' in window,
      // Identity providers refuse whoever seems to be a program.
      navigator.webdriver,
    ]);
  expect(await popup.evaluate(seen)).toEqual(['denied', true, false, false]);
  expect(await page.evaluate(seen)).toEqual(['granted', false, true, false]);

  // A popup of the provider's own stays; its terms would come with an address bar, which leads anywhere.
  const second = popup.waitForEvent('popup');
  await popup.evaluate((url) => void window.open(url, 'second', 'width=300,height=300'), refusingUrl);
  await (await second).waitForURL(refusingUrl);
  await popup.evaluate((url) => {
    const link = document.createElement('a');
    Object.assign(link, { href: `${url}terms`, target: '_blank' });
    document.body.append(link);
    link.click();
  }, refusingUrl);
  await expect.poll(openedOutside).toContain(`${refusingUrl}terms`);
  await expect.poll(() => page.context().pages()).toHaveLength(3);
  await popup.close();
  await expect.poll(() => page.context().pages()).toHaveLength(1);
  await app.waitFor('line of the closed popup', () => app.output().includes('popup closed'));
  expect(app.output()).toContain('popup navigated https://localhost:8443/authorize http=');
  expect(app.output()).not.toContain('secret');
});

test('the page may call a server that sends no cross-origin headers and refuses preflights', async () => {
  const { page } = app;
  // The page's own policy allows https alone, and a server of this machine has no certificate to show.
  const session = await page.context().newCDPSession(page);
  await session.send('Page.setBypassCSP', { enabled: true });
  await page.reload();
  const answer = await page.evaluate(async (url) => {
    const response = await fetch(url, { method: 'PUT', headers: { Authorization: 'Bearer token' } });
    return response.text();
  }, refusingUrl);
  expect(answer).toBe('answered');
  await session.send('Page.setBypassCSP', { enabled: false });
  await page.reload();
});

test('a report is rendered by a window that loads nothing but the report', async () => {
  const requests: string[] = [];
  refusing.on('request', ({ url }) => requests.push(url ?? ''));
  const start = await app.page.evaluate(async (url) => {
    const { __reportPdf } = globalThis as unknown as HostBridges;
    const html = `<h1>Report</h1><img src="${url}image.png"><iframe src="${url}frame"></iframe>`;
    return String.fromCharCode(...(await __reportPdf.fromHtml(html)).slice(0, 5));
  }, refusingUrl);
  expect(start).toBe('%PDF-');
  expect(requests).toEqual([]);
});
