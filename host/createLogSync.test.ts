/*
 * Runs the sync on real files in a temporary directory and records the name of each log whose
 * datasync has finished. Each round writes some files, requests a sync twice and compares the
 * names recorded.
 */
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { createLogSync } from './createLogSync';

test('brings each log to the disk once after it was written to', async () => {
  const dir = fs.mkdtempSync(path.join(os.tmpdir(), 'logs-'));
  onTestFinished(() => fs.rmSync(dir, { recursive: true }));
  const synced: string[] = [];
  const open: typeof fs.promises.open = async (file, flags) => {
    const handle = await fs.promises.open(file, flags);
    const datasync = handle.datasync.bind(handle);
    handle.datasync = async () => {
      await datasync();
      synced.push(path.basename(String(file)));
    };
    return handle;
  };
  // The delay must exceed the 50 ms within which two writes may share a file time. With a shorter
  // one the time would not be remembered, and the round without writes would sync again.
  const requestSync = createLogSync(dir, '-wal', { ...fs.promises, open }, 100);
  const write = (name: string) => fs.appendFileSync(path.join(dir, name), 'page');
  const syncedAfter = async (...names: string[]) => {
    synced.length = 0;
    names.forEach(write);
    // Both requests share the one pending sync, so each log appears once.
    await Promise.all([requestSync(), requestSync()]);
    return [...synced].sort();
  };

  expect(await syncedAfter('a.db', 'a.db-wal', 'b.db-wal')).toEqual(['a.db-wal', 'b.db-wal']);
  expect(await syncedAfter()).toEqual([]);
  expect(await syncedAfter('b.db-wal')).toEqual(['b.db-wal']);
  fs.rmSync(path.join(dir, 'a.db-wal'));
  expect(await syncedAfter('b.db-wal')).toEqual(['b.db-wal']);
});
