/*
 * Runs the repair's enqueue against a missing queue table, one of an older shape and the current
 * one, then reads the stored rows back. Changes that already wait are queued through the
 * database's own queue first, so the repair has to merge into them.
 */
import { afterEach, beforeEach, expect, it } from 'vitest';
import { openTestDatabase, type TestDatabase } from '../../../tests/support/database/testDatabase';
import { enqueueRepairedObservationUpdate } from './enqueueRepairedObservationUpdate';

let db: TestDatabase;
beforeEach(async () => {
  db = await openTestDatabase('memory');
});
afterEach(() => db.close());

const repair = () =>
  enqueueRepairedObservationUpdate(db.migrationConnection, 'o', 'tag', { readText: 'old' });
const queued = () => db.executeSql('SELECT * FROM __pending_changes');

it('queues nothing in a database without a queue', async () => {
  await repair();
  expect(await db.executeSql('SELECT name FROM sqlite_master')).toEqual([]);
});

it('queues once in a queue of an older shape', async () => {
  await db.executeSql(
    `CREATE TABLE __pending_changes (id TEXT PRIMARY KEY, tableName TEXT, recordId TEXT, operation TEXT,
       createdAt TEXT, attempts INTEGER)`,
  );
  // Without `revision` and `dirtyFields` there is nothing to update, and the second call inserts
  // nothing because the record has a row.
  await repair();
  await repair();
  expect(await queued()).toMatchObject([{ recordId: 'o', operation: 'update', attempts: 0 }]);
});

it('leaves a queued change as it is, but for its revision', async () => {
  await db.queue.enqueueChange('msemr_observation', 'o', 'insert');
  const [before] = await queued();
  // The queued insert names no columns, so its `dirtyFields` stays null even though the repair
  // names one.
  await repair();
  expect(await queued()).toEqual([{ ...before, revision: 1 }]);
});

it.each([
  ['its text', { readText: 'old' }, ['kvtemr_valuetext', 'msemr_comment']],
  ['the whole row', undefined, null],
])('sends %s with a queued change of another column', async (_, base, expected) => {
  await db.queue.enqueueChange('msemr_observation', 'o', 'update', ['msemr_comment'], '{"id":"o"}');
  await enqueueRepairedObservationUpdate(db.migrationConnection, 'o', 'tag', base);
  const [change] = await db.queue.getPendingChanges();
  expect(change).toMatchObject({ revision: 1, baseValues: '{"id":"o"}' });
  // Order counts here: the repaired column comes first, though it was added last. A stored NULL is
  // parsed as 'null'.
  expect(JSON.parse(change?.dirtyFields ?? 'null')).toEqual(expected);
});
