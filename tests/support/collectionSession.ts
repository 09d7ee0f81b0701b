// The data collection store on a session of the synthetic data, for a test file: before each test the session is without
// data and its list is loaded.
import './installedBrowserGlobals';
import { afterEach, beforeEach, vi } from 'vitest';
import type { SqlRow } from '../../src/database/base/types';
import { combineGuids } from '../../src/ground/ids/ids';
import { isTarget, type TargetListItem } from '../../src/services/observations/TargetListItem';
import { syncService } from '../../src/services/sync/syncService';
import { useAuthStore } from '../../src/stores/auth/useAuthStore';
import { useDataCollectionStore } from '../../src/stores/observations/useDataCollectionStore';
import { useSyncStore } from '../../src/stores/useSyncStore';
import { setUpClinicalDb } from './database/clinicalDb';

/**
 * Sets up a clinical database and the stores around each test, and returns helpers that look at
 * the same state from two sides: the store's list, and the rows that its writes leave in the
 * database. Call it while the test file is being set up, since it registers hooks. The helpers
 * work only once the database is open.
 */
const EMPTY_SESSION = 'session-today-1300';

export function setUpCollectionSession() {
  const clinical = setUpClinicalDb();
  const store = () => useDataCollectionStore.getState();
  // A function, because the database gives out ids only after its own beforeAll hook has run.
  const sessionId = () => clinical.id(EMPTY_SESSION);
  // The id follows from the target and the session, so a test can look for the row whether or not
  // it has been written.
  const summaryId = (target: string) => combineGuids(clinical.id(target), sessionId());
  const settle = () => store().awaitPendingWrites();

  beforeEach(async () => {
    // Set again for each test, because afterEach restores all mocks.
    vi.spyOn(syncService, 'pushAfterMutation').mockReturnValue();
    await clinical.reset();
    useAuthStore.setState({ userId: clinical.id('clinician') });
    useSyncStore.setState({ saveError: null });
    store().reset();
    await store().loadTargetsForSession(sessionId(), 'in-progress');
  });
  afterEach(async () => {
    // Writes must end while the push is still mocked; a late one could reach the real push or land
    // in the next test's data.
    await settle();
    vi.restoreAllMocks();
  });

  return {
    clinical,
    store,
    sessionId,
    summaryId,
    settle,
    saveError: () => useSyncStore.getState().saveError,
    row(name: string): TargetListItem {
      const row = store()
        .listItems.filter(isTarget)
        .find(({ id }) => id === clinical.id(name));
      if (!row) throw new Error(`The list has no target "${name}"`);
      return row;
    },
    /** Opens the target, and gives its id. */
    async open(name: string): Promise<string> {
      await store().loadTargetDetail(clinical.id(name));
      return clinical.id(name);
    },
    // Reads the table and not the store, so settle first. Gives undefined while there is no such
    // row.
    async summary(name: string): Promise<SqlRow | undefined> {
      const [summary] = await clinical.rows('SELECT * FROM msemr_observation WHERE id = ?', summaryId(name));
      return summary;
    },
    entries: (name: string) =>
      clinical.rows(
        'SELECT * FROM msemr_observationcomponent WHERE msemr_observation_id = ? ORDER BY kvt_sequence',
        summaryId(name),
      ),
  };
}
