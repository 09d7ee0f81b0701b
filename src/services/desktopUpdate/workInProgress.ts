// What a restart would interrupt. Stores and screens built on top of the services register their own checks.
import { isAppBusy } from '../../database/busyHolds';
import { databaseService } from '../../database/databaseService';
import { supportSessionId } from '../accounts/supportSession';
import { useDesktopEditLockStore } from '../platform/useDesktopEditLockStore';
import { isClientInitialSyncRunning } from '../sync/initial/runClientInitialSync';
import { syncService } from '../sync/syncService';

type WorkCheck = () => boolean;

const SYNC_WORK: ReadonlySet<string> = new Set(['syncing', 'pushingChanges', 'pullingChanges']);

const registered = new Map<string, WorkCheck>();

/** A session in progress, an edit of recorded data, an unsent draft. */
export function registerWorkCheck(name: string, hasWork: WorkCheck): void {
  registered.set(name, hasWork);
}

export async function hasWorkInProgress(): Promise<boolean> {
  return (
    [...registered.values()].some((hasWork) => hasWork()) ||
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
