// Before a target is removed: a session may be running in which data are recorded on it, and this device learns of them only with
// its next sync.
import { loadTargetDataState } from '../../queries/targets/targetHistory';
import { settleWithin } from '../../shared/time/waiting';
import { syncService } from '../sync/syncService';

/** Somebody waits. */
const LONGEST_WAIT_MS = 15_000;

/** Fetches changes. Rejects when they bring the target's first data: nobody has seen them here. */
export async function refuseUnseenData(targetId: string): Promise<void> {
  if ((await loadTargetDataState(targetId)).hasData) return;
  // One that runs already may have read the data before they were there.
  const fetched = syncService.waitForSyncSettled().then(() => syncService.sync('target-removal'));
  await settleWithin(fetched, LONGEST_WAIT_MS);
  if ((await loadTargetDataState(targetId)).hasData) {
    throw new Error(`The target ${targetId} has data that came only now`);
  }
}
