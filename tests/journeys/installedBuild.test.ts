// What only the package for real people's data does, started as it is installed: far from the source tree. It lets no test
// driver in, so the browser engine is started with a debugging port of its own.

import { execFileSync, spawnSync } from 'node:child_process';
import { existsSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { HostBridges } from '../../host/contract';
import { findBrowser } from '../../host/framework/engine/findBrowser.mjs';
import { type DesktopApp, launchDesktopApp } from '../support/window/desktopApp';

/**
 * Builds the package once into a temporary directory laid out like the root of a disk, starts the
 * program from there, and checks the installed files, the engine's command line and the running
 * window against each other. The setup has a fixed order: package, wrapper around the browser,
 * launch, and only then the arguments that the wrapper wrote down. All tests share this one
 * application, so none may close it or change files that another reads.
 */
const ROOT = resolve(import.meta.dirname, '../..');

let computer: string;
let program: string;
/** With which the engine was started. */
let engineArguments: string;
let app: DesktopApp;

beforeAll(async () => {
  computer = mkdtempSync(join(tmpdir(), 'installed-'));
  program = join(computer, 'opt', 'vima-aba');
  execFileSync(process.execPath, ['scripts/package.mjs', '--unpacked', computer], {
    cwd: ROOT,
    env: { ...process.env, VIMA_SETTINGS: 'practice-server/settings.practice.json' },
  });
  const browser = join(computer, 'browser');
  // Writes the arguments down beside itself before adding its own, so the record shows just what
  // the host passed. Port 0 lets the engine choose a free one.
  const script = `#!/bin/sh\necho "$@" >> "$0.arguments"\nexec "${findBrowser()}" "$@" --remote-debugging-port=0\n`;
  writeFileSync(browser, script, { mode: 0o755 });
  app = await launchDesktopApp({ starter: join(program, 'vima-aba'), env: { VIMA_BROWSER: browser } });
  // The record exists only once the engine has been started, hence after the launch.
  engineArguments = readFileSync(`${browser}.arguments`, 'utf8');
});

afterAll(async () => {
  await app?.close();
  rmSync(computer, { recursive: true, force: true });
});

test.each([
  ['no settings', '', 'VIMA_SETTINGS'],
  ['a misspelled group', '{ "auht0": { "domain": "identity.example" } }', 'auht0'],
  ['a misspelled member', '{ "auth0": { "domian": "identity.example" } }', 'auth0.domian'],
  ['half a file', '{ "auth0": {', 'settings.json'],
])('no package is made from %s, and a line says why', (_from, text, reason) => {
  const settings = join(computer, 'settings.json');
  writeFileSync(settings, text);
  const { status, stderr } = spawnSync(
    process.execPath,
    ['scripts/package.mjs', '--unpacked', join(computer, 'refused')],
    { cwd: ROOT, encoding: 'utf8', env: { ...process.env, VIMA_SETTINGS: text && settings } },
  );
  expect(status).toBe(1);
  // Exactly one line that isn't empty, so a stack trace fails the test.
  expect(stderr).toMatch(/^.+\n$/);
  expect(stderr).toContain(reason);
  // A refusal must come before anything is written, not leave half a package.
  expect(existsSync(join(computer, 'refused'))).toBe(false);
});

// The condition is evaluated while the tests are being collected, which works because the function
// below is hoisted.
test.skipIf(!hasWholeHistory())('each version shows a number of its own', async () => {
  const commits = execFileSync('git', ['rev-list', 'HEAD'], { cwd: ROOT, encoding: 'utf8' })
    .trim()
    .split('\n');
  const version = await app.page.getByTestId('login-build-version').textContent();
  // With 120 commits the text has to end in "(120)".
  expect(version).toMatch(new RegExp(`\\(${commits.length}\\)$`));
});

test('every module is there that the host loads, also what it only needs later', () => {
  const host = join(program, 'host');
  const scripts = readdirSync(host).filter((name) => name.endsWith('.js'));
  // Finds calls with a literal name in double quotes; a name put together at run time would escape
  // it.
  const loads = scripts.flatMap(
    (name) => readFileSync(join(host, name), 'utf8').match(/\b(require|import)\("[^"]+"\)/g) ?? [],
  );
  // Guards the search itself: if the pattern matched nothing, the check below would pass with an
  // empty list.
  expect(loads).toContain('import("nspell")');
  // The array turns into text joined by commas, such as Promise.all([require("a"),import("b")]).
  // The package's own Node runs it in the host's directory, so modules are looked up from there,
  // and one that is missing ends it with an error.
  execFileSync(join(program, 'node'), ['-e', `Promise.all([${loads}])`], { cwd: host });
});

test('the desktop finds the entry of the menu, and so the icon, by what the engine calls its window', () => {
  const entries = readdirSync(join(computer, 'usr', 'share', 'applications'));
  const [, underX11] = /--class=(\S+)/.exec(engineArguments) ?? [];
  const [, host, path] = /--app=http:\/\/([^/]+)(\S+)/.exec(engineArguments) ?? [];
  const underWayland = `chrome-${host}_${path?.replaceAll('/', '_')}-Default`;
  // Only the names found are sorted, so the expected list has to be in order already.
  expect(entries.sort()).toEqual([`${underWayland}.desktop`, `${underX11}.desktop`]);
});

test('no page keeps developer tools open, since they would reach the keys of the locked application', async () => {
  const opening = app.page.waitForEvent('popup');
  await app.page.evaluate(() => void window.open('about:blank', 'sign-in', 'width=400,height=600'));
  await opening;
  const session = await app.browser.newBrowserCDPSession();
  const pages = async () => (await session.send('Target.getTargets')).targetInfos;
  // The list is taken once, before any tools open, so the tools' own windows aren't inspected in
  // turn.
  for (const { targetId: inspected } of await pages()) {
    // Newer than the driver's list of commands.
    const open = 'Target.openDevTools' as 'Target.activateTarget';
    const tools = (await session.send(open, { targetId: inspected })) as unknown as { targetId: string };
    const isOpen = async () => (await pages()).some(({ targetId }) => targetId === tools.targetId);
    await expect.poll(isOpen).toBe(false);
  }
});

test('nothing that a page holds lets it do without the identity provider, or seeds learners', () => {
  const scripts = join(program, 'web', 'static', 'js');
  const names = readdirSync(scripts).filter((name) => name.endsWith('.js'));
  expect(names.filter((name) => /seed/i.test(name))).toEqual([]);
  const takesOrders = (name: string) =>
    readFileSync(join(scripts, name), 'utf8').includes('__launchProperties');
  expect(names.filter(takesOrders)).toEqual([]);
});

test('without a keyring, no secret is stored: the disk alone would open it', async () => {
  const sealed = await app.page.evaluate(() =>
    (globalThis as unknown as HostBridges).__electronSecure.encrypt('token'),
  );
  // The page gets no sealed text at all, and the line below checks that no key was left on the
  // disk either.
  expect(sealed).toBeNull();
  expect(existsSync(join(app.userDataDir, 'sealing-key.json'))).toBe(false);
});

/** Not in an archive of the sources, nor where only the newest commits were fetched. */
function hasWholeHistory(): boolean {
  // Git keeps a file named shallow where older commits were left out; counting there would give
  // too small a number.
  return existsSync(join(ROOT, '.git')) && !existsSync(join(ROOT, '.git', 'shallow'));
}
