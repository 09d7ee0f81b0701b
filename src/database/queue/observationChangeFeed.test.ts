/*
 * Checks how the feed reacts when changes are queued, and which target and session it finds for a
 * row. Each test gets a fresh in-memory database with one linked chain, then mostly goes through
 * `enqueueChange` and looks at the events heard, the queue rows or the query's result. The
 * listener is module state that outlives a database, so a test that registers one also stops it.
 */
import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import { installBrowserGlobals } from '../../../tests/support/browserGlobals';
import { openTestDatabase, type TestDatabase } from '../../../tests/support/database/testDatabase';
import type { SqlRow } from '../base/types';
import { clinicalTableStatements } from '../tables/clinicalSchema';
import {
  type DataChangeEvent,
  dataChangeRow,
  onDataChange,
  queuedDescendantsQuery,
} from './observationChangeFeed';

installBrowserGlobals();
let db: TestDatabase;

beforeEach(async () => {
  db = await openTestDatabase('memory');
  await db.executeBatch(clinicalTableStatements());
  await db.queue.ensurePendingChangesTable();
  // Only the observation carries target and session: answer `a` reaches them through component `c`
  // and then `o`, while rule `r` names its target itself.
  await insert('msemr_observation', {
    id: 'o',
    kvt_target_id: 't',
    kvt_encounterservice_id: 's',
    msemr_code_id: '',
  });
  await insert('msemr_observationcomponent', { id: 'c', msemr_observation_id: 'o' });
  await insert('kvt_goaltargetobservation', { id: 'a', kvt_observationcomponent_id: 'c' });
  await insert('kvt_phasechangecriteria', { id: 'r', kvt_target_id: 't' });
});
afterEach(() => db.close());

const insert: TestDatabase['insert'] = (table, row) => db.insert(table, row);

describe('the feed of changed data', () => {
  const inSession = { targetId: 't', sessionId: 's', code: null };

  // The two nulls differ in cause: `msemr_goal` has no query in the feed, whereas `gone` has a
  // query that matches no row.
  it.each([
    ['msemr_observation', 'o', inSession],
    ['msemr_observationcomponent', 'c', inSession],
    ['kvt_goaltargetobservation', 'a', inSession],
    ['kvt_phasechangecriteria', 'r', { targetId: 't', sessionId: null, code: null }],
    ['msemr_goal', 't', null],
    ['msemr_observation', 'gone', null],
  ])('finds what a row of %s belongs to', async (table, id, row) => {
    expect(await dataChangeRow(db, table, id)).toEqual(row);
  });

  it('tells the last listener alone, a deletion with what the row belonged to', async () => {
    const heard: DataChangeEvent[] = [];
    const stopFirst = onDataChange(() => heard.push({ table: 'first', recordId: '', operation: 'insert' }));
    const stop = onDataChange((event) => heard.push(event));
    // Stopping a listener that was already replaced must leave the newer one in place, or nothing
    // below would be heard.
    stopFirst();
    await db.queue.enqueueChange('msemr_observationcomponent', 'c', 'update', ['statuscode']);
    await db.queue.enqueueChange('msemr_goal', 't', 'update');
    // Queuing a delete leaves the row itself in the table, so its joins up to the observation
    // still resolve.
    await db.queue.enqueueChange('kvt_goaltargetobservation', 'a', 'delete');
    stop();
    await db.queue.enqueueChange('msemr_observation', 'o', 'update');
    expect(heard).toEqual([
      { table: 'msemr_observationcomponent', recordId: 'c', operation: 'update' },
      { table: 'kvt_goaltargetobservation', recordId: 'a', operation: 'delete', deletedRow: inSession },
    ]);
  });

  // The error is caught while reporting, before the queue row is written, so the count still
  // reaches 1.
  it('queues the change although its listener fails', async () => {
    const stop = onDataChange(() => {
      throw new Error('listener');
    });
    await db.queue.enqueueChange('msemr_observation', 'o', 'update');
    stop();
    expect(await db.queue.getPendingChangeCount()).toBe(1);
  });
});

it('remembers the session of deleted data, also when the observation went first', async () => {
  // The order matters: `a` needs both parents to find its session, while `c`, left without `o`,
  // takes it from the queued delete of `o`.
  for (const [table, id] of [
    ['kvt_goaltargetobservation', 'a'],
    ['msemr_observation', 'o'],
    ['msemr_observationcomponent', 'c'],
  ] as const) {
    await db.queue.enqueueChange(table, id, 'delete');
    await db.executeSql(`DELETE FROM ${table} WHERE id = ?`, [id]);
  }
  const changes = await db.queue.getPendingChanges();
  expect(changes.map((change) => change.deletedFromSessionId)).toEqual(['s', 's', 's']);
});

it.each([
  ['kvt_encounterassignment', 's', ['a', 'c', 'o']],
  ['msemr_observation', 'o', ['a', 'c']],
  ['msemr_observationcomponent', 'c', ['a']],
])('finds what is queued under a row of %s', async (table, id, expected) => {
  // This one belongs to session `s2`, so its queued insert must not turn up under `s`.
  await insert('msemr_observation', { id: 'other', kvt_encounterservice_id: 's2' });
  await db.queue.enqueueChange('msemr_observation', 'other', 'insert');
  await db.queue.enqueueChange('msemr_observation', 'o', 'insert');
  await db.queue.enqueueChange('msemr_observationcomponent', 'c', 'insert');
  await db.queue.enqueueChange('kvt_goaltargetobservation', 'a', 'insert');
  const query = queuedDescendantsQuery(table, id);
  const rows = await db.executeSql<SqlRow>(query?.sql ?? '', query?.params);
  // The query sets no order, hence the sort.
  expect(rows.map((row) => row.recordId).sort()).toEqual(expected);
  // An answer is the lowest level, so there is no query to run.
  expect(queuedDescendantsQuery('kvt_goaltargetobservation', 'a')).toBeNull();
});
