/*
 * Runs the queue queries against an in-memory database that is opened anew for each test, with two
 * sessions whose rows hang together by id. Changes are queued through the test database's own
 * queue, then read or settled by the functions under test, which reach the same database through
 * the mocked service.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { openTestDatabase, type TestDatabase } from '../../tests/support/database/testDatabase';
import { clinicalTableStatements } from '../database/tables/clinicalSchema';
import {
  deleteAcknowledgedPendingChanges,
  demotePendingInsertsToUpdates,
  getSessionPendingChangeIds,
  markPendingChangesInFlight,
  sessionHasParkedChanges,
} from './pendingChangeReads';

const open = vi.hoisted(() => ({ database: null as unknown }));
// The getter is read at each access, so the functions see whatever database the current test has
// put into `open`.
vi.mock('../database/databaseService', () => ({
  get databaseService() {
    return open.database;
  },
}));

let db: TestDatabase;
beforeEach(async () => {
  db = await openTestDatabase('memory');
  // The claim method lives on `db.queue.pushed`; without the binding it would run with this copied
  // object as its `this`.
  open.database = { ...db, claimPendingChanges: db.queue.pushed.claimPendingChanges.bind(db.queue.pushed) };
  await db.executeBatch(clinicalTableStatements());
  // The attestation names its session as 'S1', so it is found only if the case of ids is ignored.
  await db.executeBatch([
    ["INSERT INTO kvt_encounterassignment (id, kvt_encounter_id) VALUES ('s1', 'e1'), ('s2', 'e2')", []],
    ["INSERT INTO msemr_observation (id, kvt_encounterservice_id) VALUES ('o1', 's1'), ('o2', 's2')", []],
    ["INSERT INTO msemr_observationcomponent (id, msemr_observation_id) VALUES ('c1', 'o1')", []],
    ["INSERT INTO kvt_goaltargetobservation (id, kvt_observationcomponent_id) VALUES ('a1', 'c1')", []],
    ["INSERT INTO kvt_attestation (id, kvt_regardingobjectid) VALUES ('t1', 'S1')", []],
  ]);
});
afterEach(() => db.close());

const recordsOf = async (ids: string[]) => {
  const changes = await db.queue.getPendingChanges();
  return changes.filter((change) => ids.includes(change.id)).map((change) => change.recordId);
};

it('finds the changes of a session, deleted observations included', async () => {
  const changed = {
    kvt_encounterassignment: 's1',
    msemr_encounter: 'e1',
    msemr_observationcomponent: 'c1',
    kvt_goaltargetobservation: 'a1',
    kvt_attestation: 't1',
  };
  for (const [table, id] of Object.entries(changed)) await db.queue.enqueueChange(table, id, 'update');
  await db.queue.enqueueChange('msemr_observation', 'o1', 'delete');
  await db.queue.enqueueChange('msemr_observation', 'o2', 'update');
  // The row goes after its delete is queued, because the queue takes the session from the row.
  await db.executeSql("DELETE FROM msemr_observation WHERE id = 'o1'");

  // With o1 gone, c1 has no path to its session, while the delete of o1 carries the session
  // itself. o2 belongs to s2.
  expect((await recordsOf(await getSessionPendingChangeIds('s1'))).sort()).toEqual(['e1', 'o1', 's1']);
  await db.executeSql("INSERT INTO msemr_observation (id, kvt_encounterservice_id) VALUES ('o1', 's1')");
  const everything = await getSessionPendingChangeIds('s1', { withAttestations: true, withAnswers: true });
  expect((await recordsOf(everything)).sort()).toEqual(['a1', 'c1', 'e1', 'o1', 's1', 't1']);
  expect(await getSessionPendingChangeIds('unknown')).toEqual([]);

  await db.executeSql("UPDATE __pending_changes SET attempts = 10 WHERE recordId = 't1'");
  expect(await sessionHasParkedChanges('s1')).toBe(false);
  expect(await sessionHasParkedChanges('s1', { withAttestations: true })).toBe(true);
});

it('settles many rows at once, but none that changed after it was sent', async () => {
  await db.queue.enqueueChange('msemr_goal', 'g1', 'insert');
  await db.queue.enqueueChange('msemr_goal', 'g2', 'insert');
  const sent = await markPendingChangesInFlight('msemr_goal', ['g1', 'g2']);
  // This raises g2 to revision 1, but its claim still stands at 0, even when claimed again.
  await db.queue.enqueueChange('msemr_goal', 'g2', 'update');
  const later = await markPendingChangesInFlight('msemr_goal', ['g2']);
  expect(later).toMatchObject([{ revision: 1, inFlightRevision: 0 }]);

  // Both were sent at revision 0: g1 still matches and goes, g2 is at 1 and stays.
  await deleteAcknowledgedPendingChanges('msemr_goal', sent, db);
  // g2 is still an insert here, so it is demoted and its revision moves from 1 to 2.
  await demotePendingInsertsToUpdates('msemr_goal', ['g1', 'g2'], db, { moveRevision: true });
  expect(await db.queue.getPendingChanges()).toMatchObject([
    { recordId: 'g2', operation: 'update', dirtyFields: null, revision: 2 },
  ]);
});

it('asks nothing of the database for an empty list', async () => {
  // Any query would now throw on null, so passing proves the early returns.
  open.database = null;
  expect(await markPendingChangesInFlight('msemr_goal', [])).toEqual([]);
  await deleteAcknowledgedPendingChanges('msemr_goal', []);
  await demotePendingInsertsToUpdates('msemr_goal', []);
});
