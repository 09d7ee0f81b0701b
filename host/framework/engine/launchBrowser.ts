// Starts the machine's browser engine as this application's window: its own profile, no first-run pages,
// nothing that talks to the network by itself, and the debugging protocol over two pipes.

import { type ChildProcess, spawn } from 'node:child_process';
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import type { Readable, Writable } from 'node:stream';
import { BROWSER_MISSING, findBrowser } from './findBrowser.mjs';

export interface LaunchOptions {
  profileDir: string;
  /** Loopback port that stands behind the hosts of the private schemes. */
  originPort: number;
  startArguments: string[];
}

/** Further switches of the host, added before the first window. */
export const engineSwitches = { arguments: [] as string[], resolverRules: [] as string[] };

export interface LaunchedBrowser {
  process: ChildProcess;
  input: Writable;
  output: Readable;
}

const CRASH_DIR = 'Crash Reports';

const NOBODY = 'https://localhost:9/';

const QUIET = [
  '--no-first-run',
  '--no-default-browser-check',
  '--disable-background-networking',
  '--disable-component-update',
  '--disable-sync',
  '--disable-quic',
  // Otherwise a power cut takes all that local storage took in the last minute: drafts of notes, renewed tokens.
  '--enable-aggressive-domstorage-flushing',
  // It would ask for a key of its own, and show nothing while the user's keyring is locked.
  '--password-store=basic',
  // It complains of the records that it may not keep.
  '--noerrdialogs',
  // Only zooming and loading anew keep their keys. Any other worked from the engine's own bubbles and dialogs, past
  // the page: at the lock, whoever came by saved the covered page with its learners as a file, or printed it.
  '--force-app-mode',
  // A page would learn that a program steers the engine, and identity providers refuse to sign in through such a one.
  '--disable-blink-features=AutomationControlled',
  // They would read along what the page shows.
  '--disable-extensions',
  // The name of the window's program for the desktop's bar, which finds the icon by it.
  '--class=vima-aba',
  `--disable-features=${[
    'Translate',
    'MediaRouter',
    'OptimizationHints',
    'GlobalMediaControls',
    'NetworkTimeServiceQuerying',
    // They ask the maker of the engine for what a browser's search box offers.
    'AimServerRequestOnStartupEnabled',
    'PreconnectToSearch',
    // A process kept ready for another page. It would start beside the first page's, whose picture then came later.
    'SpareRendererForSitePerProcess',
    // As the machine shuts down it would end before the page has saved. This process holds the shutdown itself.
    'LinuxLogindShutdownInhibitor',
  ]}`,
  // What still asks its maker's servers at every start asks this machine, where nothing answers.
  `--gaia-url=${NOBODY}`,
  `--component-updater=url-source=${NOBODY}`,
];

export function launchBrowser(options: LaunchOptions): LaunchedBrowser {
  writePreferences(options.profileDir);
  keepNoTraces(options.profileDir);
  const child = spawn(
    browserProgram(),
    [
      '--remote-debugging-pipe',
      ...sharedArguments(options.profileDir),
      ...QUIET,
      // The engine would keep the servers' answers as they came, data of patients and keys among them.
      `--disk-cache-dir=${os.devNull}`,
      `--host-resolver-rules=${[
        `MAP *.localhost:80 127.0.0.1:${options.originPort}`,
        ...engineSwitches.resolverRules,
      ].join(', ')}`,
      ...engineSwitches.arguments,
      ...options.startArguments,
    ],
    // A group of its own: an interrupt from the terminal reaches only this process, which then flushes.
    {
      stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'],
      detached: process.platform !== 'win32',
      env: { ...process.env, BREAKPAD_DUMP_LOCATION: path.join(options.profileDir, CRASH_DIR) },
    },
  );
  const [, , , input, output] = child.stdio as unknown as [null, null, null, Writable, Readable];
  return { process: child, input, output };
}

