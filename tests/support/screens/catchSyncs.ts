import { act } from '@testing-library/react';
import { vi } from 'vitest';
import { bumpAppDataWriteEpoch } from '../../../src/database/base/appDataWriteEpoch';
import { syncService } from '../../../src/services/sync/syncService';

/** Called before a screen opens; the answer ends a sync that has written to the database. */
export function catchSyncs(): () => void {
  const listeners = new Set<Parameters<typeof syncService.onStatusChange>[0]>();
  vi.spyOn(syncService, 'onStatusChange').mockImplementation((listener) => {
    listeners.add(listener);
    return () => listeners.delete(listener);
  });
  return () =>
    act(() => {
      bumpAppDataWriteEpoch();
      for (const listener of listeners) listener('completed');
    });
}
