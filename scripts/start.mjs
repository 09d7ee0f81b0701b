// `npm start`: installs what is missing, builds what has changed and opens the application's window. Unless
// VIMA_SETTINGS names a real environment, it works with the practice server and synthetic learners, and
// keeps their data apart from any real account's.
// --dev  shows each change of the interface at once, by a development server; never with a real environment

import './requireNode.mjs';
import { spawn } from 'node:child_process';
import { existsSync, readFileSync } from 'node:fs';
import { get } from 'node:https';
import { createServer } from 'node:net';
import { join, resolve } from 'node:path';
import { buildWhatHasChanged } from './buildWhatHasChanged.mjs';
import { hasDisplay, install } from './install.mjs';
import { inTurn } from './inTurn.mjs';
import { readSettings } from './readSettings.mjs';

const root = resolve(import.meta.dirname, '..');
process.chdir(root);

const PRACTICE_PORT = Number(process.env.VIMA_PRACTICE_PORT) || 8443;
const DEV_PORT = Number(process.env.WEB_DEV_PORT) || 8080;
const SERVER_START_TIMEOUT_MS = 60_000;
const PRACTICE_CERTIFICATE = join('.cache', 'practice', 'cert.pem');
const PICTURE = join('screenshots', 'start.png');

const isDev = process.argv[2] === '--dev';
if (isDev) delete process.env.VIMA_SETTINGS;
const usesPractice = !process.env.VIMA_SETTINGS;
if (!usesPractice) readSettings(process.env.VIMA_SETTINGS);
const env = { ...process.env, VIMA_PREVIEW: isDev ? '0' : '1' };
const helpers = [];
process.on('exit', () => {
  for (const helper of helpers) helper.kill();
});
let host = null;
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) {
  process.on(signal, () => {
    if (!host) process.exit(1);
    // The host saves first and then ends; this process only waits for it. An interrupt reaches it by itself.
    if (signal !== 'SIGINT') host.kill(signal);
  });
}

await inTurn(async () => {
  await install();
  buildWhatHasChanged();
  if (usesPractice) env.VIMA_PRACTICE_PORT = await startPracticeServer();
  if (isDev) env.VIMA_DEV_URL = await startDevServer();
});
if (!hasDisplay()) {
  env.DISPLAY = await startVirtualDisplay();
  env.VIMA_PICTURE = PICTURE;
  // Of real people's data no picture is taken.
  const picture = usesPractice ? `, and its picture goes to ${PICTURE}` : '';
  console.log(`This machine has no display: the window runs on a virtual one${picture}.`);
}

const args = usesPractice ? ['--user-data-dir=.cache/practice/user-data'] : [];
host = spawn(process.execPath, ['dist/host/main.js', ...args, ...process.argv.slice(isDev ? 3 : 2)], {
  stdio: 'inherit',
  env,
});
host.on('exit', (code) => process.exit(code ?? 1));

/** Gives the port of the server: of one that runs already, as `npm run practice` starts it, or of one of its own. */
async function startPracticeServer() {
  if (await practiceServerAnswers(PRACTICE_PORT)) return PRACTICE_PORT;
  const port = await freePort(PRACTICE_PORT);
  const args = ['scripts/practice.mjs', '--port', port, '--flags', 'all', '--keep'];
  await startServer('practice', args, () => practiceServerAnswers(port));
  return port;
}

/** Gives the address of the interface. */
async function startDevServer() {
  const port = await freePort(DEV_PORT);
  const url = `http://127.0.0.1:${port}`;
  const args = ['node_modules/vite/bin/vite.js', '--host', '127.0.0.1', '--port', port, '--strictPort'];
  await startServer('development', args, () => fetch(url).then(Boolean, () => false));
  return url;
}

async function startServer(name, args, answers) {
  const server = spawn(process.execPath, args, {
    stdio: ['ignore', 'inherit', 'inherit'],
    // Outlives an interrupt from the terminal, so that the window can still finish with it.
    detached: true,
  });
  helpers.push(server);
  for (const start = Date.now(); !(await answers()); ) {
    if (server.exitCode !== null || Date.now() - start > SERVER_START_TIMEOUT_MS) {
      console.error(`The ${name} server did not start.`);
      process.exit(1);
    }
    await new Promise((done) => setTimeout(done, 100));
  }
}

/** The usual port, or any other one when another program has it. */
async function freePort(usualPort) {
  const server = createServer();
  const listen = (port) =>
    new Promise((done, fail) => server.once('error', fail).listen(port, '127.0.0.1', done));
  await listen(usualPort).catch(() => listen(0));
  const { port } = server.address();
  await new Promise((done) => server.close(done));
  return port;
}

/** The window trusts the certificate of this folder alone. */
function practiceServerAnswers(port) {
  if (!existsSync(PRACTICE_CERTIFICATE)) return false;
  const options = { ca: readFileSync(PRACTICE_CERTIFICATE), timeout: 2000 };
  return new Promise((done) => {
    const request = get(`https://localhost:${port}/practice/health`, options, (response) => {
      response.resume();
      done(response.statusCode === 200);
    });
    request.on('timeout', () => request.destroy());
    request.on('error', () => done(false));
  });
}

async function startVirtualDisplay() {
  // The server picks a free display and writes its number.
  const server = spawn(
    'Xvfb',
    ['-displayfd', '3', '-screen', '0', '1600x1000x24', '-nolisten', 'tcp', '-terminate', '5'],
    {
      stdio: ['ignore', 'ignore', 'ignore', 'pipe'],
      detached: true,
    },
  );
  helpers.push(server);
  const number = await new Promise((done) =>
    server.stdio[3].once('data', (data) => done(data.toString().trim())),
  );
  return `:${number}`;
}
