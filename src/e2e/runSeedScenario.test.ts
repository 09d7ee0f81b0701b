/*
 * Runs the seed scenarios on a test database and reads the outcome through the loaders and stores
 * that the app itself uses, so rows that are present but wrongly linked fail as well. Snapshots of
 * the pulled tables show that seeding twice changes nothing and that clearing leads back to the
 * starting point.
 */
import { addDays, startOfToday } from 'date-fns';
import { beforeEach, expect, test, vi } from 'vitest';
import { PULLED_TABLES } from '../../practice-server/store/tables';
import { setUpClinicalDb } from '../../tests/support/database/clinicalDb';
import { loadCarePlanTree } from '../queries/carePlan/carePlanTree';
import { isTarget } from '../services/observations/TargetListItem';
import { syncService } from '../services/sync/syncService';
import { useAuthStore } from '../stores/auth/useAuthStore';
import { useDataCollectionStore } from '../stores/observations/useDataCollectionStore';
import { loadMySessionsInRange } from '../stores/sessions/useSessionsStore';
import { runSeedScenario } from './runSeedScenario';

/**
 * Serves both as the scenario's argument and as the auth state, so that the rows are seeded for
 * the user who is signed in.
 */
const USER = { userId: 'e2e-offline-user' };
const clinical = setUpClinicalDb();

beforeEach(() => {
  // Recording data then starts no push through this call, and the change stays in the queue for
  // the test to find.
  vi.spyOn(syncService, 'pushAfterMutation').mockReturnValue();
  useAuthStore.setState(USER);
});

const mySessions = async () =>
  (await loadMySessionsInRange(addDays(startOfToday(), -7), addDays(startOfToday(), 7))) ?? [];

/**
 * Sorted by id, so that equal rows give equal strings whatever order they were written in.
 */
async function allRows(): Promise<string> {
  const tables = PULLED_TABLES.map((table) => clinical.rows(`SELECT * FROM ${table} ORDER BY id`));
  return JSON.stringify(await Promise.all(tables));
}

test('the default scenario gives the user a learner, a signed session and one that takes data', async () => {
  await runSeedScenario('default', USER);
  const seeded = await allRows();
  // The second run replaces rows under the same ids, and their timestamps derive from the start of
  // today, not from the clock.
  await runSeedScenario('default', USER);
  expect(await allRows()).toBe(seeded);
  expect(await clinical.queued()).toEqual([]);

  const sessions = await mySessions();
  expect(sessions.map(({ status, class: kind, patientName }) => [status, kind, patientName])).toEqual([
    ['submitted', 'directTreatment', 'Robin Sample'],
    ['scheduled', 'directTreatment', 'Robin Sample'],
  ]);
  // Yesterday's session comes first, so index 1 is today's.
  const tree = await loadCarePlanTree(sessions[1]?.patientId ?? '', 'inProgress', true);
  expect(tree.flatMap((row) => (row.type === 'target' ? [[row.label, row.status]] : []))).toEqual([
    ['Reduce Frequency', 'in-progress'],
    ['Offers a toy', 'in-progress'],
    ['Waits for a turn', 'in-progress'],
  ]);
});

test('the empty scenario takes everything back, with the data recorded since', async () => {
  await runSeedScenario('empty', USER);
  const before = await allRows();
  await runSeedScenario('default', USER);
  const today = (await mySessions()).find(({ status }) => status === 'scheduled');
  const store = useDataCollectionStore.getState;
  await store().loadTargetsForSession(today?.id ?? '', 'in-progress');
  const target = store()
    .listItems.filter(isTarget)
    .find(({ name }) => name === 'Offers a toy');
  store().addInlineCountObservation(target?.id ?? '');
  // The store has writes under way after the call above; the queue is read only once they are
  // done.
  await store().awaitPendingWrites();
  expect(await clinical.queued()).toContain('insert msemr_observation');

  // The new observation is not in the scenario's list. It is found through the session it belongs
  // to, and its queued insert goes with it.
  await runSeedScenario('empty', USER);
  expect(await mySessions()).toEqual([]);
  expect(await clinical.queued()).toEqual([]);
  expect(await allRows()).toBe(before);
});

// Each call breaks one condition only, so each reaches its own error.
test('a scenario that nobody wrote, or without a user, fails', async () => {
  await expect(runSeedScenario('crowded', USER)).rejects.toThrow('There is no seed scenario "crowded"');
  await expect(runSeedScenario('default', { userId: null })).rejects.toThrow('signed-in user');
});
