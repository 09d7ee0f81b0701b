/*
 * Checks the notice about sessions whose learner's row is missing, on a clinical test database
 * with the clock, the feature flag, the sync service's answers and the API client stubbed. Before
 * each test mia's contact row is taken out of the database. The tests then run loads, hand
 * statuses to followSyncStatus themselves instead of running a sync, and read the outcome from the
 * sessions store. The stubs read the variables below at call time, so a test steers them by
 * assigning a new value.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { setUpClinicalDb } from '../../../tests/support/database/clinicalDb';
import type { SqlRow } from '../../database/base/types';
import { featureFlagService } from '../../ground/flags/featureFlagService';
import { resetAllStores } from '../../ground/platform/StoreResetRegistry';
import { apiClient } from '../../services/api/apiClient';
import { type SyncStatus, syncService } from '../../services/sync/syncService';
import { useAuthStore } from '../auth/useAuthStore';
import { followSyncStatus } from './hiddenSessions';
import { useSessionsStore } from './useSessionsStore';

const clinical = setUpClinicalDb();
const store = () => useSessionsStore.getState();
let learner: SqlRow | undefined;
let isOnline = true;
let syncStatus: SyncStatus = 'idle';
/** Sessions are asked for again only after a while. */
let now = Date.now();

beforeEach(async () => {
  vi.restoreAllMocks();
  isOnline = true;
  syncStatus = 'idle';
  // The clock never goes back between tests: the first runs two hours after the start, the fourth
  // eight, so nothing remembered by time in one test holds back a load in the next.
  now += 2 * 60 * 60_000;
  vi.spyOn(Date, 'now').mockImplementation(() => now);
  vi.spyOn(featureFlagService, 'isEnabled').mockImplementation(
    (flag) => flag === 'enableUnsyncedSessionsNotice',
  );
  vi.spyOn(syncService, 'getIsOnline').mockImplementation(() => isOnline);
  vi.spyOn(syncService, 'getStatus').mockImplementation(() => syncStatus);
  // By default the server has nothing to give, so a repair can't bring the learner back unless a
  // test replaces this answer.
  vi.spyOn(apiClient, 'get').mockResolvedValue({ data: null });
  await clinical.reset();
  resetAllStores();
  useAuthStore.setState({ userId: clinical.id('clinician'), isAuthenticated: true, needsInitialSync: false });
  // The row is copied before it is deleted, as a later test has the server hand it out again.
  [learner] = await clinical.rows('SELECT * FROM contact WHERE id = ?', clinical.id('mia'));
  await clinical.rows('DELETE FROM contact WHERE id = ?', clinical.id('mia'));
});
afterEach(() => useAuthStore.setState({ userId: null }));

const load = async () => {
  await store().loadSessions();
  // The count may be written after loadSessions has resolved, so it is waited for.
  await vi.waitFor(() => expect(store().unsyncedSessionCount).toBeGreaterThan(0));
};

it('counts sessions whose learner is missing, and tells when a sync did not help', async () => {
  await load();
  const count = store().unsyncedSessionCount;
  expect(store().unsyncedStillHidden).toBe(false);
  // This only notes that a sync has completed. The flag turns true with the next count, which
  // finds sessions still hidden that were counted before the sync.
  followSyncStatus(useSessionsStore, 'completed');
  await store().loadSessions();
  await vi.waitFor(() => expect(store().unsyncedStillHidden).toBe(true));
  expect(store().unsyncedSessionCount).toBe(count);
  followSyncStatus(useSessionsStore, 'offline');
  expect(store().unsyncedStillHidden).toBe(false);
});

it('shows them as soon as the server gives what is missing', async () => {
  const { Deleted: _mark, deleted: _otherMark, ...row } = learner ?? {};
  vi.mocked(apiClient.get).mockImplementation(async (url) => {
    const isLearner = url.includes('contact') && url.includes(clinical.id('mia'));
    // An address with '/tables/' gets the row in a list under value, another address for this
    // learner the bare row, and the rest null.
    return { data: isLearner ? (url.includes('/tables/') ? { value: [row] } : row) : null } as never;
  });
  await store().loadSessions();
  await vi.waitFor(() =>
    expect(store().sessions.map(({ id }) => id)).toContain(clinical.id('session-today-1300')),
  );
  expect(store().unsyncedSessionCount).toBe(0);
});

it('counts after the sync that runs, and nothing while the notice is off', async () => {
  // A running sync puts the count off and leaves it owed; the 'idle' below then has it made.
  syncStatus = 'pullingChanges';
  await store().loadSessions();
  expect(store().unsyncedSessionCount).toBe(0);
  syncStatus = 'idle';
  followSyncStatus(useSessionsStore, 'idle');
  await vi.waitFor(() => expect(store().unsyncedSessionCount).toBeGreaterThan(0));

  vi.mocked(featureFlagService.isEnabled).mockReturnValue(false);
  await store().loadSessions();
  expect(store().unsyncedSessionCount).toBe(0);
});

it('syncs once for a notice, and again for the next one', async () => {
  await load();
  const sync = vi.spyOn(syncService, 'sync').mockResolvedValue();
  const isRunning = vi.spyOn(syncService, 'syncInFlight', 'get').mockReturnValue(false);
  // The flag has to turn true during the call itself, because autoSyncUnsyncedNotice reads it
  // straight after to decide whether the notice's one sync is spent.
  sync.mockImplementation(async () => void isRunning.mockReturnValue(true));
  vi.spyOn(syncService, 'getIsReachable').mockReturnValue(true);
  store().autoSyncUnsyncedNotice();
  store().autoSyncUnsyncedNotice();
  expect(sync).toHaveBeenCalledExactlyOnceWith('unsynced-notice');
  expect(store().unsyncedAutoSyncSpent).toBe(true);
  useSessionsStore.setState({ unsyncedSessionCount: 0 });
  expect(store().unsyncedAutoSyncSpent).toBe(false);
});
