// Finds the browser engine of the machine: the one that the setting names, else a known name on PATH,
// else the usual places of the operating system. Plain JavaScript, so that scripts can ask before any
// package is installed.

import fs from 'node:fs';
import path from 'node:path';

const BROWSER_VARIABLE = 'VIMA_BROWSER';

export const BROWSER_MISSING =
  'No Chromium found: install it (Debian and Ubuntu: "apt-get install chromium"), ' +
  `or name its program in the environment variable ${BROWSER_VARIABLE}.`;

const COMMANDS = [
  'chromium',
  'chromium-browser',
  'google-chrome-stable',
  'google-chrome',
  'chrome',
  'msedge',
];

const MAX_SCRIPT_BYTES = 64 * 1024;

export function findBrowser(env = process.env) {
  const named = env[BROWSER_VARIABLE];
  if (named) return fs.existsSync(named) ? named : null;
  const extension = process.platform === 'win32' ? '.exe' : '';
  const onPath = (env.PATH ?? '')
    .split(path.delimiter)
    .flatMap((dir) => COMMANDS.map((command) => path.join(dir, command + extension)));
  const found = [...onPath, ...usualPlaces(env)].filter((file) => fs.existsSync(file));
  return found.find((file) => !isConfined(file)) ?? found[0] ?? null;
}

/** Ubuntu's Chromium is a snap, often behind a script of the usual name: it may not write where applications keep their data. */
function isConfined(file) {
  if (path.basename(fs.realpathSync(file)) === 'snap') return true;
  return fs.statSync(file).size < MAX_SCRIPT_BYTES && fs.readFileSync(file, 'utf8').includes('/snap/bin/');
}

function usualPlaces(env) {
  if (process.platform === 'darwin') {
    return [
      '/Applications/Chromium.app/Contents/MacOS/Chromium',
      '/Applications/Google Chrome.app/Contents/MacOS/Google Chrome',
    ];
  }
  if (process.platform !== 'win32') return [];
  return ['ProgramFiles', 'ProgramFiles(x86)', 'LocalAppData']
    .filter((variable) => env[variable])
    .map((variable) => path.join(env[variable], 'Google', 'Chrome', 'Application', 'chrome.exe'));
}
