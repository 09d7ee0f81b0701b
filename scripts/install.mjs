// Makes a fresh checkout ready: the locked packages when they are missing or changed, and what npm can't
// bring. Uses Node's own modules only, because it runs before any package is there.

import { spawnSync } from 'node:child_process';
import { existsSync, readFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { BROWSER_MISSING, findBrowser } from '../host/framework/engine/findBrowser.mjs';

const root = resolve(import.meta.dirname, '..');

const VIRTUAL_DISPLAY_MISSING =
  'No display, and no Xvfb to stand in for one: install it (Debian and Ubuntu: "apt-get install xvfb").';

export function installPackages() {
  if (packagesAreInstalled()) return;
  const command = existsSync(join(root, 'node_modules')) ? ['install', '--no-save'] : ['ci'];
  console.log('Installing packages …');
  const npm = process.platform === 'win32' ? 'npm.cmd' : 'npm';
  const args = [...command, '--legacy-peer-deps', '--no-audit', '--no-fund'];
  const { status } = spawnSync(npm, args, {
    cwd: root,
    stdio: 'inherit',
    shell: process.platform === 'win32',
  });
  if (status !== 0) process.exit(status ?? 1);
}

/** A browser engine, and a virtual display where there is no real one. Says what to install, or in CI installs it. */
export function installSystemTools() {
  const missing = findMissingTools();
  if (missing.length === 0) return;
  if (process.env.CI === 'true' && process.platform === 'linux') {
    const packages = missing.map(({ aptPackage }) => aptPackage);
    console.log(`Installing ${packages.join(' and ')} …`);
    apt(['update']);
    apt(['install', '--yes', '--no-install-recommends', ...packages]);
    if (findMissingTools().length === 0) return;
  }
  for (const { message } of missing) console.error(message);
  process.exit(1);
}

export function hasDisplay() {
  return process.platform !== 'linux' || Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY);
}

function findMissingTools() {
  const missing = [];
  if (!findBrowser()) missing.push({ aptPackage: 'chromium', message: BROWSER_MISSING });
  if (!hasDisplay() && spawnSync('Xvfb', ['-help'], { stdio: 'ignore' }).error) {
    missing.push({ aptPackage: 'xvfb', message: VIRTUAL_DISPLAY_MISSING });
  }
  return missing;
}

function apt(args) {
  const command = process.getuid?.() === 0 ? ['apt-get', ...args] : ['sudo', '-n', 'apt-get', ...args];
  const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' };
  spawnSync(command[0], command.slice(1), { stdio: ['ignore', 'ignore', 'inherit'], env });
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
