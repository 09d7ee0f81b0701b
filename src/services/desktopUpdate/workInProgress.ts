// What a restart would interrupt.
import { isAppBusy } from '../../database/base/busyHolds';
import { databaseService } from '../../database/databaseService';
import { useDesktopEditLockStore } from '../../ground/platform/useDesktopEditLockStore';
import { supportSessionId } from '../accounts/records/supportSession';
import { isClientInitialSyncRunning } from '../sync/initial/runClientInitialSync';
import { syncService } from '../sync/syncService';
import { hasRegisteredWork } from './workChecks';

/**
 * The status is tested as well as syncInFlight, and either one counts as work.
 */
const SYNC_WORK: ReadonlySet<string> = new Set(['syncing', 'pushingChanges', 'pullingChanges']);

export async function hasWorkInProgress(): Promise<boolean> {
  // Stops at the first check that holds. The order matters at the end: the session is asked for
  // only when the database is ready, and a database that is not ready counts as work. A failing
  // check rejects, so callers must handle that.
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
