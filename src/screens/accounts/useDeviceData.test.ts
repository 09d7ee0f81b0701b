// @vitest-environment jsdom
import { act, renderHook, waitFor } from '@testing-library/react';
import { beforeEach, expect, test, vi } from 'vitest';
import '../../../tests/support/installedBrowserGlobals';
import type { DiscoveredEnv } from '../../config/environmentKeys';
import { databaseService } from '../../database/databaseService';
import * as localData from '../../services/accounts/leaving/hasLocalDataToLose';
import { accountKeyOfEntry } from '../../services/accounts/records/accountLists';
import * as work from '../../services/sync/countUnsyncedWork';
import { useSyncStore } from '../../stores/useSyncStore';
import { useDeviceData } from './useDeviceData';

const row = {
  env: { name: 'North', ostrelUrl: 'https://north.example' } as DiscoveredEnv,
  authEmail: 'ada@north.example',
};
const key = accountKeyOfEntry(row);

beforeEach(() => void vi.spyOn(localData, 'hasLocalDataToLose').mockResolvedValue(true));

test('the open account’s work goes from the list as it is sent', async () => {
  const count = vi.spyOn(work, 'countUnsyncedWork').mockResolvedValue(2);
  useSyncStore.setState({ pendingChanges: 2 });
  const { result } = renderHook(() => useDeviceData([row], key));
  await waitFor(() => expect(result.current.unsynced.get(key)).toBe(2));

  count.mockResolvedValue(0);
  act(() => useSyncStore.setState({ pendingChanges: 0 }));
  await waitFor(() => expect(result.current.unsynced.get(key)).toBe(0));
});

test('who signs in after a forgotten PIN sees what waits in the account that is still open', async () => {
  vi.spyOn(work, 'countUnsyncedWork').mockResolvedValue(0);
  vi.spyOn(databaseService, 'openAccountKey').mockReturnValue(key);
  const { result } = renderHook(() => useDeviceData([row], null));
  await waitFor(() => expect(result.current.unsynced.get(key)).toBe(0));
});
