/*
 * Asks a real server on the loopback address over HTTP and checks who gets which answer. The
 * handlers are doubles: serve() answers with the address it was asked for, so a body shows how the
 * host name was translated. The tests share one server and its handlers, so the first one's count
 * of served requests holds only while nothing was served before it.
 */
import http from 'node:http';
import { beforeAll, expect, test, vi } from 'vitest';
import { START_PATH } from '../machine/hostPaths';
import { registerScheme } from './addresses';
import { OriginServer, SECRET_COOKIE } from './OriginServer';

const serve = vi.fn(async (request: Request) => new Response(request.url));
const obstacle = vi.fn((): string | null => null);
const server = new OriginServer({
  serve,
  answer: () => true,
  obstacle,
  readmitOrigin: async (origin) => origin === 'http://bundle.localhost',
  connectPort: () => {},
});
const page = 'http://bundle.localhost/index.html';
const ready = Promise.resolve();
let port: number;

beforeAll(async () => {
  registerScheme('app', { privileged: true });
  port = await server.listen();
});

function ask(path: string, headers: Record<string, string>): Promise<string> {
  return new Promise((resolve, reject) => {
    http
      .get({ port, host: '127.0.0.1', path, headers }, async (response) => {
        // The result is the status, a space and the body. The client follows no redirect, so one
        // without a body gives '307 '.
        let text = `${response.statusCode} `;
        for await (const chunk of response) text += chunk;
        resolve(text);
      })
      .on('error', reject);
  });
}

test('only the holder of the secret is served', async () => {
  const cookie = `other=1; ${SECRET_COOKIE}=${server.secret}`;
  const host = 'bundle.localhost';
  expect(await ask('/index.html', { host, cookie })).toBe('200 app://bundle/index.html');
  // An engine that has lost its cookie asks again with a new one. Whoever else does is where they were.
  expect(await ask('/index.html', { host })).toBe('307 ');
  expect(await ask('/index.html', { host, cookie: `${SECRET_COOKIE}=guess` })).toBe('307 ');
  expect(await ask('/index.html', { host: 'other.localhost' })).toBe('403 ');
  // A foreign name that somebody has pointed at this machine.
  expect(await ask('/index.html', { host: 'evil.example', cookie })).toBe('403 ');
  // A wrong secret in the path gets no answer of its own: without a cookie the request ends like
  // one for a page.
  expect(await ask('/.host/secret/guess/answer', { host })).toBe('307 ');
  expect(serve).toHaveBeenCalledTimes(1);
});

test('a byte block can be taken once', async () => {
  const id = server.offerBlock(Buffer.from('bytes'));
  const path = `${server.secretPath}/bytes/${id}`;
  expect(await ask(path, { host: 'bundle.localhost' })).toBe('200 bytes');
  // The second request finds no block, so the server destroys the response and the client sees a
  // broken connection instead of a status.
  await expect(ask(path, { host: 'bundle.localhost' })).rejects.toThrow();
});

test("a window starts also when somebody else's program has asked for its address before", async () => {
  const path = `${START_PATH}1`;
  server.leadFromStart('1', page, ready, ready);
  expect([await ask(path, {}), await ask(path, {})]).toEqual(['302 ', '302 ']);
});

test('a page is held back until its window is prepared, and no page of another window', async () => {
  let prepare = () => {};
  const steps: string[] = [];
  // The server keeps the wait by host, so this promise holds back bundle.localhost alone.
  server.leadFromStart('1', page, ready, new Promise<void>((resolve) => (prepare = resolve)));
  const cookie = `${SECRET_COOKIE}=${server.secret}`;
  const held = ask('/index.html', { host: 'bundle.localhost', cookie }).then(() => steps.push('page'));
  // Asked for later and answered: without the wait the page would be there, too.
  expect(await ask('/', { host: 'other.localhost', cookie })).toBe('200 app://other/');
  steps.push('prepared');
  prepare();
  await held;
  expect(steps).toEqual(['prepared', 'page']);
});

// The row with null shows that the same window is led on to its page when nothing is in the way.
test.each([
  ['ENOSPC', /^200 .*Your device is full/s],
  ['EROFS', /^200 .*refuses to save.*EROFS/s],
  [null, /^302 $/],
])('a window whose storage takes no data (%s) says so in the place of its page', async (code, answer) => {
  const path = `${START_PATH}1`;
  server.leadFromStart('1', page, ready, ready);
  obstacle.mockReturnValueOnce(code);
  expect(await ask(path, {})).toMatch(answer);
});

test('a window whose engine obeys nothing says so, and goes on when the engine does after all', async () => {
  const path = `${START_PATH}1`;
  let admit = () => {};
  const longAgo = Date.now() - 60_000;
  // leadFromStart() reads this time and adds 20 s of patience, which therefore ran out 40 s ago,
  // and the wait shrinks to 0 ms. The last request still gets its 302, as the admission has
  // settled before that timer can fire.
  vi.spyOn(Date, 'now').mockReturnValueOnce(longAgo);
  server.leadFromStart('1', page, new Promise<void>((resolve) => (admit = resolve)), ready);
  expect(await ask(path, {})).toMatch(/^200 .*RemoteDebuggingAllowed/s);
  admit();
  expect(await ask(path, {})).toBe('302 ');
});
