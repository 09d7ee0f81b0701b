// @vitest-environment jsdom
import { act, renderHook, waitFor } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { setUpClinicalDb } from '../../../../tests/support/database/clinicalDb';
import { databaseService } from '../../../database/databaseService';
import { useAuthStore } from '../../../stores/auth/useAuthStore';
import { useDataCollectionStore } from '../../../stores/observations/useDataCollectionStore';
import { useSessionInsights } from './useSessionInsights';

const clinical = setUpClinicalDb();

// Undoes the failing database spy and the fake timers even when a test stops halfway.
afterEach(() => {
  vi.restoreAllMocks();
  vi.useRealTimers();
});

it.each(['targets', 'insights'])('reads %s again that could not be read', async (part) => {
  // Only the timeouts are faked, and they also move on with real time, so waitFor can still poll.
  vi.useFakeTimers({ shouldAdvanceTime: true, toFake: ['setTimeout', 'clearTimeout'] });
  useAuthStore.setState({ userId: clinical.id('clinician') });
  const session = clinical.id('session-ready');
  const { loadTargetsForSession } = useDataCollectionStore.getState();
  // The step that fails depends on when the list is loaded. For 'insights' it is read before the
  // database starts to reject, so only the insights fail; for 'targets' the list itself is read
  // afterwards and fails.
  if (part === 'insights') await loadTargetsForSession(session);
  const closed = vi.spyOn(databaseService, 'executeSql').mockRejectedValue(new Error('closed'));
  if (part === 'targets') await loadTargetsForSession(session);

  const { result } = renderHook(() => useSessionInsights(session, true));
  await waitFor(() => expect(result.current.loading).toBe(false));
  expect(result.current.insights).toEqual([]);
  closed.mockRestore();
  // Ten seconds go well past the 3,000 ms after which the hook tries failed insights again.
  await act(() => vi.advanceTimersByTimeAsync(10_000));
  await waitFor(() => expect(result.current.insights).not.toEqual([]));
  expect(result.current.skillTargetCount).toBeGreaterThan(0);
});

it('keeps what it has while a sync has the list read again', async () => {
  useAuthStore.setState({ userId: clinical.id('clinician') });
  const session = clinical.id('session-ready');
  const { loadTargetsForSession } = useDataCollectionStore.getState();
  await loadTargetsForSession(session);
  const { result } = renderHook(() => useSessionInsights(session, true));
  await waitFor(() => expect(result.current.loading).toBe(false));
  // The result before the reload, against which the one during it is compared.
  const shown = result.current;

  let reload = Promise.resolve();
  act(() => {
    reload = loadTargetsForSession(session, null, 'sync_refresh');
  });
  // Proves that the reload is really under way; otherwise the comparison below would pass without
  // testing anything.
  expect(useDataCollectionStore.getState().isLoading).toBe(true);
  expect(result.current).toEqual(shown);
  // Lets the reload end inside act, so that its state updates don't run on after the test.
  await act(() => reload);
});
