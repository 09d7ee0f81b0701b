/*
 * Runs the students store against a clinical test database and checks which load may change the
 * list, what a search matches and what stays after a failure. The store and the signed-in user are
 * shared by the tests, so both are set anew before each. Loads are held back or made to fail by
 * replacing a single call of the database service.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { setUpClinicalDb } from '../../tests/support/database/clinicalDb';
import { databaseService } from '../database/databaseService';
import { useAuthStore } from './auth/useAuthStore';
import { useStudentsStore } from './useStudentsStore';

const clinical = setUpClinicalDb();
const store = () => useStudentsStore.getState();
const shown = () => store().students.map(({ firstName }) => firstName);

beforeEach(() => {
  // Puts the real database call back in case a test left its replacement unused.
  vi.restoreAllMocks();
  useAuthStore.setState({ userId: clinical.id('clinician'), isFastEnvSwitch: false });
  store().reset();
});

/** The next list read waits for `release`. */
function holdNextRead() {
  // Taken before the spy goes in, so that the held call still ends in a real read.
  const read = databaseService.executeSql;
  let release = () => {};
  const released = new Promise<void>((resolve) => {
    release = resolve;
  });
  // Only one call is held; a load that starts later reads straight through and can finish first.
  vi.spyOn(databaseService, 'executeSql').mockImplementationOnce(async (sql, params) => {
    await released;
    return read(sql, params) as never;
  });
  return release;
}

it('searches as typed, and reads again what it last showed', async () => {
  await store().searchStudents('   ');
  expect(shown()).toEqual(['Zoe', 'Leo', 'Mia']);
  // The trailing blank matters: the o in Zoe is followed by an e, so only Leo matches. Trimmed,
  // the text would occur in both names.
  await store().searchStudents('o ');
  expect(shown()).toEqual(['Leo']);
  await store().refreshShownList();
  expect(shown()).toEqual(['Leo']);
});

it('tells a search without matches from an account without learners', async () => {
  await store().searchStudents('nobody');
  expect(store()).toMatchObject({ students: [], hasAnyStudents: true });
  // hasAnyStudents is taken from the caseload before the search filters it, so only a user without
  // learners makes it false.
  useAuthStore.setState({ userId: 'a new practitioner' });
  await store().searchStudents('nobody');
  expect(store().hasAnyStudents).toBe(false);
});

it('reads nothing while it is not known whose learners to show', async () => {
  const { userId } = useAuthStore.getState();
  useAuthStore.setState({ userId: null });
  // Nothing is read, but the search text is remembered, and the refresh below finds Mia by it.
  await store().searchStudents('Mia');
  expect(store()).toMatchObject({ students: [], isLoading: false, hasAnyStudents: null });
  useAuthStore.setState({ userId });
  await store().refreshShownList();
  useAuthStore.setState({ userId: null });
  // Without a user the refresh returns early and leaves the list as it was.
  await store().refreshShownList();
  expect(shown()).toEqual(['Mia']);
});

describe('an older load', () => {
  it('never takes the place of a newer one', async () => {
    const release = holdNextRead();
    const older = store().loadStudents();
    // This search raises the load generation, so the older load finds itself outdated once
    // released.
    await store().searchStudents('Mia');
    release();
    await older;
    expect(shown()).toEqual(['Mia']);
  });

  it('shows nothing of an account that is closed', async () => {
    const release = holdNextRead();
    const older = store().loadStudents();
    // A reset raises the generation too, which shuts out the load still waiting.
    store().reset();
    release();
    await older;
    expect(store()).toMatchObject({ students: [], isLoading: false, hasAnyStudents: null });
  });
});

it.each([
  [new Error('SQL query timed out after 30000 ms'), /^Still preparing your data/],
  [new Error('disk I/O error'), /^Could not load learners/],
])('keeps what it showed when a load fails with %s', async (failure, text) => {
  // Fills the list first, so that the failing load has something to keep.
  await store().loadStudents();
  vi.spyOn(databaseService, 'executeSql').mockRejectedValueOnce(failure);
  await store().loadStudents();
  expect(store()).toMatchObject({ isLoading: false, error: expect.stringMatching(text) });
  expect(shown()).toHaveLength(3);
});

it('loads nothing while accounts are being switched', async () => {
  useAuthStore.setState({ isFastEnvSwitch: true });
  await store().loadStudents();
  expect(store()).toMatchObject({ students: [], isLoading: false });
});
