// What a restart would interrupt.
import { isAppBusy } from '../../database/busyHolds';
import { databaseService } from '../../database/databaseService';
import { supportSessionId } from '../accounts/supportSession';
import { useDesktopEditLockStore } from '../platform/useDesktopEditLockStore';
import { isClientInitialSyncRunning } from '../sync/initial/runClientInitialSync';
import { syncService } from '../sync/syncService';
import { hasRegisteredWork } from './workChecks';

const SYNC_WORK: ReadonlySet<string> = new Set(['syncing', 'pushingChanges', 'pullingChanges']);

export async function hasWorkInProgress(): Promise<boolean> {
  return (
    hasRegisteredWork() ||
    useDesktopEditLockStore.getState().lockedBy.size > 0 ||
    isAppBusy() ||
    syncService.syncInFlight ||
    SYNC_WORK.has(syncService.getStatus()) ||
    isClientInitialSyncRunning() ||
    supportSessionId() !== null ||
    !databaseService.isReady() ||
    (await databaseService.getInProgressSessionId()) !== ''
  );
}
