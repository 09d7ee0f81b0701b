// Makes a fresh checkout ready: the system's programs that npm can't bring, the locked packages when they are missing or
// changed, and the database's driver when Node.js is another one since. Uses Node's own modules only, because it runs before
// any package is there.

import { spawnSync } from 'node:child_process';
import { existsSync, readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { dirname, join, resolve } from 'node:path';
import { createInterface } from 'node:readline/promises';
import { BROWSER_MISSING, findBrowser } from '../host/framework/engine/findBrowser.mjs';

const root = resolve(import.meta.dirname, '..');
const DRIVER = 'better-sqlite3-multiple-ciphers';

/** What each program is for, in the words that tell of its absence; the Debian package that brings it. */
const TOOLS = [
  { name: 'chromium', isMissing: () => !findBrowser(), message: BROWSER_MISSING },
  {
    name: 'xvfb',
    isMissing: () => !hasDisplay() && !runs('Xvfb', '-help'),
    message:
      'No display, and no Xvfb to stand in for one: install it (Debian and Ubuntu: "apt-get install xvfb").',
  },
  ...[
    ['python3', 'python3', '--version'],
    ['make', 'make', '--version'],
    ['g++', 'c++', '--version'],
  ].map(([name, command, argument]) => ({
    name,
    isMissing: () =>
      process.platform !== 'win32' &&
      !(packagesAreInstalled() && isDriverCompiled()) &&
      !runs(command, argument),
    message: `The encrypted database is compiled on this machine, which takes ${name} (Debian and Ubuntu: "apt-get install ${name}").`,
  })),
  ...[
    ['libsecret-tools', 'secret-tool', "keeps the keys of real people's data in the keyring"],
    ['libglib2.0-bin', 'gdbus', 'tells the application when the machine locks'],
  ].map(([name, command, purpose]) => ({
    name,
    isMissing: () =>
      process.platform === 'linux' && Boolean(process.env.VIMA_SETTINGS) && !runs(command, 'help'),
    message: `${command} is missing, which ${purpose} (Debian and Ubuntu: "apt-get install ${name}").`,
  })),
];

/** Everything that the application needs. Ends the process, with a word on what to install, when something can't be had. */
export async function install() {
  await installTools();
  installPackages();
  compileDriver();
}

export function hasDisplay() {
  return process.platform !== 'linux' || Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY);
}

async function installTools() {
  let missing = TOOLS.filter((tool) => tool.isMissing());
  if (missing.length === 0) return;
  const aptGet = findAptGet();
  const names = missing.map(({ name }) => name);
  if (aptGet && (await mayInstall(names))) {
    console.log(`Installing ${names.join(', ')} …`);
    runAptGet(aptGet, ['update']);
    runAptGet(aptGet, ['install', '--yes', '--no-install-recommends', ...names]);
    missing = TOOLS.filter((tool) => tool.isMissing());
  }
  for (const { message } of missing) console.error(message);
  if (missing.length > 0) process.exit(1);
}

/** Null where it would ask for a password. */
function findAptGet() {
  if (!runs('apt-get', '--version')) return null;
  if (process.getuid?.() === 0) return ['apt-get'];
  return spawnSync('sudo', ['-n', 'true'], { stdio: 'ignore' }).status === 0
    ? ['sudo', '-n', 'apt-get']
    : null;
}

async function mayInstall(names) {
  if (!process.stdin.isTTY || !process.stdout.isTTY) return true;
  const terminal = createInterface({ input: process.stdin, output: process.stdout });
  const answer = await terminal.question(`Missing: ${names.join(', ')}. Install with apt-get? [Y/n] `);
  terminal.close();
  return !/^\s*n/i.test(answer);
}

function runAptGet([command, ...first], args) {
  const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' };
  spawnSync(command, [...first, ...args], { stdio: ['ignore', 'ignore', 'inherit'], env });
}

function runs(command, argument) {
  return !spawnSync(command, [argument], { stdio: 'ignore' }).error;
}

function installPackages() {
  if (packagesAreInstalled()) return;
  const command = existsSync(join(root, 'node_modules')) ? ['install', '--no-save'] : ['ci'];
  console.log('Installing packages, which takes a few minutes …');
  runNpm([...command, '--no-audit', '--no-fund'], 'The packages could not be installed');
}

function compileDriver() {
  if (isDriverCompiled()) return;
  console.log('Compiling the encrypted database for this Node.js, which takes a few minutes …');
  runNpm(['rebuild', DRIVER], 'The encrypted database could not be compiled');
}

/** Each major version of Node.js loads only what was compiled for it. */
function isDriverCompiled() {
  try {
    createRequire(import.meta.url)(`${DRIVER}/build/Release/better_sqlite3.node`);
    return true;
  } catch {
    return false;
  }
}

function runNpm(args, failure) {
  const isWindows = process.platform === 'win32';
  const npm = (words, options) =>
    spawnSync(isWindows ? 'npm.cmd' : 'npm', words, { cwd: root, shell: isWindows, ...options });
  const version = Number.parseInt(npm(['--version'], { encoding: 'utf8' }).stdout, 10);
  const { status } = npm(args, { stdio: 'inherit', env: { ...process.env, ...headersOfNode(version) } });
  if (status === 0) return;
  console.error(`${failure}; npm says above why.`);
  process.exit(status ?? 1);
}

/**
 * Where Node came with its headers, nothing has to be fetched to compile. npm 12 complains about the old name of the setting,
 * and earlier ones may not know the new one.
 */
function headersOfNode(npmVersion) {
  const prefix = dirname(dirname(process.execPath));
  if (!existsSync(join(prefix, 'include', 'node', 'node.h'))) return {};
  return { [npmVersion >= 12 ? 'npm_package_config_node_gyp_nodedir' : 'npm_config_nodedir']: prefix };
}

/** Compares the lock file with npm's own record of what it has installed. */
function packagesAreInstalled() {
  const record = join(root, 'node_modules', '.package-lock.json');
  if (!existsSync(record)) return false;
  const installed = JSON.parse(readFileSync(record, 'utf8')).packages;
  const locked = JSON.parse(readFileSync(join(root, 'package-lock.json'), 'utf8')).packages;
  return Object.entries(locked)
    .filter(([path]) => path !== '')
    .every(([path, { version, optional }]) => {
      const present = installed[path];
      return present ? present.version === version : optional === true;
    });
}