/** Asks the running engine for one more window; the process started here hands over and ends. */
export function openInRunningBrowser(profileDir: string, startUrl: string): void {
  spawn(browserProgram(), [...sharedArguments(profileDir), `--app=${startUrl}`], {
    stdio: 'ignore',
    detached: true,
  }).unref();
}

function browserProgram(): string {
  const program = findBrowser();
  if (!program) throw new Error(BROWSER_MISSING);
  return program;
}

function sharedArguments(profileDir: string): string[] {
  return [
    `--user-data-dir=${profileDir}`,
    // Otherwise a bar across the window warns of the resolver rules, which the user can do nothing about.
    '--test-type',
    // The engine refuses to run as root with its sandbox, which only happens in containers.
    ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
  ];
}

const FOR_OWN_PAGE = { 'http://bundle.localhost:80,*': { setting: 1 } };

/** Never offer to remember passwords, PINs or addresses; the user chooses where a report of a learner is saved. */
const PREFERENCES: Preferences = {
  credentials_enable_service: false,
  credentials_enable_autosignin: false,
  autofill: { profile_enabled: false, credit_card_enabled: false },
  translate: { enabled: false },
  download: { prompt_for_download: true },
  // Its bubble names the saved report, beside the window or across its corner.
  download_bubble: { partial_view_enabled: false },
  // The menu of a window's title offers it: what lies under the lock would be on the paper.
  printing: { enabled: false },
  // The place of a visit; and two reports in a row, of which the engine would ask whether the second may be saved.
  profile: {
    content_settings: { exceptions: { geolocation: FOR_OWN_PAGE, automatic_downloads: FOR_OWN_PAGE } },
  },
};

interface Preferences {
  [name: string]: Preferences | boolean | number;
}

/** Beside what the engine has written itself. */
function writePreferences(profileDir: string): void {
  const file = path.join(profileDir, 'Default', 'Preferences');
  const stored = readJson(file);
  const text = JSON.stringify(merge(stored, PREFERENCES));
  if (text === JSON.stringify(stored)) return;
  fs.mkdirSync(path.dirname(file), { recursive: true });
  fs.writeFileSync(`${file}.new`, text);
  fs.renameSync(`${file}.new`, file);
}

function merge(stored: Preferences, own: Preferences): Preferences {
  const merged = { ...stored };
  for (const [name, value] of Object.entries(own)) {
    merged[name] = typeof value === 'object' ? merge((stored[name] ?? {}) as Preferences, value) : value;
  }
  return merged;
}

/** Empty when there is none, and when it can't be read: the engine begins anew then, too. */
function readJson(file: string): Preferences {
  try {
    return JSON.parse(fs.readFileSync(file, 'utf8'));
  } catch {
    return {};
  }
}

/**
 * What the engine would write down, in clear: all that is typed into a page, to restore it after a crash; the memory of a
 * page that has crashed; and the name of every saved report, which tells of whom it is.
 */
const TRACES = {
  folders: ['Default/Sessions', 'Default/Sessions_Encrypted', `${CRASH_DIR}/new`],
  files: [
    'Default/History',
    // Sealed by the system elsewhere. With the identity provider's, anybody could go on as the last person.
    ...(process.platform === 'linux' ? ['Default/Cookies'] : []),
  ],
  remains: [
    // Of earlier versions.
    'Default/History-journal',
    'Default/Cookies-journal',
    'Default/shared_proto_db',
    // By these an engine that its organization sets back to an earlier version empties the whole folder, databases included.
    'Last Version',
    'Snapshots',
  ],
};

/** A file in the place of a folder, or a folder in that of a file, keeps the engine from writing there. */
function keepNoTraces(profileDir: string): void {
  const clear = (name: string) => {
    const place = path.join(profileDir, name);
    fs.rmSync(place, { recursive: true, force: true });
    return place;
  };
  for (const name of TRACES.remains) clear(name);
  for (const name of TRACES.files) fs.mkdirSync(clear(name), { recursive: true });
  for (const name of TRACES.folders) {
    const place = clear(name);
    fs.mkdirSync(path.dirname(place), { recursive: true });
    fs.writeFileSync(place, '');
  }
}
