/*
 * Damages a real database file and checks that the user is told of it once, whichever way the
 * damage is met. The setup notes the file's size with an empty table, fills the table, and
 * overwrites with zeros what the file grew by. The schema lies in the sound part, so the file
 * still opens, while touching the rows fails. Each case then runs its statement twice on a fresh
 * connection.
 */
import { closeSync, openSync, statSync, writeSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, it, type MockInstance, vi } from 'vitest';
import { installBrowserGlobals } from '../../../tests/support/browserGlobals';
import { type DatabaseWindow, openDatabaseWindow } from '../../../tests/support/database/databaseWindow';
import { installWorkerDb, type WorkerDb } from '../../../tests/support/database/workerDb';

installBrowserGlobals();
let worker: WorkerDb;
let db: DatabaseWindow['databaseService'];
let alert: MockInstance;

beforeAll(async () => {
  worker = installWorkerDb();
  db = (await openDatabaseWindow()).databaseService;
  const { Alert } = await import('react-native');
  alert = vi.spyOn(Alert, 'alert').mockImplementation(() => {});
  await db.initializeFreshForClientSync();
  await db.finalizeBulkLoad();
  await db.executeSql('CREATE TABLE note (id TEXT PRIMARY KEY, body TEXT)');
  const file = join(worker.dbDir, db.workerDbName());
  const sound = await sizeOnceClosed(file);
  await db.initializeFromDownload();
  // About 400 KB of text, so that the rows reach far beyond the sound part.
  const rows = Array.from({ length: 2000 }, (_, index) => [`${index}`, 'x'.repeat(200)]);
  await db.writeColumnarRows('note', ['id', 'body'], rows);
  damage(file, sound, await sizeOnceClosed(file));
});
afterAll(async () => {
  await db.close();
  worker.dispose();
});

/**
 * Closed before measuring, so that the size covers what was written. Callers must open the
 * database again.
 */
async function sizeOnceClosed(file: string): Promise<number> {
  await db.close();
  return statSync(file).size;
}

function damage(file: string, from: number, to: number): void {
  // 'r+' overwrites in place and keeps the rest: from 8192 to 12288, 4096 zeros land at offset
  // 8192.
  const descriptor = openSync(file, 'r+');
  writeSync(descriptor, new Uint8Array(to - from), 0, to - from, from);
  closeSync(descriptor);
}

it.each<[name: string, run: () => Promise<unknown>]>([
  ['reads', () => db.executeSql('SELECT sum(length(body)) FROM note')],
  ['writes', () => db.transaction((tx) => tx.executeSql("UPDATE note SET body = 'y'"))],
  ['writes a batch', () => db.executeBatch([["UPDATE note SET body = 'y'", []]])],
  [
    'stores what a pull brings',
    () => {
      // The first `pop` gives the batch, the second undefined, which becomes the null that ends
      // the loop.
      const batches = [{ table: 'note', columns: ['id'], rows: [['7']], onWritten() {} }];
      return db.writeColumnarBatches(() => batches.pop() ?? null);
    },
  ],
])('tells once of a damaged file when it %s', async (_case, run) => {
  // `Statements` remembers the connection whose damage it told, so without a new one the later
  // cases would see no alert.
  await db.close();
  await db.initializeFromDownload();
  alert.mockClear();
  for (let time = 0; time < 2; time += 1) await expect(run()).rejects.toThrow('malformed');
  expect(alert).toHaveBeenCalledExactlyOnceWith(
    'Some data on this device is damaged',
    "Sign out in Settings and sign in again: everything is loaded anew. If you can't sign out there, please contact support.",
  );
});
