/*
 * Checks that the stores behind the lists read again after a sync when the database was written to
 * in between, and otherwise leave their contents alone. The mocked onSyncLanded collects the
 * stores' listeners, land() calls them as a sync would, and then compares each store's state
 * object with the one from before.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { setUpClinicalDb } from '../../tests/support/database/clinicalDb';
import { databaseService } from '../database/databaseService';
import { useAuthStore } from './auth/useAuthStore';
import { useHomeDashboardStore } from './home/useHomeDashboardStore';
import { useDataCollectionStore } from './observations/useDataCollectionStore';
import { useSessionsStore } from './sessions/useSessionsStore';
import { useStudentsStore } from './useStudentsStore';

/**
 * Hoisted because vi.mock moves above the imports, and its factory needs the set as soon as a
 * store registers its listener on import.
 */
const landed = vi.hoisted(() => new Set<() => void>());
vi.mock('../services/sync/onSyncLanded', () => ({
  onSyncLanded(listener: () => void) {
    landed.add(listener);
    return () => landed.delete(listener);
  },
}));

const clinical = setUpClinicalDb();
beforeEach(() => clinical.reset());

/**
 * The home store has no part in this check; land() awaits its followSync instead.
 */
const isQuiet = () =>
  ![useSessionsStore, useStudentsStore, useDataCollectionStore].some((store) => store.getState().isLoading);

/** Gives which stores have new contents after a sync. */
async function land(): Promise<string[]> {
  const stores = {
    sessions: useSessionsStore,
    students: useStudentsStore,
    targets: useDataCollectionStore,
    home: useHomeDashboardStore,
  };
  // A store replaces its state object when something is set, so comparing identity is enough to
  // notice a change.
  const before = Object.values(stores).map((store) => store.getState());
  // A state that was replaced without any read from the database doesn't count: land() then gives
  // an empty list.
  const read = vi.spyOn(databaseService, 'executeSql');
  for (const listener of landed) listener();
  await useHomeDashboardStore.getState().followSync();
  await vi.waitFor(() => expect(isQuiet()).toBe(true));
  const hasRead = read.mock.calls.length > 0;
  read.mockRestore();
  return hasRead
    ? Object.keys(stores).filter((_, index) => Object.values(stores)[index]?.getState() !== before[index])
    : [];
}

it('lists are read again after a sync when anything was written since, and only then', async () => {
  useAuthStore.setState({ userId: clinical.id('clinician'), isAuthenticated: true, needsInitialSync: false });
  await useDataCollectionStore.getState().loadTargetsForSession(clinical.id('session-ready'));
  // The first two rounds let the stores catch up with what was written before; the third has to
  // find nothing new.
  await land();
  await land();
  expect(await land()).toEqual([]);
  await clinical.rows("UPDATE contact SET nickname = 'Mimi' WHERE id = ?", clinical.id('mia'));
  const { targetCommentsVersion } = useDataCollectionStore.getState();
  expect(await land()).toEqual(['sessions', 'students', 'targets', 'home']);
  // Comments are no part of the list: their marks are read again on their own.
  expect(useDataCollectionStore.getState().targetCommentsVersion).toBe(targetCommentsVersion + 1);
});
