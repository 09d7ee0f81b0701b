// One process per user-data directory. The lock is a lock on a database file, which the operating system
// releases however the process ends. A later launch leaves a note for the process that holds the lock.

import { randomUUID } from 'node:crypto';
import fs from 'node:fs';
import path from 'node:path';
import Database from 'better-sqlite3-multiple-ciphers';

const LOCK_FILE = 'instance-lock.db';
const LAUNCH_DIR = 'instance-launches';
const LOOK_INTERVAL_MS = 500;

export interface LaunchNote {
  argv: string[];
  workingDirectory: string;
}

export class InstanceLock {
  private held: Database.Database | null = null;
  private noteLeft = false;

  constructor(
    private readonly userDataDir: string,
    private readonly onLaunch: (note: LaunchNote) => void,
  ) {}

  /** True when this process holds the lock now. */
  request(): boolean {
    if (this.held) return true;
    createPrivateDir(this.userDataDir);
    const database = new Database(path.join(this.userDataDir, LOCK_FILE), { timeout: 0 });
    try {
      database.exec('BEGIN EXCLUSIVE');
    } catch (error) {
      database.close();
      if ((error as { code?: string }).code !== 'SQLITE_BUSY') throw error;
      this.leaveNote();
      return false;
    }
    this.held = database;
    try {
      this.watchLaunches();
    } catch (error) {
      // A folder that takes no data is told of in the window.
      console.error('[instance-lock]', (error as Error).message);
    }
    return true;
  }

  /** One note per launch, however often it asks for the lock. */
  private leaveNote(): void {
    if (this.noteLeft) return;
    this.noteLeft = true;
    const note: LaunchNote = { argv: process.argv, workingDirectory: process.cwd() };
    const file = path.join(this.userDataDir, LAUNCH_DIR, randomUUID());
    fs.mkdirSync(path.dirname(file), { recursive: true });
    // Renamed into place, so that the reader never sees half a note.
    fs.writeFileSync(`${file}.tmp`, JSON.stringify(note));
    fs.renameSync(`${file}.tmp`, `${file}.json`);
  }

  private watchLaunches(): void {
    const dir = path.join(this.userDataDir, LAUNCH_DIR);
    fs.rmSync(dir, { recursive: true, force: true });
    fs.mkdirSync(dir, { recursive: true });
    const takeNotes = () => {
      const names = fs.existsSync(dir) ? fs.readdirSync(dir) : [];
      for (const name of names.filter((entry) => entry.endsWith('.json'))) {
        const note = takeNote(path.join(dir, name));
        if (note) this.onLaunch(note);
      }
    };
    try {
      fs.watch(dir, { persistent: false }, takeNotes);
    } catch {
      // The system allows a user only so many watched folders.
      fs.watchFile(dir, { persistent: false, interval: LOOK_INTERVAL_MS }, takeNotes);
    }
  }
}

/** The databases in it carry people's names, and whoever copies one can wait for its key. */
function createPrivateDir(dir: string): void {
  fs.mkdirSync(dir, { recursive: true, mode: 0o700 });
  try {
    fs.chmodSync(dir, 0o700);
  } catch {
    // Some disks know no permissions.
  }
}

/** Null for a file that is no note: anybody can leave one here. */
function takeNote(file: string): LaunchNote | null {
  try {
    const note: LaunchNote = JSON.parse(fs.readFileSync(file, 'utf8'));
    return Array.isArray(note.argv) ? note : null;
  } catch {
    return null;
  } finally {
    fs.rmSync(file, { force: true });
  }
}
