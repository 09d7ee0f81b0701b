/*
 * Runs the rules behind the 'clinicalData' collaborator and the change feed against a fresh
 * in-memory database with the clinical tables. Each test starts from one chain: answer 'a' belongs
 * to component 'c', which belongs to observation 'o' of target 't' in session 's', while criterion
 * 'r' knows the target alone. The tests then queue changes or call a rule, and compare the queue,
 * the stored rows or the events heard.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { installBrowserGlobals } from '../../../tests/support/browserGlobals';
import { openTestDatabase, type TestDatabase } from '../../../tests/support/database/testDatabase';
import {
  databaseCollaborator,
  registerDatabaseCollaborator,
} from '../../database/base/databaseCollaborators';
import type { SqlRow } from '../../database/base/types';
import { clinicalTableStatements } from '../../database/tables/clinicalSchema';
import '../clinicalQueryMixin';
import { type DataChangeEvent, dataChangeRow, onDataChange } from './observationChangeFeed';

installBrowserGlobals();
/**
 * Taken once, after the imports have run; beforeEach registers this same object again after
 * opening each database.
 */
const rules = databaseCollaborator('clinicalData');
let db: TestDatabase;

// The order counts: the tables must exist before the rows go in, and the queue's table before a
// test queues a change.
beforeEach(async () => {
  db = await openTestDatabase('memory');
  registerDatabaseCollaborator('clinicalData', rules);
  await db.executeBatch(clinicalTableStatements());
  await db.queue.ensurePendingChangesTable();
  await insert('msemr_observation', {
    id: 'o',
    kvt_target_id: 't',
    kvt_encounterservice_id: 's',
    msemr_code_id: '',
  });
  // Neither 'c' nor 'a' holds a session or target of its own, so finding theirs means climbing to
  // 'o', from 'a' by way of 'c'.
  await insert('msemr_observationcomponent', { id: 'c', msemr_observation_id: 'o' });
  await insert('kvt_goaltargetobservation', { id: 'a', kvt_observationcomponent_id: 'c' });
  await insert('kvt_phasechangecriteria', { id: 'r', kvt_target_id: 't' });
});
afterEach(() => db.close());

/**
 * Looks up db at each call, because beforeEach replaces it; at load time there is no database to
 * take the method from.
 */
const insert: TestDatabase['insert'] = (table, row) => db.insert(table, row);

describe('the feed of changed data', () => {
  const inSession = { targetId: 't', sessionId: 's', code: null };

  // Null is expected both for a goal and for an observation id that has no row.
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
    // Stopping a listener that has already been replaced must leave the current one in place,
    // otherwise heard would stay empty.
    stopFirst();
    await db.queue.enqueueChange('msemr_observationcomponent', 'c', 'update', ['statuscode']);
    await db.queue.enqueueChange('msemr_goal', 't', 'update');
    // The row is still stored when its deletion is queued, so the event can carry the target and
    // session it belonged to.
    await db.queue.enqueueChange('kvt_goaltargetobservation', 'a', 'delete');
    stop();
    await db.queue.enqueueChange('msemr_observation', 'o', 'update');
    expect(heard).toEqual([
      { table: 'msemr_observationcomponent', recordId: 'c', operation: 'update' },
      { table: 'kvt_goaltargetobservation', recordId: 'a', operation: 'delete', deletedRow: inSession },
    ]);
  });

  it('queues the change although its listener fails', async () => {
    const stop = onDataChange(() => {
      throw new Error('listener');
    });
    // Must resolve even though the listener throws during it: a rejection here would fail the test
    // before the count is read.
    await db.queue.enqueueChange('msemr_observation', 'o', 'update');
    stop();
    expect(await db.queue.getPendingChangeCount()).toBe(1);
  });
});

