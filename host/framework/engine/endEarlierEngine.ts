// After a crash of the host the browser engine lives on for a moment, and a new one on the same profile would hand its
// window over to it and end. Only one process of the application runs here, so whatever holds the profile is left over.

import { execFileSync } from 'node:child_process';
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';

/** The engine's own lock: a link to the name of the machine and the number of its process. */
const LOCK = 'SingletonLock';
const POLL_MS = 50;
/** By then it has written what it had to write. */
const PATIENCE_MS = 3000;

export async function endEarlierEngine(profileDir: string): Promise<void> {
  const lock = path.join(profileDir, LOCK);
  if (!fs.lstatSync(lock, { throwIfNoEntry: false })?.isSymbolicLink()) return;
  const [, machine, number] = /^(.*)-(\d+)$/.exec(fs.readlinkSync(lock)) ?? [];
  // Under another name the engine would take the lock for another machine's and never start again.
  if (machine !== os.hostname()) {
    fs.rmSync(lock);
    return;
  }
  const pid = Number(number);
  for (const start = Date.now(); runsOn(pid, profileDir); await sleep(POLL_MS)) {
    if (Date.now() - start > PATIENCE_MS) kill(pid);
  }
}

function kill(pid: number): void {
  try {
    process.kill(pid, 'SIGKILL');
  } catch {
    // It has ended by itself.
  }
}

/** The number may belong to any other program by now. */
function runsOn(pid: number, profileDir: string): boolean {
  try {
    const command =
      process.platform === 'linux'
        ? fs.readFileSync(`/proc/${pid}/cmdline`, 'utf8').replaceAll('\0', ' ')
        : execFileSync('ps', ['-o', 'args=', '-p', String(pid)], { encoding: 'utf8' });
    return command.includes(`--user-data-dir=${profileDir} `);
  } catch {
    return false;
  }
}
