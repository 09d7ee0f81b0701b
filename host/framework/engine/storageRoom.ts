// The engine throws its local storage away when it can't write as it opens it: every draft, key and sign-in of the user
// would be gone. So the storage is put aside before such a start, in which the window only says why the application
// doesn't run, and is back in its place at the next.

import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';

/** More than the engine writes as it opens its storage. */
const ROOM_BYTES = 8 * 1024 * 1024;
/** The window waits for the trial: memory for all of it at once takes ten times as long as the writing. */
const PIECE_BYTES = 64 * 1024;
const STORAGE = path.join('Default', 'Local Storage');

/** A file in the profile whose only use is to be deleted when there is no other space. */
export const DISK_RESERVE = 'disk-reserve';

export interface EngineStart {
  /** Where to start the engine. */
  readonly profileDir: string;
  /** The system's code for why the application's folder takes no data; null when it does. */
  readonly obstacle: string | null;
}

/** To be called before the engine starts. */
export function secureStorageForStart(profileDir: string): EngineStart {
  const storage = path.join(profileDir, STORAGE);
  const aside = `${storage} aside`;
  if (fs.existsSync(aside)) {
    fs.rmSync(storage, { recursive: true, force: true });
    fs.renameSync(aside, storage);
  }
  let obstacle = findObstacle(profileDir);
  if (obstacle && !isFull(obstacle)) {
    // In a folder that refuses every change the engine doesn't start at all.
    return { profileDir: fs.mkdtempSync(path.join(os.tmpdir(), 'vima-')), obstacle };
  }
  if (obstacle) {
    fs.rmSync(path.join(profileDir, DISK_RESERVE), { force: true });
    obstacle = findObstacle(profileDir);
  }
  if (obstacle && fs.existsSync(storage)) fs.renameSync(storage, aside);
  return { profileDir, obstacle };
}

const isFull = (code: string): boolean => code === 'ENOSPC' || code === 'EDQUOT';

function findObstacle(dir: string): string | null {
  const trial = path.join(dir, 'room-for-storage');
  try {
    const file = fs.openSync(trial, 'w');
    try {
      const piece = Buffer.alloc(PIECE_BYTES);
      for (let written = 0; written < ROOM_BYTES; written += PIECE_BYTES) fs.writeFileSync(file, piece);
    } finally {
      fs.closeSync(file);
    }
    return null;
  } catch (error) {
    return (error as NodeJS.ErrnoException).code ?? 'unknown';
  } finally {
    fs.rmSync(trial, { force: true });
  }
}

/** The obstacle of an engine that shows its window and obeys nothing. */
export const ENGINE_SILENT = 'engine-silent';

/** The page that shows in the application's place. */
export function describeObstacle(code: string): string {
  const [title, reason] = explain(code);
  return `<!doctype html>
<html lang="en">
  <meta charset="utf-8">
  <title>Vima ABA 3.0</title>
  <style>
    body { font: 16px/1.5 system-ui, sans-serif; max-width: 30em; margin: 20vh auto; padding: 0 1em; }
  </style>
  <h1>${title}</h1>
  <p>${reason}, close this window, and open Vima again. Nothing has been deleted, and your unsynced work is safe.</p>
</html>`;
}

function explain(code: string): [title: string, reason: string] {
  if (isFull(code)) {
    return ['Your device is full', 'Vima needs some free space to start. Delete what you no longer need'];
  }
  return [
    "Vima can't start",
    code === ENGINE_SILENT
      ? "The device's browser, which shows Vima, doesn't answer. A slow device may need another moment. If your " +
        'organization forbids to control its browsers (RemoteDebuggingAllowed), have that changed'
      : `The device refuses to save anything in Vima's folder (${code}). Have that mended`,
  ];
}
