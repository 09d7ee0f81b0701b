/*
 * Measures the database file's size to tell when the worker's log is copied into it: not during
 * the wrapped work, and soon after it, even if the work throws.
 */
import fs from 'node:fs';
import path from 'node:path';
import { expect, it } from 'vitest';
import { installBrowserGlobals } from '../../../tests/support/browserGlobals';
import { openDatabaseWindow } from '../../../tests/support/database/databaseWindow';
import { installWorkerDb } from '../../../tests/support/database/workerDb';

installBrowserGlobals();

it('leaves a long log until the work is through, also when that fails', async () => {
  const worker = installWorkerDb();
  const { databaseService: db } = await openDatabaseWindow();
  await db.initializeFreshForClientSync();
  await db.executeSql('CREATE TABLE long (text)');
  // Five million characters fill about 1,220 pages of 4 KB, so under the usual limit of 1000 a
  // single write is enough to trigger a copy.
  const write = () => db.executeSql('INSERT INTO long VALUES (?)', ['x'.repeat(5_000_000)]);
  const fileSize = () => fs.statSync(path.join(worker.dbDir, db.workerDbName())).size;

  const sizes: number[] = [];
  const work = db.copyLogAfter(async () => {
    sizes.push(fileSize());
    await write();
    await write();
    sizes.push(fileSize());
    throw new Error('no network');
  });
  await expect(work).rejects.toThrow('no network');
  expect(sizes[1]).toBe(sizes[0]);
  // Nobody awaits the copy that follows the work, hence the polling.
  await expect.poll(fileSize).toBeGreaterThan(10_000_000);
  // From then on the usual limit holds again.
  await write();
  expect(fileSize()).toBeGreaterThan(15_000_000);
  await db.close();
  worker.dispose();
});