it('remembers the session of deleted data, also when the observation went first', async () => {
  // The observation goes before its component, so when the deletion of 'c' is queued the row that
  // named session 's' no longer exists.
  for (const [table, id] of [
    ['kvt_goaltargetobservation', 'a'],
    ['msemr_observation', 'o'],
    ['msemr_observationcomponent', 'c'],
  ] as const) {
    // Queued before the row is deleted, while its own link to a parent can still be read.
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
  // An observation of another session, queued as well, shows that the query keeps to the
  // descendants of the given row.
  await insert('msemr_observation', { id: 'other', kvt_encounterservice_id: 's2' });
  await db.queue.enqueueChange('msemr_observation', 'other', 'insert');
  await db.queue.enqueueChange('msemr_observation', 'o', 'insert');
  await db.queue.enqueueChange('msemr_observationcomponent', 'c', 'insert');
  await db.queue.enqueueChange('kvt_goaltargetobservation', 'a', 'insert');
  const query = rules.queuedDescendantsQuery(table, id);
  const rows = await db.executeSql<SqlRow>(query?.sql ?? '', query?.params);
  // Sorted here, so the test does not depend on the order in which the query returns its rows.
  expect(rows.map((row) => row.recordId).sort()).toEqual(expected);
  // Nothing lies below an answer, which is told by null in place of a query.
  expect(rules.queuedDescendantsQuery('kvt_goaltargetobservation', 'a')).toBeNull();
});

// The status may be stored as a label or as a number in text, with or without a decimal part; a
// missing one counts as not submitted.
it.each([
  ['Submitted', true],
  ['862590008', true],
  ['862590008.0', true],
  ['ReadytoSubmit', false],
  [null, false],
])('a session with the status %s counts as submitted: %s', async (statuscode, expected) => {
  await insert('kvt_encounterassignment', { id: 's', statuscode });
  const isSubmitted = await rules.createSubmittedSessionObservationCheck(db.migrationConnection);
  // Asked by observation: 'o' leads to session 's', whose row was inserted above with the status
  // under test.
  expect(await isSubmitted('o')).toBe(expected);
});

it('removes doubled lines from exclusion trails, but not in submitted sessions', async () => {
  const line = '[Restored to analysis] — Ana Ruiz on 2026-03-02T10:00:00.000Z';
  const doubled = `Note\n${line}\n${line}`;
  await insert('kvt_encounterassignment', { id: 'final', statuscode: 'Submitted' });
  await insert('msemr_observation', { id: 'doubled', kvt_target_id: 't', kvtemr_valuetext: doubled });
  await insert('msemr_observation', { id: 'single', kvt_target_id: 't', kvtemr_valuetext: `Note\n${line}` });
  await insert('msemr_observation', {
    id: 'submitted',
    kvt_target_id: 't',
    kvt_encounterservice_id: 'final',
    kvtemr_valuetext: doubled,
  });

  // Only 'doubled' counts: 'single' has no repeated line, and 'submitted' belongs to a session
  // already submitted. Having no session at all does not keep 'doubled' from being repaired.
  expect(await rules.repairDuplicatedExclusionTrails(db.migrationConnection)).toBe(1);
  expect(
    await db.executeSql(
      "SELECT id, kvtemr_valuetext AS text FROM msemr_observation WHERE id IN ('doubled', 'submitted') ORDER BY id",
    ),
  ).toEqual([
    { id: 'doubled', text: `Note\n${line}` },
    { id: 'submitted', text: doubled },
  ]);
  expect(await db.queue.getPendingChanges()).toMatchObject([
    { recordId: 'doubled', operation: 'update', dirtyFields: '["kvtemr_valuetext"]' },
  ]);
});

describe('days of manual entries', () => {
  // Restores the time zone, so the stub does not reach tests outside this group.
  afterEach(() => vi.unstubAllEnvs());

  // A bare day or a midnight is read as local midnight and rewritten in UTC. On 2018-11-05 the
  // zone is two hours behind UTC, giving 02:00. On 2018-11-04 local midnight was skipped, and one
  // o'clock at the new offset is 03:00 UTC. Values with another time, impossible dates and null
  // stay as they are.
  it.each([
    ['2018-11-05', '2018-11-05 02:00:00'],
    ['2018-11-05T00:00:00.000Z', '2018-11-05 02:00:00'],
    // Clocks went from midnight to one o'clock.
    ['2018-11-04 00:00:00', '2018-11-04 03:00:00'],
    ['2018-11-05 10:00:00', '2018-11-05 10:00:00'],
    ['2018-99-99', '2018-99-99'],
    [null, null],
  ])('%s becomes %s', async (stored, expected) => {
    vi.stubEnv('TZ', 'America/Sao_Paulo');
    await insert('msemr_observation', { id: 'manual', msemr_effectivetypedatetime: stored });
    // Holds the same bare day but its id is not passed to the repair, so it must keep its value,
    // as must 'o'.
    await insert('msemr_observation', { id: 'unnamed', msemr_effectivetypedatetime: '2018-11-05' });
    await db.executeSql(
      "UPDATE msemr_observation SET msemr_effectivetypedatetime = '2018-11-05' WHERE id = 'o'",
    );
    await db.executeSql(rules.manualObservationDateRepairSql(1), ['manual']);
    const dates = await db.executeSql<{ at: string | null }>(
      'SELECT msemr_effectivetypedatetime AS at FROM msemr_observation ORDER BY id',
    );
    // In id order the rows are 'manual', 'o' and 'unnamed', so only the first may differ from the
    // bare day.
    expect(dates.map(({ at }) => at)).toEqual([expected, '2018-11-05', '2018-11-05']);
  });
});
